/*
 * Draws the subagents of a chat either as a list or as one subagent with its steps. The
 * delegations are derived anew whenever the log or the busy state changes, and every view below
 * reads that one array. Which view shows depends on an id kept in state, set by a click on a row,
 * by the back button or by a request from outside. The panel keeps only the id, so an open
 * subagent follows the log as it grows.
 */
import { useMemo, useRef, useState } from 'react'
import { useTickingNow } from '../../base/clock.ts'
import { IconSubagents } from '../../base/icons.tsx'
import { EmptyState } from '../../controls/empty-state.tsx'
import type { LogEntry } from '../log-entry.ts'
import rail from '../rail/rail.module.css'
import { RailBack } from '../rail/rail-back.tsx'
import { DelegationDetail } from './delegation-detail.tsx'
import { DelegationRow, StopButton } from './delegation-row.tsx'
import {
  buildDelegations,
  type Delegation,
  delegationMetaParts,
  delegationTitle,
  reuseStableDelegations,
  SUBAGENTS_LIST_REQUEST,
} from './delegations.ts'

export interface SubagentsPanelProps {
  log: readonly LogEntry[]
  /** A run goes on. */
  busy: boolean
  onStop: (toolUseId: string) => void
  /** Shows one subagent or, with `SUBAGENTS_LIST_REQUEST`, all of them. A new nonce asks anew. */
  openDelegateRequest: { id: string; nonce: number } | null
}

/** The agent's subagents: the list of them, or one with every step. */
export function SubagentsPanelBody({ log, busy, onStop, openDelegateRequest: request }: SubagentsPanelProps) {
  // Holds the last result across renders, so that `reuseStableDelegations` has something to
  // compare the newly built array with.
  const previous = useRef<Delegation[]>([])
  const delegations = useMemo(() => {
    previous.current = reuseStableDelegations(buildDelegations(log, busy), previous.current)
    return previous.current
  }, [log, busy])
  const now = useTickingNow(delegations.some(({ status }) => status === 'active'))

  const [openId, setOpenId] = useState<string>()
  const [answered, setAnswered] = useState<number>()
  // State is set while rendering, so React renders again before it shows the old view. Storing the
  // nonce ends the loop, and keeps an answered request from reopening a subagent after the user
  // went back.
  if (request && request.nonce !== answered) {
    setAnswered(request.nonce)
    setOpenId(request.id === SUBAGENTS_LIST_REQUEST ? undefined : request.id)
  }

  // An id without a delegation in the log falls through to the list.
  const open = delegations.find(({ call }) => call.id === openId)
  if (open) {
    return (
      <>
        <header className={rail.head}>
          <RailBack label="Back to subagents" onClick={() => setOpenId(undefined)} />
          <h2 className={rail.title}>{delegationTitle(open.call)}</h2>
          <StopButton delegation={open} onStop={onStop} />
          <p className={rail.meta}>{delegationMetaParts(open, now).join(' · ')}</p>
        </header>
        <DelegationDetail delegation={open} />
      </>
    )
  }
  if (delegations.length === 0) {
    return (
      <div className={rail.empty}>
        <EmptyState
          icon={<IconSubagents size={20} />}
          title="None yet"
          detail="Delegated tasks show up here while the agent works."
        />
      </div>
    )
  }
  return (
    <>
      <header className={rail.head}>
        <h2 className={rail.title}>Subagents</h2>
      </header>
      <ul className={rail.list}>
        {delegations.toReversed().map((delegation) => (
          <DelegationRow
            key={delegation.call.id}
            delegation={delegation}
            now={now}
            onOpen={() => setOpenId(delegation.call.id)}
            onStop={onStop}
          />
        ))}
      </ul>
    </>
  )
}
