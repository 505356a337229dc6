import styles from './step-dots.module.css'

interface StepDotsProps {
  /** Counted from 1. */
  step: number
  total: number
}

export const StepDots = ({ step, total }: StepDotsProps) => (
  <span className={styles.dots} role="img" aria-label={`Step ${step} of ${total}`}>
    {Array.from({ length: total }, (_, index) => index + 1).map((dot) => (
      <span key={dot} className={styles.dot} data-state={dot === step ? 'current' : dot < step ? 'done' : 'ahead'} />
    ))}
  </span>
)
