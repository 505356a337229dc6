import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import { fieldsOf } from '../../../shared/outside-data.ts'
import type { PlanDocument, PlanStepStatus } from '../../../shared/plans.ts'
import { NO_PLAN_DRAFT } from '../../../shared/run-failures.ts'
import { allPending, documentOf, findBuiltPlan, type PlanEvent, planChange } from '../../../shared/run-rows.ts'
import { agentFn } from '../../base/bridges.ts'
import { change, createStore } from '../../base/store.ts'
import { outcomeOf } from '../../transcript/call-outcome.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'
import { toolOf } from '../../transcript/tool-call.ts'
import { resultsIn } from '../../transcript/tool-results.ts'
import { type ChatActivity, canBuildPlan, isPlanPending } from './activity.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { PlanMode } from './plan-mode.ts'
import type { Problems } from './problems.ts'
import type { Reviews } from './reviews.ts'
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

const draftOf = ({ planSummary, planDescription, planBody, planSteps }: Partial<PlanDocument>): PendingPlanDraft => ({
  summary: planSummary ?? '',
  description: planDescription ?? '',
  body: planBody ?? '',
  steps: planSteps ?? [],
})

/** The steps that the agent has marked in these rows, each with its last status. */
function progressIn(rows: readonly LogEntry[]): Map<number, PlanStepStatus> {
  const resultAt = resultsIn(rows)
  const calls = rows.filter(
    (row, i) => row.kind === 'tool-call' && toolOf(row) === 'update_plan_progress' && outcomeOf(resultAt(i)) === 'done',
  )
  return new Map(
    calls.map(({ toolInput }) => {
      const { step_index, stepIndex = step_index, status } = fieldsOf(toolInput)
      return [Number(stepIndex), status as PlanStepStatus]
    }),
  )
}

const draftOfRow = (row: LogEntry) => draftOf({ ...row, planSummary: row.planSummary ?? row.text })

export interface PlansOptions {
  bridge: Tesselyn
  chatId(): string | undefined
  log: ChatLog
  run: CurrentRun
  reviews: Reviews
  planMode: PlanMode
  problems: Problems
  activity(): ChatActivity
  /** Sets the agent to work on a plan for which no run waits. */
  startBuilding(): void
}

/** The chat's plans: proposed, revised, built or discarded. */
export function createPlans(options: PlansOptions) {
  const { bridge, chatId, log, run, reviews, planMode, problems, activity, startBuilding } = options
  const state = createStore<PlansState>({})

  const planRows = () => log.rows().filter(({ kind }) => kind === 'plan')
  const pendingRow = (): LogEntry | undefined => {
    const newest = planRows().at(-1)
    return newest?.planStatus === 'pending' ? newest : undefined
  }

  function showBuiltPlan() {
    const row = findBuiltPlan(planRows())
    const plan = row && draftOfRow(row)
    change(state, { activePlan: plan && { ...plan, statuses: row.planStatuses ?? allPending(plan.steps) } })
  }

  function changeRows(event: PlanEvent) {
    const change = planChange(event, planRows())
    if (!change) return
    const { row, fields } = change
    if (!row) return log.appendLog('plan', fields.planSummary, fields)
    const text = fields.planSummary ?? row.text
    log.changeRow(row.id, { ...fields, text }, (id) =>
      event.type === 'plan-progress'
        ? bridge.setPlanStatuses(id, row.id, fields.planStatuses ?? [])
        : bridge.setPlanDocument(id, row.id, fields),
    )
  }

  /** Steps that were marked in the removed rows return to the status that the remaining rows give them. */
  function takeBackProgress(removed: readonly LogEntry[]) {
    const plan = findBuiltPlan(planRows())
    if (!plan) return
    const nextPlan = removed.findIndex((row) => row.kind === 'plan' && findBuiltPlan([row]))
    const left = progressIn(log.rows().slice(log.rows().indexOf(plan)))
    for (const stepIndex of progressIn(nextPlan < 0 ? removed : removed.slice(0, nextPlan)).keys()) {
      changeRows({ type: 'plan-progress', stepIndex, status: left.get(stepIndex) ?? 'pending' })
    }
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
      // Plan mode that began with the plan has ended with it.
      await planMode.reread()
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
        planMode.planApproved()
        change(state, { pendingPlanDraft: undefined })
        startBuilding()
        return
      }
      if (answer.error === NO_PLAN_DRAFT) change(state, { pendingPlanDraft: undefined })
      reviews.refused(answer)
    } catch (cause) {
      problems.recordError(`Approve failed: ${errorMessage(cause)}`)
    }
  }

  function updated(event: Extract<PlanEvent, { type: 'plan-updated' | 'plan-needs-build' }>) {
    change(state, { pendingPlanDraft: draftOf(event) })
    reviews.revise(documentOf(event))
    changeRows(event)
  }

  return {
    state,
    /** Whether the plan is one of this chat. */
    holds: (planId: string): boolean => planRows().some(({ toolUseId }) => toolUseId === planId),

    /** The chat's rows are there. */
    load: showBuiltPlan,
    /** Takes up the plan that waits for the user. */
    restorePending() {
      const parked = reviews.parkedPlan()?.review
      const row = pendingRow()
      // An earlier page may have gone away before it could store the plan.
      if (parked?.kind === 'plan') updated({ type: 'plan-updated', ...parked })
      // A revised plan waits without a card of its own, so it is found by its row.
      else if (planMode.state.get().planMode && row) change(state, { pendingPlanDraft: draftOfRow(row) })
    },
    /** Rows have left the chat, and with them their plans and what was done of an earlier one. */
    rowsRemoved(removed: readonly LogEntry[]) {
      takeBackProgress(removed)
      showBuiltPlan()
      if (state.get().pendingPlanDraft && !pendingRow()) void giveUp(discardDraft)
    },

    /** Leaving plan mode gives up the plan that waits. */
    async togglePlanMode(on: boolean): Promise<void> {
      await giveUp(() => planMode.toggle(on))
    },

    async approvePlanBuild(): Promise<void> {
      if (!canBuildPlan(activity())) return
      await reviews.answer(async () => {
        if (!reviews.parkedPlan()) return approveDraft()
        if (await reviews.approveWith({ planApproved: true })) planMode.planApproved()
      })
    },

    async discardPlan(): Promise<void> {
      if (isPlanPending(activity())) await reviews.answer(() => giveUp(discardDraft))
    },

    proposed: (plan: Partial<PlanDocument>) => change(state, { pendingPlanDraft: draftOf(plan) }),

    events: {
      'plan-updated': updated,
      'plan-needs-build'(event) {
        updated(event)
        reviews.unparkPlan()
        run.rest()
      },
      'plan-approved'(event) {
        planMode.planApproved()
        change(state, { pendingPlanDraft: undefined })
        changeRows(event)
        showBuiltPlan()
        run.show()
      },
      'plan-discarded'(event) {
        changeRows(event)
        if (!pendingRow()) change(state, { pendingPlanDraft: undefined })
      },
      'plan-progress'(event) {
        changeRows(event)
        showBuiltPlan()
      },
    } satisfies Partial<EventHandlers>,
  }
}

export type Plans = ReturnType<typeof createPlans>
