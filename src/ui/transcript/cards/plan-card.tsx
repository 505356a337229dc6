import styles from './plan-card.module.css'
import { PlanSteps } from './plan-steps.tsx'

interface PlanCardProps {
  summary: string
  steps: readonly string[]
  statuses?: readonly string[]
}

/** The plan that the agent is building, with how far it has come. */
export const PlanCard = ({ summary, steps, statuses }: PlanCardProps) => (
  <section className={styles.card} aria-label="Plan">
    <p className={styles.summary}>{summary}</p>
    <PlanSteps steps={steps} statuses={statuses} />
  </section>
)
