/*
 * Shows the time left until a deadline, as a bar or, for users who prefer reduced motion, as
 * seconds. Both exported components ask the same query with opposite results, so a card renders
 * the two and one of them appears. The bar reads the clock once and leaves the rest to a CSS
 * animation, while the seconds read it again at every tick.
 */
import { useEffect, useState } from 'react'
import { usePrefersReducedMotion } from '../../base/media-query.ts'
import styles from './countdown.module.css'
import { planModeRemainingMs, planModeRemainingSeconds } from './countdown-time.ts'

const TICK_MS = 250

interface CountdownProps {
  /** When the card is answered by itself. */
  endsAt: number
  delayMs: number
}

/** The time left as a bar that runs dry; for those who want no motion, `CountdownSeconds` says it. */
export const CountdownBar = ({ held = false, ...countdown }: CountdownProps & { held?: boolean }) =>
  !usePrefersReducedMotion() && <Bar key={`${countdown.endsAt} ${countdown.delayMs}`} held={held} {...countdown} />

function Bar({ endsAt, delayMs, held }: CountdownProps & { held: boolean }) {
  // Kept from the first render, as a later reading would change the duration of an animation
  // already under way. A new deadline or delay changes the key in `CountdownBar`, which mounts a
  // fresh bar. With 60,000 of 100,000 ms left it starts at 0.6.
  const [leftMs] = useState(() => planModeRemainingMs(endsAt, delayMs, Date.now()))
  return (
    <div
      className={styles.bar}
      aria-hidden
      data-held={held}
      style={{ '--from': delayMs > 0 ? leftMs / delayMs : 1, animationDuration: `${leftMs}ms` }}
    />
  )
}

export const CountdownSeconds = (countdown: CountdownProps) => usePrefersReducedMotion() && <Seconds {...countdown} />

function Seconds({ endsAt, delayMs }: CountdownProps) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return <span className={styles.seconds}>{planModeRemainingSeconds(planModeRemainingMs(endsAt, delayMs, now))}s</span>
}
