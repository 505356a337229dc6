import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { ChatMessage } from '../../../shared/chats.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import type { PlanDocument, PlanProgressUpdate, PlanStepStatus } from '../../../shared/plans.ts'
import { agentFn } from '../../shell/bridges.ts'
import { change, createStore } from '../../shell/store.ts'
import type { LogEntry } from '../log-entry.ts'
import { findPlanEntryIndex, PLAN_MODE_MARKER_TEXT, shouldAppendPlanModeMarker } from '../plan-mode.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { Problems } from './problems.ts'
import type { Reviews } from './reviews.ts'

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
  planMode: boolean
  /** The user switched during a turn; it holds from the next message on. */
  planModeNext?: boolean
  pendingPlanDraft?: PendingPlanDraft
  activePlan?: ActivePlan
}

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

const allPending = (steps: readonly string[] = []): PlanStepStatus[] => steps.map(() => 'pending')

/** The summary of the plan rows that earlier versions made of a task checklist. */
const CHECKLIST_SUMMARY = 'Tasks'

function activePlanOf(messages: readonly ChatMessage[]): ActivePlan | undefined {
  const row = messages.findLast(
    ({ role, planSummary, planStatus = 'approved' }) =>
      role === 'plan' && planSummary !== CHECKLIST_SUMMARY && planStatus === 'approved',
  )
  if (!row) return undefined
  const plan = draftOf({ ...row, planSummary: row.planSummary ?? row.text })
  return { ...plan, statuses: row.planStatuses ?? allPending(plan.steps) }
}

export interface PlansOptions {
  bridge: Tesselyn
  chatId(): string | undefined
  log: ChatLog
  run: CurrentRun
  reviews: Reviews
  problems: Problems
  /** Sends the agent to work on a plan for which no run waits. */
  startBuilding(): void
}

/** Plan mode, and the plans that come out of it. */
export function createPlans({ bridge, chatId, log, run, reviews, problems, startBuilding }: PlansOptions) {
  const state = createStore<PlansState>({ planMode: false })
  const parkedPlan = () => {
    const { review } = reviews.state.get()
    return review?.review.kind === 'plan' ? review : undefined
  }
  const isPlanPending = () => parkedPlan() !== undefined || state.get().pendingPlanDraft !== undefined

  function setPlanMode(on: boolean, { fromLoad = false } = {}) {
    const prev = state.get().planMode
    change(state, { planMode: on })
    const { busy } = run.state.get()
    if (shouldAppendPlanModeMarker({ prev, next: on, logLength: log.rows().length, fromLoad, busy })) {
      log.append('plan-mode', PLAN_MODE_MARKER_TEXT)
    }
  }

  function planModeIsOver() {
    change(state, { planModeNext: undefined })
    setPlanMode(false)
  }

  /** The agent core has settled the plan, so a run that waited for it goes on. */
  function clearPendingPlanLocally() {
    change(state, { pendingPlanDraft: undefined })
    const parked = parkedPlan()
    if (!parked) return
    reviews.settled(parked.toolUseID)
    run.goOn()
  }

  function planRow(planId: string): LogEntry | undefined {
    return log.rows()[findPlanEntryIndex(log.rows(), planId)]
  }

  async function approveDraft() {
    try {
      const answer = await bridge.approvePlanDraft(chatId() ?? '')
      if (answer.ok) {
        reviews.unblock()
        planModeIsOver()
        change(state, { pendingPlanDraft: undefined })
        startBuilding()
        return
      }
      if (/no pending plan draft/i.test(answer.error)) change(state, { pendingPlanDraft: undefined })
      reviews.refused(answer)
    } catch (cause) {
      problems.record(`Approve failed: ${errorMessage(cause)}`)
    }
  }

  return {
    state,
    isPlanPending,
    setPlanMode,

    /** A plan that was revised waits without a card of its own, so it is found by its row. */
    load(messages: readonly ChatMessage[]) {
      change(state, { activePlan: activePlanOf(messages) })
    },
    restorePending() {
      const parked = parkedPlan()?.review
      if (parked?.kind === 'plan') return change(state, { pendingPlanDraft: draftOf(parked) })
      const newest = log.rows().findLast(({ kind }) => kind === 'plan')
      if (state.get().planMode && newest?.planStatus === 'pending') {
        change(state, { pendingPlanDraft: draftOf({ ...newest, planSummary: newest.planSummary ?? newest.text }) })
      }
    },

    async togglePlanMode(on: boolean): Promise<void> {
      const { busy } = run.state.get()
      const { review } = reviews.state.get()
      const isWaiting = review !== undefined && (review.review.kind === 'plan' || 'permission' in review.review)
      if (busy && !isWaiting) {
        change(state, { planModeNext: on === state.get().planMode ? undefined : on })
        return
      }
      change(state, { planModeNext: undefined })
      try {
        const isOn = await bridge.setPlanMode(chatId() ?? '', on)
        setPlanMode(isOn)
        if (!on && !isOn) clearPendingPlanLocally()
      } catch (cause) {
        console.warn('[chat] setPlanMode failed', { chatId: chatId(), cause })
      }
    },

    /** What the user switched during the last turn. */
    async applyPlanModeNext(id: string): Promise<void> {
      const { planModeNext } = state.get()
      if (planModeNext === undefined) return
      change(state, { planModeNext: undefined })
      try {
        setPlanMode(await bridge.setPlanMode(id, planModeNext))
      } catch (cause) {
        console.warn('[chat] setPlanMode failed', { chatId: id, cause })
      }
    },

    async approvePlanBuild(): Promise<void> {
      await reviews.decide(async () => {
        if (!parkedPlan()) return state.get().pendingPlanDraft && approveDraft()
        if (await reviews.approveWith({ planApproved: true })) planModeIsOver()
      })
    },

    async discardPlan(): Promise<void> {
      const discard = agentFn(bridge, 'discardPlanDraft')
      if (reviews.state.get().mutating || !isPlanPending()) return
      if (!discard) return problems.record('Restart Orvane to finish updating.')
      await reviews.decide(async () => {
        try {
          await discard(chatId() ?? '')
          clearPendingPlanLocally()
        } catch (cause) {
          problems.record(`Couldn't discard the plan: ${errorMessage(cause)}`)
        }
      })
    },

    // What the agent core tells about plans.

    proposed: (plan: Partial<PlanDocument>) => change(state, { pendingPlanDraft: draftOf(plan) }),

    updated(planId: string, plan: PlanDocument) {
      const document = documentOf(plan)
      change(state, { pendingPlanDraft: draftOf(plan) })
      reviews.revise(document)
      const row = planRow(planId)
      if (row) {
        log.change(row.id, { ...document, text: plan.planSummary }, (id) =>
          bridge.setPlanDocument(id, row.id, document),
        )
      } else {
        log.append('plan', plan.planSummary, {
          ...document,
          toolUseId: planId,
          planStatuses: allPending(plan.planSteps),
          planStatus: 'pending',
        })
      }
    },

    approved(planId: string, plan: PlanDocument) {
      planModeIsOver()
      const planStatuses = allPending(plan.planSteps)
      change(state, { pendingPlanDraft: undefined, activePlan: { ...draftOf(plan), statuses: planStatuses } })
      const row = planRow(planId)
      if (!row) return
      const approved = { ...documentOf(plan), planStatuses, planStatus: 'approved' as const }
      log.change(row.id, { ...approved, text: plan.planSummary }, (id) => bridge.setPlanDocument(id, row.id, approved))
    },

    discarded(planId: string) {
      const row = planRow(planId)
      const planStatus = 'discarded'
      if (row) log.change(row.id, { planStatus }, (id) => bridge.setPlanDocument(id, row.id, { planStatus }))
    },

    progressed({ stepIndex, status }: PlanProgressUpdate) {
      const withStatus = (statuses: PlanStepStatus[]) => statuses.with(stepIndex - 1, status)
      const { activePlan } = state.get()
      if (activePlan?.statuses[stepIndex - 1]) {
        change(state, { activePlan: { ...activePlan, statuses: withStatus(activePlan.statuses) } })
      }
      const row = log.rows().findLast(({ kind }) => kind === 'plan')
      if (!row?.planSteps?.[stepIndex - 1]) return
      const planStatuses = withStatus(row.planStatuses ?? allPending(row.planSteps))
      log.change(row.id, { planStatuses }, (id) => bridge.setPlanStatuses(id, row.id, planStatuses))
    },

    holds: (planId: string): boolean => planRow(planId) !== undefined,
  }
}

export type Plans = ReturnType<typeof createPlans>
