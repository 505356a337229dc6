import { type Outcome, refuse } from './outcome.ts'
import { fieldsOf, isRecord, trimmedText } from './outside-data.ts'
import type { TodoItem } from './plans.ts'
import { cutHead } from './text.ts'

export const TASK_LIST_MAX_ITEMS = 20
const TEXT_MAX = 200

const TODO_STATUSES = ['pending', 'in_progress', 'completed'] as const satisfies TodoItem['status'][]

export const isTodoStatus = (value: unknown): value is TodoItem['status'] =>
  TODO_STATUSES.some((status) => status === value)

export const isCompleted = (item: TodoItem): boolean => item.status === 'completed'

const itemText = (value: unknown) => cutHead(trimmedText(value), TEXT_MAX)

export function normalizeTodoItem(raw: unknown, i: number): Outcome<{ value: TodoItem }> {
  const refuseItem = (complaint: string) => refuse(`items[${i}]${complaint}`)
  if (typeof raw === 'string') {
    const content = itemText(raw)
    if (!content) return refuseItem(' must be a non-empty string')
    return { ok: true, value: { content, activeForm: content, status: 'pending' } }
  }
  if (!isRecord(raw)) return refuseItem(' must be an object with content, activeForm, status')
  const content = itemText(raw.content)
  if (!content) return refuseItem('.content must be a non-empty string')
  if (!isTodoStatus(raw.status)) return refuseItem(`.status must be one of: ${TODO_STATUSES.join(', ')}`)
  return { ok: true, value: { content, activeForm: itemText(raw.activeForm) || content, status: raw.status } }
}

/** The usable items of a list; the others are left out. */
export function normalizeTodoItems(raw: unknown): TodoItem[] {
  if (!Array.isArray(raw)) return []
  return raw.flatMap((one, i) => {
    const item = normalizeTodoItem(one, i)
    return item.ok ? item.value : []
  })
}

export function parseTaskListItems(input: unknown): Outcome<{ value: TodoItem[] }> {
  const given = fieldsOf(input).items
  if (!Array.isArray(given)) return refuse('items must be an array (empty ends the checklist)')
  if (given.length > TASK_LIST_MAX_ITEMS) return refuse(`items must be at most ${TASK_LIST_MAX_ITEMS}`)
  const items: TodoItem[] = []
  for (const [i, raw] of given.entries()) {
    const item = normalizeTodoItem(raw, i)
    if (!item.ok) return item
    items.push(item.value)
  }
  return { ok: true, value: items }
}

export function formatTaskListAck(items: TodoItem[]): string {
  if (items.length === 0) return 'Checklist cleared.'
  if (items.every(isCompleted)) return `All ${items.length} items completed — checklist cleared.`
  const current = items.filter((item) => item.status === 'in_progress').length
  if (current === 0) return `ok ${items.length} — mark the current step in_progress.`
  if (current > 1) return `ok ${items.length} — more than one item is in_progress; keep exactly one.`
  return `ok ${items.length}`
}
