import { useEffect, useRef, useState } from 'react'
import { clamp } from '../../../shared/numbers.ts'
import { cutHead } from '../../../shared/text.ts'
import { prefersReducedMotion } from '../../base/media-query.ts'
import { MessageBody } from './message-body.tsx'

/** Texts that began to appear since the page was opened: drawn anew, they stand there at once. */
const startedReveals = new Set<string>()

const revealMs = (hidden: number) => clamp(2 * hidden, 120, 700)

interface StreamedMessageProps {
  text: string
  /** Lets the text appear letter by letter. */
  animate?: boolean
  revealId?: string
}

export function StreamedMessage({ text, animate = false, revealId = '' }: StreamedMessageProps) {
  const [mayAppear] = useState(() => animate && !startedReveals.has(revealId) && !prefersReducedMotion())
  const appears = animate && mayAppear
  const [shown, setShown] = useState(appears ? '' : text)
  const shownNow = useRef(shown)

  useEffect(() => {
    if (animate && revealId) startedReveals.add(revealId)
  }, [animate, revealId])

  useEffect(() => {
    const show = (next: string) => {
      shownNow.current = next
      setShown(next)
    }
    const before = shownNow.current
    const from = text.startsWith(before) ? before.length : 0
    const hidden = text.length - from
    if (!appears || hidden === 0) {
      show(text)
      return
    }
    const start = performance.now()
    const step = () => {
      const progress = Math.min(1, (performance.now() - start) / revealMs(hidden))
      const eased = 1 - (1 - progress) ** 2
      show(cutHead(text, from + Math.round(hidden * eased)))
      if (progress < 1) frame = requestAnimationFrame(step)
    }
    let frame = requestAnimationFrame(step)
    return () => cancelAnimationFrame(frame)
  }, [text, appears])

  // Without the appearance the text is never a step behind.
  const whole = !appears || shown === text
  return <MessageBody text={whole ? text : shown} isPartial={!whole} />
}
