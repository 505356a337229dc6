import { clamp } from '../../shared/numbers.ts'
import { iconSize } from '../base/icons.tsx'
import styles from './progress-ring.module.css'

interface ProgressRingProps {
  /** From 0 to 1. */
  value: number
  size?: number
  /** Without a label the ring is decoration beside words that say the same. */
  label?: string
}

export function ProgressRing({ value, size = 16, label }: ProgressRingProps) {
  const percent = Math.round(clamp(value) * 100)
  return (
    <span
      className={styles.ring}
      data-complete={percent === 100}
      {...(label ? { role: 'progressbar', 'aria-label': label, 'aria-valuenow': percent } : { 'aria-hidden': true })}
    >
      <svg width={iconSize(size)} height={iconSize(size)} viewBox="0 0 16 16" aria-hidden>
        <circle cx="8" cy="8" r="6" />
        {percent > 0 && (
          <circle cx="8" cy="8" r="6" pathLength={100} className={styles.done} style={{ '--done': percent }} />
        )}
        {percent === 100 && <path d="m5.4 8.2 1.8 1.8 3.4-3.8" />}
      </svg>
    </span>
  )
}
