import { isCompleted } from '../../shared/checklist.ts'
import type { TodoItem } from '../../shared/plans.ts'
import type { ActiveRun, CoreState, PlanKey } from './core-state.ts'

export const SET_TASK_LIST_TOOL_DESCRIPTION = [
  'The working checklist for this turn, shown to the user as you go. No user Approve.',
  '',
  'Use for multi-step work (~3+ distinct steps). Skip one-liners and single-edit asks.',
  '',
  'Call with the WHOLE list every time — full replace, not append or a single tick:',
  '- content is the imperative form ("Add leaderboard script"); activeForm is the present continuous ("Adding leaderboard script"), shown live while that item is in_progress',
  '- Exactly one item in_progress at a time: mark it in_progress BEFORE starting that step, completed IMMEDIATELY after finishing it — never batch-complete at the end',
  '- Add items you discover along the way; drop ones no longer relevant',
  '- Call again with every item completed, or an empty list, to end the checklist',
  '- For user-gated multi-script plans use propose_plan instead',
].join('\n')

/** The checklist of each chat, as the agent last sent it. */
export function createChecklists({ state }: { state: CoreState }) {
  const lists = new Map<PlanKey, TodoItem[]>()

  function clear(run: ActiveRun) {
    if (lists.delete(run.planKey)) state.emit(run.id, { type: 'checklist-cleared' })
  }

  return {
    items: (key: PlanKey): TodoItem[] => lists.get(key) ?? [],

    /** A list whose items are all completed stays in sight until its run is done. */
    set(run: ActiveRun, items: TodoItem[]) {
      if (items.length === 0) return clear(run)
      lists.set(run.planKey, items)
      state.emit(run.id, { type: 'checklist-set', items })
    },

    clearIfDone(run: ActiveRun) {
      if (lists.get(run.planKey)?.every(isCompleted)) clear(run)
    },

    forget: (key: PlanKey) => lists.delete(key),
  }
}

export type Checklists = ReturnType<typeof createChecklists>
