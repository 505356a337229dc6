/*
 * Makes title and description pairs out of stored data of unknown shape, dropping what has no
 * words.
 */
import { stripLeadingTaskDecorators } from '../../../shared/next-steps.ts'
import { isRecord, trimmedText } from '../../../shared/outside-data.ts'
import type { NextStepTask } from '../../../shared/plans.ts'

const clean = (value: unknown) => stripLeadingTaskDecorators(trimmedText(value))

/** Suggested steps as they were stored, made ready to be shown. */
export function normalizeSuggestNextSteps(raw: unknown): NextStepTask[] {
  if (!Array.isArray(raw)) return []
  // The title is chosen after cleaning, so a title of ' ' with the description 'Rings at noon'
  // becomes a step titled 'Rings at noon'.
  return raw
    .map((given: unknown) => (isRecord(given) ? [clean(given.title), clean(given.description)] : [clean(given), '']))
    .map(([title = '', description = '']) => (title ? { title, description } : { title: description, description: '' }))
    .filter(({ title }) => title)
}
