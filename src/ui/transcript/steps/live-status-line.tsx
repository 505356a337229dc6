import { useEffect, useState } from 'react'
import { AgentWorkingOrb } from '../../effects/orb/agent-working-orb.tsx'
import { orbStateForLive } from '../../effects/orb/states.ts'
import { Expand } from '../../shell/controls/expand.tsx'
import { isWaitStatusKey, type LiveStatus } from './live-status.ts'
import styles from './live-status-line.module.css'
import { ToolRowIcon } from './row-icons.tsx'
import { Shimmer, StepRow, Words } from './step-row.tsx'

interface LiveStatusSlotProps {
  live?: LiveStatus
  /** Stays open with its last words in the short gap between two statuses. */
  sticky?: boolean
  /** Another row shows the sign of life. */
  hideOrb?: boolean
}

const CLOSING_MS = 500

/** The place of the live status: it opens and closes softly, with its last words still in it. */
export function LiveStatusSlot({ live, sticky = false, hideOrb = false }: LiveStatusSlotProps) {
  const [last, setLast] = useState(live)
  if (live && live !== last) setLast(live)
  const shown = live ?? last
  const open = live !== undefined || (sticky && last !== undefined)

  useEffect(() => {
    if (open) return
    const timer = setTimeout(() => setLast(undefined), CLOSING_MS)
    return () => clearTimeout(timer)
  }, [open])

  return (
    shown && (
      <Expand open={open}>
        <LiveStatusLine status={shown} hideOrb={hideOrb} />
      </Expand>
    )
  )
}

function LiveStatusLine({ status, hideOrb }: { status: LiveStatus; hideOrb: boolean }) {
  const { statusKey, lead, detail, tool, parked, note } = status
  const waits = isWaitStatusKey(statusKey)
  const orb = hideOrb ? undefined : orbStateForLive(status)
  const icon = !waits && !parked && !orb && detail && <ToolRowIcon verb={lead} tool={tool} />
  const words = <Words lead={lead} detail={detail} calm={waits} />
  return (
    <StepRow glyph={orb ? <AgentWorkingOrb state={orb} /> : icon}>
      {/* New words fade in over the old ones instead of changing under the reader's eye. */}
      <span key={statusKey} className={styles.words}>
        {parked ? words : <Shimmer>{words}</Shimmer>}
      </span>
      {note && !parked && <span className={styles.note}>{note}</span>}
    </StepRow>
  )
}
