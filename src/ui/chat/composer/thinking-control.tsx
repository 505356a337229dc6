import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { clamp } from '../../../shared/numbers.ts'
import { Liquid } from '../../effects/liquid/liquid.tsx'
import styles from './thinking-control.module.css'
import { THINKING_LEVELS, type ThinkingKey } from './thinking-level.ts'

const LAST = THINKING_LEVELS.length - 1

const GOO_SHADOW_SL = '0 0 0 1px rgba(0, 0, 0, 0.06), 0 2px 6px rgba(0, 0, 0, 0.05), 0 4px 42px rgba(0, 0, 0, 0.06)'
const MOVE_TUNING = { springiness: 0.5, wobble: 0.5, stretch: 0.6, trail: 0.35 }

interface ThinkingControlProps {
  level: ThinkingKey
  /** What suits the shown model. */
  recommended: ThinkingKey
  onChange: (level: ThinkingKey) => void
}

/** A slider with a stop for each level. */
export function ThinkingControl({ level, recommended, onChange }: ThinkingControlProps) {
  const track = useRef<HTMLDivElement>(null)
  const thumb = useRef<HTMLDivElement>(null)
  /** Where the thumb is held, from 0 to 1. */
  const [held, setHeld] = useState<number>()
  const index = THINKING_LEVELS.findIndex(({ key }) => key === level)
  const fraction = held ?? index / LAST
  const shown = THINKING_LEVELS[Math.round(fraction * LAST)] ?? THINKING_LEVELS[0]

  function choose(next: number) {
    const chosen = THINKING_LEVELS[clamp(next, 0, LAST)]
    if (chosen) onChange(chosen.key)
  }

  function fractionAt(x: number): number {
    if (!track.current || !thumb.current) return fraction
    const { left, width } = track.current.getBoundingClientRect()
    const thumbWidth = thumb.current.offsetWidth
    return width > thumbWidth ? clamp((x - left - thumbWidth / 2) / (width - thumbWidth)) : index / LAST
  }
  function moveTo(x: number) {
    const next = fractionAt(x)
    setHeld(next)
    if (Math.round(next * LAST) !== index) choose(Math.round(next * LAST))
  }
  function grab({ button, clientX, pointerId, currentTarget }: PointerEvent) {
    if (button !== 0) return
    try {
      currentTarget.setPointerCapture(pointerId)
    } catch {
      // A pointer that is gone again moves the thumb no further.
    }
    moveTo(clientX)
  }
  const letGo = () => setHeld(undefined)

  function press(event: KeyboardEvent) {
    const target = {
      ArrowRight: index + 1,
      ArrowUp: index + 1,
      ArrowLeft: index - 1,
      ArrowDown: index - 1,
      Home: 0,
      End: LAST,
    }[event.key]
    if (target === undefined) return
    event.preventDefault()
    choose(target)
  }

  return (
    <div className={styles.control}>
      <div className={styles.head}>
        <span>Thinking</span>
        <strong>{shown?.label}</strong>
        {shown?.key === recommended && <span className={styles.tag}>Recommended</span>}
      </div>
      <Liquid
        ref={track}
        fill="var(--accent)"
        shadow={GOO_SHADOW_SL}
        className={styles.track}
        data-held={held !== undefined}
        style={{ '--at': fraction }}
        onPointerDown={grab}
        onPointerMove={held === undefined ? undefined : ({ clientX }) => moveTo(clientX)}
        onPointerUp={letGo}
        onPointerCancel={letGo}
        onLostPointerCapture={letGo}
      >
        {THINKING_LEVELS.map(({ key }, stop) => (
          <span
            key={key}
            className={styles.stop}
            data-recommended={key === recommended}
            style={{ '--at': stop / LAST }}
          />
        ))}
        <Liquid.Item move={MOVE_TUNING}>
          <div
            ref={thumb}
            className={styles.thumb}
            role="slider"
            tabIndex={0}
            aria-label="Thinking"
            aria-valuemin={0}
            aria-valuemax={LAST}
            aria-valuenow={index}
            aria-valuetext={THINKING_LEVELS[index]?.label}
            onKeyDown={press}
          />
        </Liquid.Item>
      </Liquid>
      <div className={styles.ends} aria-hidden>
        <span>Faster</span>
        <span>Smarter</span>
      </div>
    </div>
  )
}
