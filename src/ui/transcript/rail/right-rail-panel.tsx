import type { LogEntry } from '../../chat/log-entry.ts'
import { EmptyState } from '../../shell/controls/empty-state.tsx'
import type { RailTab } from '../../shell/workspace/columns.ts'
import { collectDelegations, delegationTitle, STATUS_LABEL } from '../subagents/delegations.ts'
import styles from './right-rail-panel.module.css'

interface RightRailPanelProps {
  tab: RailTab
  log: readonly LogEntry[]
  busy: boolean
}

/** What stands beside a chat: its plans, or the tasks that were handed to subagents. */
export const RightRailPanel = ({ tab, log, busy }: RightRailPanelProps) => (
  <section className={styles.rail} aria-label={tab === 'plan' ? 'Plan' : 'Subagents'}>
    {tab === 'plan' ? <Plans log={log} /> : <Subagents log={log} busy={busy} />}
  </section>
)

const Plans = ({ log }: Pick<RightRailPanelProps, 'log'>) =>
  log
    .filter(({ kind }) => kind === 'plan')
    .toReversed()
    .map(({ id, planSummary, planSteps = [] }) => (
      <article key={id} className={styles.entry}>
        <h2 className={styles.title}>{planSummary}</h2>
        <ol className={styles.steps}>
          {planSteps.map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      </article>
    ))

function Subagents({ log, busy }: Omit<RightRailPanelProps, 'tab'>) {
  const delegations = collectDelegations(log, busy)
  if (delegations.length === 0) return <EmptyState title="No subagents yet" />
  return delegations.map(({ call, status }) => (
    <article key={call.id} className={styles.entry}>
      <h2 className={styles.title}>{delegationTitle(call)}</h2>
      {STATUS_LABEL[status]}
    </article>
  ))
}
