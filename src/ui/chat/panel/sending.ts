import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { AUTO_CONTINUE_PROMPT } from '../../../shared/agent-events.ts'
import { COMPACT_COMMAND } from '../../../shared/context-window.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import type { PendingReview } from '../../../shared/reviews.ts'
import { agentFn } from '../../base/bridges.ts'
import { newId } from '../../base/new-id.ts'
import { mayHaveChanged } from '../../transcript/edits/place-changes.ts'
import { beginsTurn, type LogEntry } from '../../transcript/log-entry.ts'
import { type ChatActivity, isFree, queuesMessages } from './activity.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import { type Draft, isEmptyMessage, type Message, messageOf } from './draft.ts'
import { answersIn } from './log-rows.ts'
import { loadImages } from './message-images.ts'
import type { MessageQueue } from './message-queue.ts'
import type { Outbox } from './outbox.ts'
import type { ErrorNotice, Problems } from './problems.ts'
import { type Reviews, takesAnswer } from './reviews.ts'
import { type RunStart, taskOfRow } from './run-start.ts'
import type { SendGate } from './send-gate.ts'

/** A turn that ended badly: the run, and the message that began it. */
export type FailedTurn = Pick<ErrorNotice, 'retryTask' | 'runId'>

export interface SendingOptions {
  bridge: Tesselyn
  log: ChatLog
  run: CurrentRun
  starts: RunStart
  draft: Draft
  queue: MessageQueue
  reviews: Reviews
  outbox: Outbox
  problems: Problems
  gate: SendGate
  activity(): ChatActivity
}

/** The rows from the failed turn on. None when the turn never started. */
function rowsOfTurn(rows: readonly LogEntry[], { retryTask, runId }: FailedTurn): readonly LogEntry[] {
  // Errors of earlier versions do not name their run.
  const at = runId
    ? rows.findIndex((row) => row.runId === runId)
    : rows.findLastIndex(({ kind, text }) => kind === 'user' && text === retryTask)
  return at < 0 ? [] : rows.slice(rows.findLastIndex((row, i) => i <= at && beginsTurn(row)))
}

/** Sends messages and answers to plans, tries failed turns again, and stops runs. */
export function createSending(options: SendingOptions) {
  const { bridge, log, run, starts, draft, queue, reviews, outbox, problems, gate, activity } = options

  /** A second stop request would answer "nothing stopped" while the run is still ending, so only one is sent. */
  let stoppedRunId: string | undefined

  /** Ends the run, or its start. What waits in the queue stays there. */
  async function stopRun(): Promise<void> {
    if (starts.cancel()) return
    const { activeRunId } = run.state.get()
    if (stoppedRunId === activeRunId) return
    stoppedRunId = activeRunId
    const isStopping = await bridge.stop(activeRunId).then(
      ({ stopped }) => stopped,
      (cause) => console.warn('[chat] stop failed', { runId: activeRunId, cause }),
    )
    // A run that is stopping ends with its last event.
    if (isStopping || run.state.get().activeRunId !== activeRunId) return
    stoppedRunId = undefined
    run.end()
  }

  /** The composer's text is on its way to the agent. It is removed from the composer once the agent has it. */
  let isAnswering = false

  /** Sends the message as feedback, with which the agent revises its plan. */
  async function answerPlan({ toolUseID, runId }: PendingReview, message: Message, isFromComposer: boolean) {
    const { text } = message
    isAnswering = isFromComposer
    const rowId = newId()
    if (!isFromComposer) outbox.markSending(rowId, text)
    const refusal = await reviews.answer(async () => {
      try {
        const answer = await bridge.approveReview(toolUseID, { planFeedback: text })
        return answer.ok ? undefined : answer.error || 'Could not send plan feedback'
      } catch (cause) {
        return `Could not send plan feedback: ${errorMessage(cause)}`
      }
    })
    isAnswering = false
    if (refusal !== undefined) {
      if (!isFromComposer) draft.giveBack(message)
      outbox.forget(rowId)
      return problems.recordError(refusal)
    }
    outbox.markSending(rowId, text)
    log.appendLog('user', text, { runId }, rowId)
    if (isFromComposer) draft.drop(text)
    else draft.giveBack({ ...message, text: '' })
    reviews.settled(toolUseID)
  }

  /** Sends or queues a message, by default the composer's. Returns false when neither was possible. */
  function trySend(given?: Message): boolean {
    // An answer to the agent's questions would wait in the queue for an agent that waits for it.
    if (!given && reviews.writtenAnswer()) {
      if (!takesAnswer(reviews.state.get())) return false
      void reviews.approve()
      return true
    }
    const message = given ?? draft.content()
    if (isEmptyMessage(message) || isAnswering || gate.refuses(message)) return false
    const { review, isLive, sending } = activity()
    const isCompaction = message.text === COMPACT_COMMAND
    if (review?.review.kind === 'plan' && !isCompaction) {
      if (!takesAnswer(reviews.state.get()) || !message.text) return false
      void answerPlan(review, message, given === undefined)
      return true
    }
    // A run that waits for an answer to its plan would end with the compaction.
    if (queuesMessages(activity()) || (isCompaction && isLive)) {
      // Plan mentions stay in the composer, so alone they would queue an empty message.
      if (given || isEmptyMessage({ ...message, planMentions: [] })) return false
      queue.add(draft.takeWithoutPlans())
      return true
    }
    if (sending) return false
    void starts.start(given ?? draft.take())
    return true
  }

  /** A start that failed has put its message back into the composer, which is then sent again. */
  function sendAgain(task: string) {
    const message = messageOf(task)
    const written = draft.content()
    if (!isEmptyMessage(written) && written.text.includes(message.text)) trySend()
    else trySend(message)
  }

  /**
   * Tries a failed turn once more. One that may have changed something, or in which the user has answered the agent, goes
   * on in its session, which knows of that; any other is taken out of the chat, and its message is sent anew.
   */
  async function retryTurn(turn: FailedTurn): Promise<void> {
    if (!isFree(activity()) || gate.refusesRuns()) return
    const failed = rowsOfTurn(log.rows(), turn)
    const [message] = failed
    if (!message) return sendAgain(turn.retryTask ?? '')
    if (mayHaveChanged(failed) || answersIn(failed).length > 0) return starts.start(messageOf(AUTO_CONTINUE_PROMPT))

    starts.reserve()
    const attachments = await loadImages(bridge, message.attachments)
    if (!attachments) {
      starts.release()
      return problems.recordError("Couldn't reattach the image from that message. Attach it again and send.", turn)
    }
    outbox.markReturned(message.id, message.text)
    // Messages that the user added while the agent worked are sent anew. More may have come in meanwhile.
    const added = rowsOfTurn(log.rows(), turn).slice(1)
    queue.addBefore(added.filter(({ kind }) => kind === 'user').map(({ text }) => messageOf(text)))
    log.removeFrom(message.id)
    await starts.start(messageOf(taskOfRow(message), attachments))
  }

  return {
    trySend,
    retryTurn,

    /** Tries the turn again whose error is shown. */
    async retry(): Promise<void> {
      const { composerError } = problems.state.get()
      if (composerError?.retryTask) await retryTurn(composerError)
    },
    continueRun() {
      problems.clear()
      trySend(messageOf('Continue'))
    },

    /** Ends the work of one subagent; the agent goes on. */
    async stopSubagent(toolUseId: string): Promise<boolean> {
      const { activeRunId } = run.state.get()
      const stop = agentFn(bridge, 'stopSubagent')
      if (!activeRunId || !stop) return false
      try {
        return (await stop(activeRunId, toolUseId)).stopped
      } catch (cause) {
        console.warn('[chat] stopSubagent failed', { runId: activeRunId, toolUseId, cause })
        return false
      }
    },

    stopRun,
    async stop(): Promise<void> {
      if (!run.state.get().busy) return
      queue.returnQueueToComposer()
      await stopRun()
    },
    /** Before an undo: ends a run that waits for an answer to its plan, and gives back what was to follow the turn. */
    async giveUpTurn(): Promise<void> {
      const { isLive, isCutOff } = run.state.get()
      if (isLive || isCutOff) queue.returnQueueToComposer()
      if (!isLive) return
      await stopRun()
      await new Promise<void>(run.onceEnded)
    },
  }
}

export type Sending = ReturnType<typeof createSending>
