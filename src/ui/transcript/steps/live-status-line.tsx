import { AgentWorkingOrb } from '../../effects/orb/agent-working-orb.tsx'
import { isWaitStatusKey, type LiveStatus, orbStateForLive } from './live-status.ts'
import styles from './live-status-line.module.css'
import { RunningIcon } from './row-icons.tsx'
import { Shimmer, StepRow, Words } from './step-row.tsx'

interface LiveStatusLineProps {
  status: LiveStatus
  /** Another row shows the sign of life. */
  hideOrb?: boolean
}

/** The last line of a running turn: what goes on right now. */
export function LiveStatusLine({ status, hideOrb = false }: LiveStatusLineProps) {
  const { statusKey, lead, detail, tool, parked, note } = status
  const waits = isWaitStatusKey(statusKey)
  const orb = hideOrb ? undefined : orbStateForLive(status)
  const icon = !waits && !orb && tool && <RunningIcon tool={tool} />
  const words = detail === '…' ? <Words lead={`${lead}…`} /> : <Words lead={lead} detail={detail} calm={waits} />
  return (
    <StepRow glyph={parked ? <span className={styles.waitingDot} /> : orb ? <AgentWorkingOrb state={orb} /> : icon}>
      {/* New words fade in over the old ones instead of changing under the reader's eye. */}
      <span key={statusKey} className={styles.words} data-parked={parked}>
        {parked ? words : <Shimmer>{words}</Shimmer>}
      </span>
      {note && !parked && <span className={styles.note}>{note}</span>}
    </StepRow>
  )
}
