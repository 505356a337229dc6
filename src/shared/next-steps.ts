import { type Outcome, refuse } from './outcome.ts'
import { fieldsOf, isRecord, trimmedText } from './outside-data.ts'
import type { NextStepTask } from './plans.ts'

const LEADING_EMOJI = /^(?:(?:\p{Extended_Pictographic}|\p{Emoji_Presentation}|\uFE0F|\u200D)\s*)+/u

/** The text without the emoji that models like to put in front of a task; unchanged when it holds nothing else. */
export const stripLeadingTaskDecorators = (text: string): string => text.replace(LEADING_EMOJI, '').trim() || text

/** What picking the step writes into the composer. */
export const formatSuggestNextStepPrompt = ({ title, description }: NextStepTask): string =>
  [title.trim(), description.trim()].filter(Boolean).join('. ')

export function parseSuggestNextStepsInput(input: unknown): Outcome<{ value: { tasks: NextStepTask[] } }> {
  const given = fieldsOf(input).tasks
  if (!Array.isArray(given)) return refuse('tasks must be an array of {title, description} objects')
  if (given.length < 3 || given.length > 5) return refuse('tasks must contain 3–5 items')
  const tasks: NextStepTask[] = []
  for (const [i, raw] of given.entries()) {
    const refuseTask = (complaint: string) => refuse(`tasks[${i}]${complaint}`)
    if (typeof raw === 'string') {
      const title = stripLeadingTaskDecorators(raw.trim())
      if (!title) return refuseTask(' must be a non-empty string')
      tasks.push({ title, description: '' })
      continue
    }
    if (!isRecord(raw)) return refuseTask(' must be {title, description}')
    const title = trimmedText(raw.title)
    if (!title) return refuseTask('.title must be a non-empty string')
    const description = trimmedText(raw.description)
    if (!description) return refuseTask('.description must be a non-empty string')
    tasks.push({ title: stripLeadingTaskDecorators(title), description: stripLeadingTaskDecorators(description) })
  }
  return { ok: true, value: { tasks } }
}
