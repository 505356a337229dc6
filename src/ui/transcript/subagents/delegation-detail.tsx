import { memo } from 'react'
import { MessageBody } from '../message/message-body.tsx'
import { UserMessage } from '../message/user-message.tsx'
import { PLANNING } from '../steps/live-status.ts'
import { filterChecklistToolEntries } from '../steps/step-model.ts'
import { TranscriptSteps } from '../steps/transcript-steps.tsx'
import styles from './delegation-detail.module.css'
import { type Delegation, delegationPrompt, delegationReport, withoutReportEntry } from './delegations.ts'

/** What a subagent was asked, every step it took, and its report. */
export const DelegationDetail = memo(function DelegationDetail({ delegation }: { delegation: Delegation }) {
  const { call, subEntries, status } = delegation
  const prompt = delegationPrompt(call)
  const isActive = status === 'active'
  const report = delegationReport(delegation)
  const rows = filterChecklistToolEntries(withoutReportEntry(subEntries, report))
  const nothing = isActive ? 'Waiting…' : prompt ? '' : 'No activity'

  return (
    <div className={styles.detail}>
      {prompt && <UserMessage text={prompt} />}
      {rows.length > 0 ? (
        <TranscriptSteps entries={rows} generating={isActive} waitingLive={PLANNING} />
      ) : (
        nothing && <p className={styles.note}>{nothing}</p>
      )}
      {status === 'stopped' && <p className={styles.note}>Stopped</p>}
      {report && <MessageBody text={report} />}
    </div>
  )
})
