import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import { FURTHER_DETAILS_ID } from '../../../shared/questions.ts'
import type {
  ApproveReviewOptions,
  ApproveReviewResult,
  AskQuestionAnswer,
  PendingReview,
  ReviewOutcome,
  ReviewRecord,
} from '../../../shared/reviews.ts'
import { agentFn } from '../../base/bridges.ts'
import { change, createStore } from '../../base/store.ts'
import type { CurrentRun } from './current-run.ts'
import type { Draft } from './draft.ts'
import type { Problems } from './problems.ts'

/** The next card can come at once. A key or a click that follows so soon was not meant for that card. */
const NEXT_CARD_MS = 500

const BLOCKED = 'Blocked. Try again once the active place is back.'

export interface ReviewsState {
  /** The call that waits for the user. */
  review?: PendingReview
  /** The candidate of an asset pick that the user has selected. Until then the recommended one stands selected. */
  selectedAssetId?: number
  /** Why the approval has to wait although the user gave it. */
  approveBlockedMessage?: string
  /** A decision of the user is on its way; until it has arrived, all others are refused. */
  mutating: boolean
  /** The user has just answered a card: the next one takes no answer yet. */
  justAnswered: boolean
}

/** Whether a card, or a plan, can be answered now. */
export const takesAnswer = ({ mutating, justAnswered }: ReviewsState): boolean => !mutating && !justAnswered

/** Whether the call would change the place or run code in it. */
export const isMutatingReview = (review?: PendingReview): boolean =>
  review !== undefined && 'permission' in review.review

/** What an approval of an asset pick takes. */
export const selectedAssetOf = ({ review, selectedAssetId }: ReviewsState): number | undefined =>
  review?.review.kind === 'asset-pick' ? (selectedAssetId ?? review.review.recommendedAssetId) : undefined

export interface ReviewsOptions {
  bridge: Tesselyn
  run: CurrentRun
  draft: Draft
  problems: Problems
}

/** The agent's calls that wait for the user, and the answers to them. */
export function createReviews({ bridge, run, draft, problems }: ReviewsOptions) {
  const state = createStore<ReviewsState>({ mutating: false, justAnswered: false })
  let resolvedId: string | undefined
  let nextCardTimer: ReturnType<typeof setTimeout> | undefined
  /** What the user wrote in the composer and sent with the answer to a card. */
  let sentNote: { toolUseID: string; note: string; outcome: ReviewOutcome } | undefined

  /** Removes the card with this id only, since the agent's next card may already be shown. */
  function clear(toolUseID: string) {
    if (state.get().review?.toolUseID === toolUseID) change(state, { review: undefined })
  }

  /** One decision at a time. Returns nothing when another one is on its way. */
  async function decide<Answer>(work: () => Promise<Answer>): Promise<Answer | undefined> {
    if (state.get().mutating) return undefined
    change(state, { mutating: true })
    try {
      return await work()
    } finally {
      change(state, { mutating: false })
    }
  }

  /** The user's decision on a card or a plan. */
  const answer = async <Answer>(work: () => Promise<Answer>): Promise<Answer | undefined> =>
    takesAnswer(state.get()) ? decide(work) : undefined

  function holdNextCard() {
    clearTimeout(nextCardTimer)
    change(state, { justAnswered: true })
    nextCardTimer = setTimeout(() => change(state, { justAnswered: false }), NEXT_CARD_MS)
  }

  /** Tells why an approval was refused; true when it can be given again. */
  function refused({ error, blocked }: Extract<ApproveReviewResult, { ok: false }>): boolean {
    if (blocked) change(state, { approveBlockedMessage: error || BLOCKED })
    else problems.recordError(error || 'Approve failed')
    return blocked === true
  }

  async function approveWith(options: ApproveReviewOptions): Promise<boolean> {
    const { review } = state.get()
    if (!review) return false
    const { toolUseID } = review
    try {
      const reply = await bridge.approveReview(toolUseID, options)
      if (!reply.ok) {
        if (!refused(reply)) clear(toolUseID)
        return false
      }
      settled(toolUseID)
      return true
    } catch (cause) {
      problems.recordError(`Approve failed: ${errorMessage(cause)}`)
      return false
    }
  }

  /** For all cards but plans. Only a rejected change takes the composer's text along as a note. */
  async function reject(): Promise<boolean> {
    const { review } = state.get()
    if (!review || review.review.kind === 'plan') return false
    const { toolUseID } = review
    const note = (isMutatingReview(review) && draft.content().text) || undefined
    const isSent = await answer(async () => {
      sentNote = note ? { toolUseID, note, outcome: 'rejected' } : undefined
      try {
        await bridge.rejectReview(toolUseID, note)
        clear(toolUseID)
        return true
      } catch (cause) {
        problems.recordError(`Couldn't reject that review: ${errorMessage(cause)}`)
        return false
      }
    })
    return isSent === true
  }

  function parkedPlan() {
    const { review } = state.get()
    return review?.review.kind === 'plan' ? review : undefined
  }

  /** The agent has its answer. Only a run that waits for an answer to its plan does not count as busy. */
  function settled(toolUseID: string) {
    const wasPlan = parkedPlan()?.toolUseID === toolUseID
    clear(toolUseID)
    if (wasPlan) run.goOn()
  }

  return {
    state,
    parkedPlan,
    decide,
    answer,
    refused,
    approveWith,

    /** For all cards but plans. The composer's text is sent with the answers to questions. */
    async approve(answers?: AskQuestionAnswer[]): Promise<void> {
      const { review } = state.get()
      if (parkedPlan() || !review) return
      if (review.review.kind !== 'questions') {
        const asset = selectedAssetOf(state.get())
        const pick = asset !== undefined && [{ questionId: 'asset', selectedOptionIds: [String(asset)] }]
        return void (await answer(() => approveWith({ answers: pick || undefined })))
      }
      if (!answers) return
      const note = draft.content().text
      const details = { questionId: FURTHER_DETAILS_ID, selectedOptionIds: [], freeformText: note }
      await answer(() => {
        sentNote = note ? { toolUseID: review.toolUseID, note, outcome: 'approved' } : undefined
        return approveWith({ answers: note ? [...answers, details] : answers })
      })
    },
    reject,

    /** Stops the countdown of a choice while the user looks at it. */
    holdAssetPick(hold: boolean) {
      const { review } = state.get()
      if (review) agentFn(bridge, 'holdAssetPick')?.(review.toolUseID, hold).catch(() => {}) // The countdown goes on.
    },

    selectAsset: (selectedAssetId: number) => change(state, { selectedAssetId }),

    park: (review: PendingReview) => change(state, { review, selectedAssetId: undefined }),
    /** "review-resolved" can arrive before the reply to `getPendingReview`. */
    isResolved: ({ toolUseID }: PendingReview): boolean => toolUseID === resolvedId,
    settled,
    /** The agent core has settled a card. Only now is it certain that the agent has read the user's note. */
    resolved(toolUseID: string, outcome: ReviewOutcome) {
      resolvedId = toolUseID
      if (outcome === 'cancelled') {
        clear(toolUseID)
      } else {
        settled(toolUseID)
        holdNextCard()
      }
      if (sentNote?.toolUseID === toolUseID && outcome === sentNote.outcome) draft.drop(sentNote.note)
    },
    /** Takes the warning away that an approval has to wait. */
    unblock: () => change(state, { approveBlockedMessage: undefined }),
    /** Clears a parked plan review; the plan itself stays pending. */
    unparkPlan() {
      if (parkedPlan()) change(state, { review: undefined })
    },
    /** The plan that waits was revised. */
    revise(plan: Partial<ReviewRecord>) {
      const parked = parkedPlan()
      if (parked) change(state, { review: { ...parked, review: { ...parked.review, ...plan } as ReviewRecord } })
    },
  }
}

export type Reviews = ReturnType<typeof createReviews>
