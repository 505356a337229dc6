import { isCompleted } from '../../../shared/checklist.ts'
import type { TodoItem } from '../../../shared/plans.ts'
import type { PlanKey } from '../../keys.ts'
import type { ActiveRun, CoreState } from '../core-state.ts'

/** The checklist of each chat, as the agent last sent it. */
export function createChecklists({ state }: { state: CoreState }) {
  const lists = new Map<PlanKey, TodoItem[]>()

  function clear(run: ActiveRun) {
    if (lists.delete(run.planKey)) state.emitReview(run.id, { type: 'checklist-cleared' })
  }

  return {
    items: (key: PlanKey): TodoItem[] => lists.get(key) ?? [],

    /** A list whose items are all completed stays in sight until its run is done. */
    set(run: ActiveRun, items: TodoItem[]) {
      if (items.length === 0) return clear(run)
      lists.set(run.planKey, items)
      state.emitReview(run.id, { type: 'checklist-set', items })
    },

    clearChecklistIfAllDone(run: ActiveRun) {
      if (lists.get(run.planKey)?.every(isCompleted)) clear(run)
    },

    forget: (key: PlanKey) => lists.delete(key),
  }
}

export type Checklists = ReturnType<typeof createChecklists>
