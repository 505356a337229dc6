import type { PermissionResult } from '@anthropic-ai/claude-agent-sdk'
import { CALL_REJECTED } from '../../../shared/chats.ts'
import { refuse } from '../../../shared/outcome.ts'
import { createQueue } from '../../../shared/queue.ts'
import type {
  ApproveReviewOptions,
  ApproveReviewResult,
  PendingReview,
  ReviewOutcome,
  ReviewRecord,
} from '../../../shared/reviews.ts'
import { NO_SUCH_REVIEW } from '../../../shared/run-failures.ts'
import type { PlanKey, StudioWindowId } from '../../keys.ts'
import { checkPlaceUnchanged } from '../../studio/studio-windows.ts'
import {
  type ActiveRun,
  type CoreState,
  deny,
  planKeyOf,
  readAbortReason,
  runStopped,
  type ToolCall,
} from '../core-state.ts'

/** What the user sees of a waiting call, and what each decision does. */
export interface Card {
  review: ReviewRecord
  /** The user's yes counts only while this window is the active one. */
  windowId?: StudioWindowId | null
  /** Waits for what would refuse the approval only for a moment, such as a game that is being stopped. */
  beforeAccept?(): Promise<void>
  /** Prepares the approved call without changing anything. When it refuses, the card stays. */
  accept(options: ApproveReviewOptions): Acceptance
  /** Returns the result of a rejection. */
  decline(message: string): PermissionResult
  /** Keeps what the approval allows for later calls. */
  keepPermission?(options: ApproveReviewOptions): Promise<void>
}

export type Acceptance =
  { ok: true; decision: PermissionResult; whenSettled?(): void } | { ok: false; error: string; blocked?: true }

export interface WaitingCall {
  readonly call: ToolCall
  readonly card: Card
}

export const rejectedByUser = (message: string): PermissionResult =>
  deny(message ? `${CALL_REJECTED}: ${message}` : CALL_REJECTED)

/** Tool calls that wait for the user. The first answer, stop or time-out settles a call and removes it from the list. */
export function createCards({ state }: { state: CoreState }) {
  const pendingReviews = new Map<string, WaitingCall & { answer(decision: PermissionResult): void }>()
  const reviewLocks = new Map<PlanKey, ReturnType<typeof createQueue>>()

  function settle(toolUseId: string, outcome: ReviewOutcome, decision: PermissionResult) {
    const entry = pendingReviews.get(toolUseId)
    if (!entry) return
    pendingReviews.delete(toolUseId)
    entry.answer(decision)
    const { run } = entry.call
    if (outcome !== 'cancelled') state.account((hooks) => hooks.onReviewOutcome(run.id, toolUseId, outcome))
    const isLostStudio = outcome === 'cancelled' && readAbortReason(run) === 'disconnect'
    state.emitReview(run.id, {
      type: 'review-resolved',
      toolUseID: toolUseId,
      outcome,
      ...(isLostStudio && { reason: 'disconnect' }),
    })
  }

  const list = (key?: PlanKey): WaitingCall[] =>
    [...pendingReviews.values()].filter(({ call }) => key === undefined || call.run.planKey === key)

  return {
    settle,
    /** In the order in which they were shown. */
    list,

    /** A chat shows one card at a time: the work starts once the chat's earlier calls are answered. */
    inTurn(call: ToolCall, work: () => Promise<PermissionResult>): Promise<PermissionResult> {
      const { planKey } = call.run
      const line = reviewLocks.get(planKey) ?? createQueue()
      reviewLocks.set(planKey, line)
      return line(() => (state.runGone(call.run, call.signal) ? runStopped() : work()))
    },

    /** Shows the card and waits for its answer, for as long as it takes. */
    waitForReview(call: ToolCall, card: Card): Promise<PermissionResult> {
      const { run, toolUseId, signal } = call
      if (signal.aborted) return Promise.resolve(runStopped())
      if (pendingReviews.has(toolUseId))
        return Promise.resolve(deny('Another call with this id already waits for the user.'))
      return new Promise((answer) => {
        const cancel = () => settle(toolUseId, 'cancelled', runStopped())
        signal.addEventListener('abort', cancel, { once: true })
        pendingReviews.set(toolUseId, {
          call,
          card,
          answer(decision) {
            signal.removeEventListener('abort', cancel)
            answer(decision)
          },
        })
        state.emitReview(run.id, { type: 'review-requested', toolUseID: toolUseId, review: card.review })
      })
    },

    /** The chat's card, for a window that was loaded anew. */
    getPendingReview(chatId?: string | null): PendingReview | undefined {
      const [first] = list(planKeyOf(chatId))
      return first && { runId: first.call.run.id, toolUseID: first.call.toolUseId, review: first.card.review }
    },

    /** `isMeant` tells whether the approval still holds after the check of the place, which may take long. */
    approveReview: (
      toolUseId: string,
      options: ApproveReviewOptions = {},
      isMeant: () => Promise<boolean> = async () => true,
    ): Promise<ApproveReviewResult> =>
      state.queueEdit(async () => {
        const entry = pendingReviews.get(toolUseId)
        if (!entry) return refuse(NO_SUCH_REVIEW)
        const { card } = entry
        const place = await checkPlaceUnchanged(state, card.windowId)
        if (!place.ok) return { ...place, blocked: true }
        await card.beforeAccept?.()
        if (!(await isMeant())) return refuse('the permission was taken back')

        let acceptance = card.accept(options)
        if (acceptance.ok && card.keepPermission && pendingReviews.get(toolUseId) === entry) {
          await card.keepPermission(options)
          acceptance = card.accept(options)
        }
        if (!acceptance.ok) return acceptance
        if (pendingReviews.get(toolUseId) !== entry) return refuse('review is no longer pending')
        settle(toolUseId, 'approved', acceptance.decision)
        acceptance.whenSettled?.()
        return { ok: true }
      }),

    rejectReview(toolUseId: string, message = '') {
      const entry = pendingReviews.get(toolUseId)
      if (entry) settle(toolUseId, 'rejected', entry.card.decline(message.trim()))
    },

    /** Takes the run's cards away; called before its last event, so that no card outlives it. */
    cancelPendingReviewsForRun(run: ActiveRun) {
      for (const { call } of list()) {
        if (call.run === run) settle(call.toolUseId, 'cancelled', runStopped())
      }
    },

    forget: (key: PlanKey) => reviewLocks.delete(key),
  }
}

export type Cards = ReturnType<typeof createCards>
