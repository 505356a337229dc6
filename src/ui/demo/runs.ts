import type { AgentEvent } from '../../shared/agent-events.ts'
import { type Countdown, startCountdown } from '../../shared/countdown.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import type {
  ApproveReviewOptions,
  PendingReview,
  PermissionKind,
  ReviewEvent,
  ReviewOutcome,
  ReviewRecord,
} from '../../shared/reviews.ts'
import { NO_SUCH_REVIEW } from '../../shared/run-failures.ts'
import { sleep } from '../../shared/timing.ts'
import type { PushToPage } from './page-wire.ts'

/** A longer timer would fire at once. */
const LONGEST_WAIT_MS = 2 ** 31 - 1

/** How a card was answered. */
export interface Answer extends ApproveReviewOptions {
  isApproved: boolean
  /** The user's message with a rejection. */
  note?: string
}

/** A run as its script sees it. Once it has ended, its events are dropped and its waits never resolve. */
export interface Run {
  readonly id: string
  readonly chatId?: string
  /** A demonstration acknowledges a stop and plays on to its end. */
  readonly isDemonstration: boolean
  /** Aborted by the run's end. */
  readonly signal: AbortSignal
  /** "done", "error" and "stopped" end the run. */
  send(...events: (AgentEvent | ReviewEvent)[]): void
  wait(ms: number): Promise<void>
  /** Shows the card of the tool call with this id until the user answers it or its countdown does. */
  ask(toolUseID: string, review: ReviewRecord): Promise<Answer>
  setPlanMode(on: boolean): void
}

interface Card extends PendingReview {
  run: Run
  answer(answer: Answer): void
  countdown?: Countdown
}

export interface RunsOptions {
  push: PushToPage
  /** Decides whether an approval is accepted, refused, or counts as a rejection. */
  judge?(review: ReviewRecord, options: ApproveReviewOptions): Outcome<{ isApproved: boolean }>
}

/** A plan that comes back with remarks is not approved. */
const judgeByPlan: NonNullable<RunsOptions['judge']> = ({ kind }, { planApproved, planFeedback }) => ({
  ok: true,
  isApproved: kind !== 'plan' || planApproved === true || !planFeedback,
})

/** The runs of demo mode, with their parked reviews, plan mode by chat and the edits that can be undone. */
export function createRuns({ push, judge = judgeByPlan }: RunsOptions) {
  const going = new Map<string, { run: Run; abort: AbortController }>()
  /** In the order in which they were shown. */
  const cards = new Map<string, Card>()
  /** The ids of the chats in plan mode. The draft chat has the empty id. */
  const planning = new Set<string>()
  /** The runs that changed a script, once for each change that still stands. */
  let edits: string[] = []
  /** The runs of this page, in contrast to those of the seeded chats. */
  const started = new Set<string>()

  const deliver = (runId: string, event: AgentEvent | ReviewEvent) => push('agent:event', { runId, event })

  /** Without an answer the card is taken away together with its run. */
  function settle(toolUseID: string, resolution: { outcome: ReviewOutcome; reason?: 'disconnect' }, answer?: Answer) {
    const card = cards.get(toolUseID)
    if (!card) return
    cards.delete(toolUseID)
    card.countdown?.hold()
    deliver(card.runId, { type: 'review-resolved', toolUseID, ...resolution })
    if (answer) card.answer(answer)
  }

  const reject = (toolUseID: string, note?: string) =>
    settle(toolUseID, { outcome: 'rejected' }, { isApproved: false, note })

  const cardsOf = (chatId = '') => [...cards.values()].filter(({ run }) => (run.chatId ?? '') === chatId)

  /** Cancels the run's timers and its parked reviews. */
  function end(run: Run, isStudioLost: boolean) {
    going.get(run.id)?.abort.abort()
    going.delete(run.id)
    for (const card of [...cards.values()]) {
      if (card.run === run)
        settle(card.toolUseID, { outcome: 'cancelled', ...(isStudioLost && { reason: 'disconnect' }) })
    }
  }

  function stop(isMeant: (run: Run) => boolean): boolean {
    const stopped = [...going.values()].filter(({ run }) => isMeant(run))
    for (const { run } of stopped) if (!run.isDemonstration) run.send({ type: 'stopped' })
    return stopped.length > 0
  }

  function switchPlanning(chatId: string | undefined, on: boolean) {
    if (on) planning.add(chatId ?? '')
    else planning.delete(chatId ?? '')
  }

  function discardPlan(chatId?: string) {
    for (const { toolUseID, review } of cardsOf(chatId)) if (review.kind === 'plan') reject(toolUseID)
  }

  function approve(toolUseID: string, options: ApproveReviewOptions = {}): Outcome {
    const card = cards.get(toolUseID)
    if (!card) return refuse(NO_SUCH_REVIEW)
    const verdict = judge(card.review, options)
    if (!verdict.ok) return verdict
    const { isApproved } = verdict
    settle(toolUseID, { outcome: isApproved ? 'approved' : 'rejected' }, { ...options, isApproved })
    return { ok: true }
  }

  return {
    /** A chat has one run at a time. */
    start(runId: string, chatId?: string, { isDemonstration = false } = {}): Run {
      if (chatId) stop((run) => run.chatId === chatId)
      const abort = new AbortController()
      const isGoing = () => going.get(runId)?.run === run

      const run: Run = {
        id: runId,
        chatId,
        isDemonstration,
        signal: abort.signal,
        send(...events) {
          for (const event of events) {
            if (!isGoing()) return
            if (event.type === 'tool-result' && event.diffStat) edits.push(runId)
            if (event.type === 'error') end(run, event.reason === 'disconnect')
            if (event.type === 'done' || event.type === 'stopped') end(run, false)
            deliver(runId, event)
          }
        },
        async wait(ms) {
          await sleep(Math.min(ms, LONGEST_WAIT_MS), abort.signal)
          if (abort.signal.aborted) await new Promise(() => {})
        },
        ask: (toolUseID, review) =>
          new Promise((answer) => {
            if (!isGoing()) return
            const card: Card = { runId, run, toolUseID, review, answer }
            cards.set(toolUseID, card)
            if ('delayMs' in review) card.countdown = startCountdown(review.delayMs, () => approve(toolUseID))
            run.send({ type: 'review-requested', toolUseID, review })
          }),
        setPlanMode(on) {
          if (!isGoing()) return
          switchPlanning(chatId, on)
          run.send({ type: 'plan-mode', on })
        },
      }
      going.set(runId, { run, abort })
      started.add(runId)
      return run
    },

    isGoing: (runId: string) => going.has(runId),
    isInterruptible: (runId: string) => going.get(runId)?.run.isDemonstration === false,
    going: (): Run[] => [...going.values()].map(({ run }) => run),
    /** Removes a run that failed to start, without an event. */
    withdraw: (run: Run) => end(run, false),
    /** Without an id, all of them. */
    stop: (runId?: string) => stop((run) => !runId || run.id === runId),
    stopChat(chatId: string): boolean {
      const isStopped = stop((run) => run.chatId === chatId)
      // Only the cards of a demonstration are left by now. It goes on as after a rejection.
      for (const { toolUseID } of cardsOf(chatId)) reject(toolUseID)
      return isStopped
    },

    pending(chatId?: string): PendingReview | undefined {
      const [card] = cardsOf(chatId)
      return card && { runId: card.runId, toolUseID: card.toolUseID, review: card.review }
    },
    approve,
    reject,
    /** After permissions were widened: approves the parked reviews that they cover. */
    releaseMockReview(isCovered: (kind: PermissionKind) => boolean) {
      for (const { toolUseID, review } of [...cards.values()]) {
        if ('permission' in review && isCovered(review.permission)) approve(toolUseID)
      }
    },
    permissionOf(toolUseID: string): PermissionKind | undefined {
      const review = cards.get(toolUseID)?.review
      return review && 'permission' in review ? review.permission : undefined
    },
    holdAssetPick(toolUseID: string, hold: boolean): boolean {
      const card = cards.get(toolUseID)
      if (card?.review.kind !== 'asset-pick') return false
      card.countdown?.[hold ? 'hold' : 'go']()
      return true
    },

    isPlanning: (chatId = '') => planning.has(chatId),
    /** The user's own switch. A plan that waits for approval goes with the mode. */
    setPlanMode(chatId: string | undefined, on: boolean) {
      switchPlanning(chatId, on)
      if (!on) discardPlan(chatId)
    },
    discardPlan,

    hasEdits: () => edits.length > 0,
    undoableRuns: () => [...started],
    undoLast: (): boolean => edits.pop() !== undefined,
    /** Takes back all that these runs changed, and counts it. */
    undoRuns(runIds: string[]): number {
      const before = edits.length
      edits = edits.filter((runId) => !runIds.includes(runId))
      return before - edits.length
    },
  }
}

export type Runs = ReturnType<typeof createRuns>
