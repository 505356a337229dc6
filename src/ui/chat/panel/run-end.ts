import { CALL_DISCONNECTED, CALL_STOPPED, RUN_DISCONNECTED, RUN_STOPPED } from '../../../shared/chats.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { LiveText } from './live-text.ts'
import type { Problems } from './problems.ts'
import type { Reconnect } from './reconnect.ts'
import type { Reviews } from './reviews.ts'
import type { EventHandlers } from './run-events.ts'
import { type RunStart, taskOfRow } from './run-start.ts'
import type { RunWork } from './run-work.ts'
import type { FailedTurn } from './sending.ts'
import type { Session } from './session.ts'

export interface RunEndOptions {
  log: ChatLog
  live: LiveText
  run: CurrentRun
  work: RunWork
  session: Session
  reviews: Reviews
  problems: Problems
  starts: RunStart
  reconnect: Reconnect
}

/** The ways in which a run ends. */
export function runEndEvents(options: RunEndOptions) {
  const { log, live, run, work, session, reviews, problems, starts, reconnect } = options

  const settleCalls = (text: string) => log.settleOpenToolCalls(text, reviews.parkedPlan()?.toolUseID)

  function turnOf(runId: string): FailedTurn {
    const row = log.rows().find((one) => one.runId === runId)
    return { runId, retryTask: row && taskOfRow(row) }
  }

  return {
    error({ message, reason, chainUuid, isResumePoint }, runId) {
      const turn = turnOf(runId)
      if (reason === 'refused') {
        run.end()
        starts.revertPreModelUserMessage(runId)
        return starts.recordRefusal(message, turn)
      }
      log.dropRepliesOf(message)
      session.failed(message, reason)
      if (reason === 'disconnect') {
        work.keepPartialTexts()
        log.appendLog('system', RUN_DISCONNECTED)
        settleCalls(CALL_DISCONNECTED)
        reconnect.cutOff(turn)
      } else {
        live.clear()
        settleCalls(CALL_STOPPED)
      }
      problems.recordError(message, turn)
      log.setChainUuid(runId, chainUuid)
      if (isResumePoint) session.resumeFrom(chainUuid)
      run.end()
    },

    stopped({ chainUuid, isResumePoint }, runId) {
      // The end returns queued messages to the composer, so it comes before the return of the request that they follow.
      run.end()
      if (!run.state.get().modelReached && starts.revertPreModelUserMessage(runId)) {
        live.clear()
      } else {
        work.keepPartialTexts()
        log.appendLog('system', RUN_STOPPED)
        settleCalls(CALL_STOPPED)
        log.setChainUuid(runId, chainUuid)
        if (isResumePoint) session.resumeFrom(chainUuid)
      }
    },

    'context-compacted'({ trigger }, runId) {
      const last = log.rows().at(-1)
      // A manual compaction already has its row.
      if (last?.kind !== 'compaction' || last.runId !== runId) log.appendLog('compaction', trigger)
      session.forgetContextTokens()
    },

    done({ chainUuid }, runId) {
      live.clear()
      settleCalls(CALL_STOPPED)
      run.end()
      void session.readContextTokens()
      log.setChainUuid(runId, chainUuid)
    },
  } satisfies Partial<EventHandlers>
}
