import type { ReactNode } from 'react'
import { IconCheck, IconClose, IconStop, IconWarn } from '../../base/icons.tsx'
import { IconButton } from '../../controls/button.tsx'
import rail from '../rail/rail.module.css'
import { switchRailView } from '../rail/rail-back.tsx'
import styles from './delegation-row.module.css'
import {
  type Delegation,
  type DelegationStatus,
  delegationMetaParts,
  delegationTitle,
  lastNestedActivity,
} from './delegations.ts'

const STATUS_MARKS: Record<DelegationStatus, ReactNode> = {
  active: <span className={styles.working} />,
  done: <IconCheck size={14} strokeWidth={2.5} />,
  failed: <IconWarn size={14} />,
  interrupted: <IconClose size={14} />,
  stopped: <IconClose size={14} />,
}

interface DelegationRowProps {
  delegation: Delegation
  now: number
  onOpen: () => void
  onStop: (toolUseId: string) => void
}

export function DelegationRow({ delegation, now, onOpen, onStop }: DelegationRowProps) {
  const isActive = delegation.status === 'active'
  const activity = isActive && lastNestedActivity(delegation.subEntries)
  return (
    <li className={rail.row}>
      <button type="button" onClick={switchRailView(onOpen)}>
        <span className={rail.mark} data-status={delegation.status}>
          {STATUS_MARKS[delegation.status]}
        </span>
        {delegationTitle(delegation.call)}
        <span className={rail.meta}>
          {[...delegationMetaParts(delegation, now), activity].filter(Boolean).join(' · ')}
        </span>
      </button>
      <StopButton delegation={delegation} onStop={onStop} />
    </li>
  )
}

/** Only what is at work and has an id can be stopped. */
export const StopButton = ({
  delegation: { call, status },
  onStop,
}: Pick<DelegationRowProps, 'delegation' | 'onStop'>) =>
  status === 'active' &&
  call.toolUseId && (
    <IconButton label="Stop" size="small" onClick={() => onStop(call.toolUseId ?? '')}>
      <IconStop size={12} />
    </IconButton>
  )
