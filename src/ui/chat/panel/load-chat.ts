import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { ChatMessage } from '../../../shared/chats.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import { ipcRetry } from '../../shell/ipc-retry.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import { rowOfMessage } from './log-rows.ts'
import type { MessageQueue } from './message-queue.ts'
import type { Models } from './models.ts'
import type { Outbox } from './outbox.ts'
import type { Permissions } from './permissions.ts'
import type { PlanMode } from './plan-mode.ts'
import type { Plans } from './plans.ts'
import { errorNotice, type Problems } from './problems.ts'
import { filterHistoryForDisplay } from './repeated-errors.ts'
import type { Reviews } from './reviews.ts'
import type { Session } from './session.ts'
import { settleTextsOnTheWay } from './texts-on-the-way.ts'

export interface LoadChatOptions {
  bridge: Tesselyn
  log: ChatLog
  session: Session
  permissions: Permissions
  planMode: PlanMode
  plans: Plans
  reviews: Reviews
  problems: Problems
  models: Models
  run: CurrentRun
  queue: MessageQueue
  outbox: Outbox
  /** The rows are there. The chat last ran against this place. */
  onRows(place: { openChatPlaceKey?: string; openChatPlaceName?: string }): void
}

/** The error with which the chat ended, unless it went on since. */
function lastErrorOf(messages: readonly ChatMessage[]) {
  const last = messages.findLast(({ role }) => ['error', 'user', 'assistant'].includes(role))
  if (last?.role !== 'error') return undefined
  const { text, rawError = text, retryTask, runId } = last
  return errorNotice(rawError, { retryTask, runId })
}

/** Shows a stored chat, and takes up what goes on in it. Stops quietly once nobody waits for it any more. */
export async function loadChat(chatId: string, isCurrent: () => boolean, options: LoadChatOptions): Promise<void> {
  const { bridge, log, session, permissions, planMode, plans, reviews, problems, models, run, queue, outbox, onRows } =
    options

  try {
    await settleTextsOnTheWay(bridge, outbox, queue.restore)
    const record = await ipcRetry(() => bridge.getChat(chatId))
    const granted = await ipcRetry(() => permissions.read(chatId))
    if (!isCurrent()) return
    const { messages = [], placeKey, placeName, agentSessionId } = record ?? {}
    session.load(agentSessionId)
    permissions.loaded(granted)
    problems.show(lastErrorOf(messages))
    log.load(filterHistoryForDisplay(messages).map(rowOfMessage))
    plans.load()
    onRows({ openChatPlaceKey: placeKey, openChatPlaceName: placeName })
    models.restore(messages.findLast(({ role, model }) => role === 'user' && model)?.model)
  } catch (cause) {
    console.warn('[chat] failed to load history', { chatId, cause })
    if (!isCurrent()) return
    problems.show({
      kind: 'error',
      friendly: "Couldn't load this chat.",
      resolution: 'Try opening it again. Your messages are still on disk.',
      raw: errorMessage(cause),
      action: 'none',
      known: true,
    })
    return
  }

  try {
    const pending = await ipcRetry(() => bridge.getPendingReview(chatId))
    const isPlanning = await bridge.getPlanMode(chatId).catch(() => planMode.state.get().planMode)
    if (!isCurrent()) return
    planMode.loaded(isPlanning)
    if (pending && !reviews.isResolved(pending)) {
      reviews.park(pending)
      run.adopt(pending.runId, pending.review.kind !== 'plan')
    }
    plans.restorePending()
  } catch (cause) {
    console.warn('[chat] failed to resync pending review', { chatId, cause })
  }
}
