import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { ChatMessage } from '../../../shared/chats.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import { ipcRetry } from '../../base/ipc-retry.ts'
import { change, createStore } from '../../base/store.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { Draft } from './draft.ts'
import type { DraftKey } from './draft-key.ts'
import { rowsOfChat } from './log-rows.ts'
import type { MessageQueue } from './message-queue.ts'
import type { Models } from './models.ts'
import type { Outbox } from './outbox.ts'
import type { Permissions } from './permissions.ts'
import type { PlanMode } from './plan-mode.ts'
import type { Plans } from './plans.ts'
import { errorNotice, type Problems } from './problems.ts'
import { adoptOrphanedTexts, recoverOutgoingTexts } from './recover-texts.ts'
import type { Reviews } from './reviews.ts'
import type { RunFeed } from './run-feed.ts'
import type { Session } from './session.ts'

export interface OpeningState {
  /** The chat's rows are there. */
  historyReady: boolean
  /** The chat's run, card and plan are loaded, and new messages can be sent. */
  isResumed: boolean
  /** Drafts of closed new chats are still being adopted. */
  isInheriting: boolean
  /** The place that the chat last ran against. */
  openChatPlaceKey?: string
  openChatPlaceName?: string
}

export interface OpeningOptions {
  bridge: Tesselyn
  feed: RunFeed
  chatId(): string | undefined
  draftKey: DraftKey
  outbox: Outbox
  draft: Draft
  session: Session
  log: ChatLog
  problems: Problems
  permissions: Permissions
  models: Models
  run: CurrentRun
  reviews: Reviews
  queue: MessageQueue
  planMode: PlanMode
  plans: Plans
}

/** The error with which the chat ended, unless it went on since. */
function lastErrorOf(messages: readonly ChatMessage[]) {
  const last = messages.findLast(({ role }) =>
    ['error', 'user', 'compaction', 'continuation', 'assistant'].includes(role),
  )
  if (last?.role !== 'error') return undefined
  const { text, rawError = text, retryTask, runId } = last
  return errorNotice(rawError, { retryTask, runId })
}

/** Opens a chat: loads a stored one and joins its run, or prepares a new one. */
export function createOpening(options: OpeningOptions) {
  const { bridge, chatId, draftKey, outbox, draft, session, log, problems, permissions, models } = options
  const { feed, run, reviews, queue, planMode, plans } = options
  const state = createStore<OpeningState>({ historyReady: false, isResumed: false, isInheriting: false })

  async function showStored(id: string, isCurrent: () => boolean) {
    const joined = await feed.join(id)
    if (!isCurrent()) return
    queue.adoptUnread(joined?.unread ?? [])
    await recoverOutgoingTexts(bridge, outbox, queue.restore)
    const record = await ipcRetry(() => bridge.getChat(id))
    const granted = await ipcRetry(() => permissions.read(id))
    if (!isCurrent()) return
    const { messages = [], placeKey, placeName, agentSessionId, agentResumeAt } = record ?? {}
    session.load(agentSessionId, agentResumeAt)
    permissions.loaded(granted)
    problems.show(lastErrorOf(messages))
    log.load(rowsOfChat(messages, joined?.runId))
    plans.load()
    run.restoreChecklist(log.rows())
    change(state, { openChatPlaceKey: placeKey, openChatPlaceName: placeName, historyReady: true })
    models.restore(messages.findLast(({ role, model }) => role === 'user' && model)?.model)
    feed.follow(placeKey)
  }

  /** Restores the card and the plan that the chat's agent waits for. */
  async function resume(id: string, isCurrent: () => boolean) {
    try {
      const pending = await ipcRetry(() => bridge.getPendingReview(id))
      const isPlanning = await bridge.getPlanMode(id).catch(() => planMode.state.get().planMode)
      if (!isCurrent()) return
      planMode.loaded(isPlanning)
      if (pending && !reviews.isResolved(pending)) {
        reviews.park(pending)
        run.adopt(pending.runId, {
          busy: pending.review.kind !== 'plan',
          modelReached: true,
          runPlaceKey: state.get().openChatPlaceKey,
        })
      } else reviews.keepTyped()
      plans.restorePending()
    } catch (cause) {
      console.warn('[chat] failed to resync pending review', { chatId: id, cause })
    }
  }

  async function openStored(id: string, isCurrent: () => boolean) {
    try {
      await showStored(id, isCurrent)
      if (isCurrent()) await resume(id, isCurrent)
    } catch (cause) {
      console.warn('[chat] failed to load history', { chatId: id, cause })
      if (!isCurrent()) return
      feed.follow()
      problems.show({
        kind: 'error',
        friendly: "Couldn't load this chat.",
        resolution: 'Try opening it again. Your messages are still on disk.',
        raw: errorMessage(cause),
        action: 'none',
        known: true,
      })
    }
    if (isCurrent()) change(state, { historyReady: true, isResumed: true })
  }

  /** A new chat adopts the drafts of new chats that were closed; for any other chat this returns false. */
  function inherit(): boolean {
    if (chatId()) return false
    change(state, { isInheriting: true })
    adoptOrphanedTexts(bridge, draftKey, outbox, draft)
      .catch((cause) => console.warn('[chat] texts not settled', { cause }))
      .finally(() => change(state, { isInheriting: false }))
    return true
  }

  function openNew() {
    bridge.setPlanMode('', false).catch(() => {}) // Off is how it starts.
    permissions.seed()
    inherit()
    change(state, { historyReady: true, isResumed: true })
  }

  return {
    state,
    inherit,
    /** A load applies nothing further once `isCurrent` is false. */
    open(isCurrent: () => boolean) {
      const id = chatId()
      if (id) void openStored(id, isCurrent)
      else openNew()
    },
    /** The chat runs against this place now. */
    tieTo: (placeKey: string, placeName?: string) =>
      change(state, { openChatPlaceKey: placeKey, openChatPlaceName: placeName }),
  }
}
