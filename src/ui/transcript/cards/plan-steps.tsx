import { StepMark } from './step-mark.tsx'
import styles from './steps.module.css'

interface PlanStepsProps {
  steps: readonly string[]
  /** One a step; steps beyond them have not begun. */
  statuses?: readonly string[]
  /** Steps that have not begun show their number. */
  numbered?: boolean
}

export const PlanSteps = ({ steps, statuses = [], numbered = false }: PlanStepsProps) => (
  <ol className={styles.steps} data-numbered={numbered}>
    {steps.map((step, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a step is known by its place, as are its words.
      <li key={i} data-status={statuses[i]}>
        <StepMark status={statuses[i]} number={numbered ? i + 1 : undefined} />
        <span>{step}</span>
      </li>
    ))}
  </ol>
)
