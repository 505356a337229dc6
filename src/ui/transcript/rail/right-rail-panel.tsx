import type { RailTab } from '../../base/rail-tab.ts'
import { SubagentsPanelBody, type SubagentsPanelProps } from '../subagents/subagents-panel.tsx'
import { PlanArtifactView, type PlanArtifactViewProps } from './plan-view.tsx'
import styles from './rail.module.css'

export interface RightRailPanelProps extends PlanArtifactViewProps, SubagentsPanelProps {
  tab: RailTab
}

/** What stands beside a chat: its plans, or the tasks that were handed to subagents. */
export function RightRailPanel({ tab, ...props }: RightRailPanelProps) {
  const showsPlans = tab === 'plan' && props.plans.length > 0
  return (
    <section className={styles.rail} aria-label={showsPlans ? 'Plan' : 'Subagents'}>
      {showsPlans ? <PlanArtifactView {...props} /> : <SubagentsPanelBody {...props} />}
    </section>
  )
}
