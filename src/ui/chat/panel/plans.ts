import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import type { PlanDocument, PlanStepStatus } from '../../../shared/plans.ts'
import { agentFn } from '../../base/bridges.ts'
import { change, createStore } from '../../base/store.ts'
import { isOldChecklist } from '../../transcript/cards/plan-list.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun, CurrentRunState } from './current-run.ts'
import type { PlanMode } from './plan-mode.ts'
import type { Problems } from './problems.ts'
import type { Reviews, ReviewsState } from './reviews.ts'
import type { EventHandlers } from './run-events.ts'

/** A proposed plan that waits for Build or Discard. */
export interface PendingPlanDraft {
  summary: string
  description: string
  body: string
  steps: string[]
}

/** The plan that is being built. */
export interface ActivePlan extends PendingPlanDraft {
  statuses: PlanStepStatus[]
}

export interface PlansState {
  pendingPlanDraft?: PendingPlanDraft
  activePlan?: ActivePlan
}

/** A proposed plan has been neither built nor discarded, whether a run waits for that or not. */
const isPlanPending = ({ review, pendingPlanDraft }: ReviewsState & PlansState): boolean =>
  review?.review.kind === 'plan' || pendingPlanDraft !== undefined

/** A revised plan can be built only once its run has ended: until then the agent may still be changing it. */
export const canBuildPlan = ({
  review,
  pendingPlanDraft,
  isLive,
}: ReviewsState & PlansState & Pick<CurrentRunState, 'isLive'>): boolean =>
  review?.review.kind === 'plan' || (pendingPlanDraft !== undefined && !isLive)

const draftOf = ({ planSummary, planDescription, planBody, planSteps }: Partial<PlanDocument>): PendingPlanDraft => ({
  summary: planSummary ?? '',
  description: planDescription ?? '',
  body: planBody ?? '',
  steps: planSteps ?? [],
})

const documentOf = ({ planSummary, planDescription, planBody, planSteps }: PlanDocument): PlanDocument => ({
  planSummary,
  planDescription,
  planBody,
  planSteps,
})

export const findPlanEntryIndex = (log: readonly LogEntry[], planId: string): number =>
  log.findIndex(({ kind, toolUseId }) => kind === 'plan' && toolUseId === planId)

const allPending = (steps: readonly string[] = []): PlanStepStatus[] => steps.map(() => 'pending')

const isBuilt = (row: LogEntry) =>
  row.kind === 'plan' && (row.planStatus ?? 'approved') === 'approved' && !isOldChecklist(row)

const draftOfRow = (row: LogEntry) => draftOf({ ...row, planSummary: row.planSummary ?? row.text })

export interface PlansOptions {
  bridge: Tesselyn
  chatId(): string | undefined
  log: ChatLog
  run: CurrentRun
  reviews: Reviews
  planMode: PlanMode
  problems: Problems
  /** Sets the agent to work on a plan for which no run waits. */
  startBuilding(): void
}

/** The chat's plans: proposed, revised, built or discarded. */
export function createPlans(options: PlansOptions) {
  const { bridge, chatId, log, run, reviews, planMode, problems, startBuilding } = options
  const state = createStore<PlansState>({})
  const isPending = () => isPlanPending({ ...reviews.state.get(), ...state.get() })

  const planRow = (planId: string): LogEntry | undefined => log.rows()[findPlanEntryIndex(log.rows(), planId)]
  const pendingRow = (): LogEntry | undefined => {
    const newest = log.rows().findLast(({ kind }) => kind === 'plan')
    return newest?.planStatus === 'pending' ? newest : undefined
  }
  const builtRow = () => log.rows().findLast(isBuilt)

  function showBuiltPlan() {
    const row = builtRow()
    const plan = row && draftOfRow(row)
    change(state, { activePlan: plan && { ...plan, statuses: row.planStatuses ?? allPending(plan.steps) } })
  }

  function changePlanRow(planId: string, fields: Partial<LogEntry>) {
    const row = planRow(planId)
    if (!row) return
    const text = fields.planSummary ?? row.text
    log.changeRow(row.id, { ...fields, text }, (id) => bridge.setPlanDocument(id, row.id, fields))
  }

  /** Gives up the plan that waits, once `settle` is done with it. The agent may have proposed another one by then. */
  async function giveUp(settle: () => Promise<boolean>) {
    const { pendingPlanDraft } = state.get()
    const parked = reviews.parkedPlan()
    if (!(await settle())) return
    if (state.get().pendingPlanDraft === pendingPlanDraft) change(state, { pendingPlanDraft: undefined })
    if (parked) reviews.settled(parked.toolUseID)
  }

  async function discardDraft(): Promise<boolean> {
    const discard = agentFn(bridge, 'discardPlanDraft')
    try {
      if (discard) await discard(chatId() ?? '')
      else problems.recordError('Restart Orvane to finish updating.')
      return discard !== undefined
    } catch (cause) {
      problems.recordError(`Couldn't discard the plan: ${errorMessage(cause)}`)
      return false
    }
  }

  async function approveDraft() {
    try {
      const answer = await bridge.approvePlanDraft(chatId() ?? '')
      if (answer.ok) {
        reviews.unblock()
        planMode.switched(false)
        change(state, { pendingPlanDraft: undefined })
        startBuilding()
        return
      }
      if (/no pending plan draft/i.test(answer.error)) change(state, { pendingPlanDraft: undefined })
      reviews.refused(answer)
    } catch (cause) {
      problems.recordError(`Approve failed: ${errorMessage(cause)}`)
    }
  }

  function updated({ planId, ...plan }: { planId: string } & PlanDocument) {
    const document = documentOf(plan)
    change(state, { pendingPlanDraft: draftOf(plan) })
    reviews.revise(document)
    if (planRow(planId)) return changePlanRow(planId, document)
    log.appendLog('plan', plan.planSummary, {
      ...document,
      toolUseId: planId,
      planStatuses: allPending(plan.planSteps),
      planStatus: 'pending',
    })
  }

  return {
    state,
    isPending,
    /** Whether the plan is one of this chat. */
    holds: (planId: string): boolean => planRow(planId) !== undefined,

    /** The chat's rows are there. */
    load: showBuiltPlan,
    /** Takes up the plan that waits for the user. */
    restorePending() {
      const parked = reviews.parkedPlan()?.review
      const row = pendingRow()
      // An earlier page may have gone away before it could store the plan.
      if (parked?.kind === 'plan') updated(parked)
      // One that was revised waits without a card of its own, so it is found by its row.
      else if (planMode.state.get().planMode && row) change(state, { pendingPlanDraft: draftOfRow(row) })
    },
    /** Rows have left the chat, and their plans go with them. */
    rowsRemoved() {
      showBuiltPlan()
      if (state.get().pendingPlanDraft && !pendingRow()) void giveUp(discardDraft)
    },

    /** Leaving plan mode gives up the plan that waits. */
    async togglePlanMode(on: boolean): Promise<void> {
      await giveUp(() => planMode.toggle(on))
    },

    async approvePlanBuild(): Promise<void> {
      if (!canBuildPlan({ ...reviews.state.get(), ...state.get(), ...run.state.get() })) return
      await reviews.answer(async () => {
        if (!reviews.parkedPlan()) return approveDraft()
        if (await reviews.approveWith({ planApproved: true })) planMode.switched(false)
      })
    },

    async discardPlan(): Promise<void> {
      if (isPending()) await reviews.answer(() => giveUp(discardDraft))
    },

    proposed: (plan: Partial<PlanDocument>) => change(state, { pendingPlanDraft: draftOf(plan) }),

    events: {
      'plan-updated': updated,
      'plan-needs-build'(plan) {
        updated(plan)
        reviews.unparkPlan()
        run.rest()
      },
      'plan-approved'({ planId, ...plan }) {
        planMode.switched(false)
        change(state, { pendingPlanDraft: undefined })
        const planStatuses = allPending(plan.planSteps)
        changePlanRow(planId, { ...documentOf(plan), planStatuses, planStatus: 'approved' })
        showBuiltPlan()
        run.show()
      },
      'plan-discarded'({ planId }) {
        changePlanRow(planId, { planStatus: 'discarded' })
        if (!pendingRow()) change(state, { pendingPlanDraft: undefined })
      },
      'plan-progress'({ stepIndex, status }) {
        const row = builtRow()
        if (row?.planSteps?.[stepIndex - 1] === undefined) return
        const planStatuses = row.planSteps.map((_, i) =>
          i === stepIndex - 1 ? status : (row.planStatuses?.[i] ?? 'pending'),
        )
        log.changeRow(row.id, { planStatuses }, (id) => bridge.setPlanStatuses(id, row.id, planStatuses))
        showBuiltPlan()
      },
    } satisfies Partial<EventHandlers>,
  }
}

export type Plans = ReturnType<typeof createPlans>
