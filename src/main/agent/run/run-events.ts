/*
 * Routes the news of a run to whoever keeps the matter: the call tracker, the conversation, the
 * subagents, the turn prompt or the window. Types without a case of their own go to the window
 * unchanged. A tool's result takes a longer way: the handler gives it to the call tracker, which
 * runs.ts builds with a callback to toResultEvent, so its event is made there and not in the
 * switch.
 */
import type { AgentEvent } from '../../../shared/agent-events.ts'
import type { ScreenshotStore } from '../../stores/screenshots.ts'
import type { ActiveRun, CoreState } from '../core-state.ts'
import type { Conversation } from '../runtime/conversation.ts'
import type { FailedModelCall, QueryResult, RunNews, ToolOutcome } from '../runtime/run-reader.ts'
import { SUBAGENT_RUNTIME_TOOL_NAME } from '../runtime/subagent-input.ts'
import type { CallTracker } from './call-tracker.ts'
import type { RunContext } from './run-context.ts'
import { saveSeenImages } from './seen-images.ts'
import type { Subagents } from './subagents.ts'
import { describeOutcome } from './tool-outcome.ts'
import type { TurnPrompt } from './turn-prompt.ts'

export interface RunEventsOptions {
  state: CoreState
  run: ActiveRun
  conversation: Conversation
  subagents: Subagents
  turn: TurnPrompt
  calls: CallTracker
  send(event: AgentEvent): void
  now?: () => number
}

interface ResultEventOptions extends Pick<RunEventsOptions, 'state' | 'run' | 'subagents' | 'now'> {
  tool?: string
  takeEditStat: RunContext['takeEditStat']
  saveImage: ScreenshotStore['saveUiScreenshot']
}

/** Accounts for a tool's result, and returns it as the chat shows it. */
export async function toResultEvent(outcome: ToolOutcome, options: ResultEventOptions) {
  const { state, run, subagents, tool, takeEditStat, saveImage, now = Date.now } = options
  // The edit stat is taken before the pictures are awaited, so work done during the saving cannot
  // change it. A result with a parent call never asks takeStopped, which gives its answer only
  // once per call.
  const { event, summary } = describeOutcome(outcome, {
    editStat: takeEditStat(outcome.text),
    seenImages: await saveSeenImages(outcome.content, saveImage),
    isSubagentReport: tool === SUBAGENT_RUNTIME_TOOL_NAME,
    stoppedByUser: !outcome.parentToolUseId && subagents.takeStopped(outcome.toolUseId),
  })
  // The clock is read after the pictures are saved, so the time given to the hooks includes that
  // wait.
  state.account((hooks) => hooks.onToolResult(run.id, outcome.toolUseId ?? '', summary, now()))
  return event
}

/** Handles the runtime's news of a run: sends them to the window, and updates what the run keeps for itself. */
export function createRunEvents(options: RunEventsOptions) {
  const { state, run, conversation, subagents, turn, calls, send, now = Date.now } = options

  return (news: Exclude<RunNews, QueryResult | FailedModelCall>): void | Promise<void> => {
    switch (news.type) {
      case 'tool-outcome':
        return calls.onOutcome(news)
      case 'model-call-started': {
        // Taking empties the question for the next model call; with no ids nothing is sent.
        const messageIds = conversation.takeUnannounced()
        return messageIds.length > 0 ? send({ type: 'user-message-consumed', messageIds }) : undefined
      }
      case 'user-heard':
        return conversation.heard(news.text)
      case 'subagent-started':
        return subagents.started(news.toolUseId, news.taskId)
      case 'subagent-ended':
        return subagents.ended(news.toolUseId)
      case 'session':
        turn.commit(news.sessionId)
        return send(news)
      case 'context-compacted':
        turn.forget()
        return send(news)
      case 'tool-call':
        // The hooks hear of the call before the tracker does.
        state.account((hooks) => hooks.onToolCall(run.id, news.toolUseId, news.name, now()))
        return calls.onCall(news)
      default:
        return send(news)
    }
  }
}
