import { IconStop } from '../../base/icons.tsx'
import { IconButton } from '../../controls/button.tsx'
import rail from '../rail/rail.module.css'
import styles from './delegation-row.module.css'
import { type Delegation, delegationMetaParts, delegationTitle, lastNestedActivity } from './delegations.ts'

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
      <button type="button" onClick={onOpen}>
        <span className={styles.title}>
          {isActive && <span className={styles.working} />}
          {delegationTitle(delegation.call)}
        </span>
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
