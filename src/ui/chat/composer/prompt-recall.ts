import type { LogEntry } from '../../transcript/log-entry.ts'
import { messageOf } from '../panel/draft.ts'

/** Earlier prompts, brought back one by one with the arrow keys. */
export interface Recall {
  /** 0 is the newest prompt. */
  index: number
  /** What stood in the field before. */
  held: string
}

/** Where the caret stands in the field. */
export interface Caret {
  atStart: boolean
  atEnd: boolean
}

interface RecallStep {
  recall?: Recall
  input: string
}

/** What the user has sent in this chat, the newest first. */
export const promptsOf = (log: readonly LogEntry[]): string[] =>
  log.flatMap(({ kind, text }) => (kind === 'user' && messageOf(text).text) || []).reverse()

/** The text that an arrow key brings into the field. Undefined when the key only moves the caret. */
export function stepRecall(
  key: 'ArrowUp' | 'ArrowDown',
  { recall, input }: RecallStep,
  prompts: readonly string[],
  caret: Caret,
): RecallStep | undefined {
  if (key === 'ArrowUp') {
    const isWanted = recall !== undefined || input === '' || caret.atStart
    const index = Math.min((recall?.index ?? -1) + 1, prompts.length - 1)
    const prompt = prompts[index]
    if (!isWanted || prompt === undefined || (index === recall?.index && prompt === input)) return undefined
    return { recall: { index, held: recall?.held ?? input }, input: prompt }
  }
  if (!recall || !caret.atEnd) return undefined
  const index = recall.index - 1
  const prompt = prompts[index]
  return prompt === undefined ? { input: recall.held } : { recall: { ...recall, index }, input: prompt }
}
