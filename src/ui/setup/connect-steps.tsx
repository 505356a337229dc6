import { ChecklistRow } from '../controls/checklist-row.tsx'
import { Disclosure } from '../controls/disclosure.tsx'
import type { ConnectStepsDone } from './connect-checklist.ts'
import styles from './screens.module.css'
import { McpHowToList } from './studio-connect-guide.tsx'

interface ConnectStepsProps {
  labels: Record<keyof ConnectStepsDone, string>
  done: ConnectStepsDone
  /** The how-to opens by itself once Studio runs. */
  opensHowTo?: boolean
}

/** The two steps that connect Studio, ticked off as they happen. */
export const ConnectSteps = ({ labels, done: { launch, connect }, opensHowTo = false }: ConnectStepsProps) => (
  <ol className={styles.steps} aria-live="polite">
    <ChecklistRow state={launch ? 'done' : 'active'} title={labels.launch} />
    <ChecklistRow
      state={connect ? 'done' : launch ? 'active' : 'ahead'}
      title={
        connect ? (
          labels.connect
        ) : (
          <Disclosure label={labels.connect} opens={opensHowTo && launch}>
            <div className={styles.howTo}>
              <McpHowToList lead="In your open place:" />
            </div>
          </Disclosure>
        )
      }
    />
  </ol>
)
