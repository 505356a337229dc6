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

/** What the arrow keys go by. */
export interface RecallState {
  recall?: Recall
  input: string
  /** Messages that gave way to an earlier prompt before they were sent. They count as the newest prompts. */
  unfinished: readonly string[]
}

/** What the user has sent in this chat, the newest first. */
export const promptsOf = (log: readonly LogEntry[]): string[] =>
  log.flatMap(({ kind, text }) => (kind === 'user' && messageOf(text).text) || []).reverse()

/** What an arrow key brings into the field. Undefined when the key only moves the caret. */
export function stepRecall(
  key: 'ArrowUp' | 'ArrowDown',
  { recall, input, unfinished }: RecallState,
  sent: readonly string[],
  caret: Caret,
): RecallState | undefined {
  const held = recall?.held ?? input
  const isUnsent = (text: string) => text.trim() !== '' && !sent.includes(text.trim())
  // A recalled prompt is no longer among those that were sent when an undo has taken it out of the chat meanwhile.
  const unsent = unfinished.includes(input) ? unfinished : [input, ...unfinished]
  const others = unsent.filter((text) => text !== held && isUnsent(text))
  const prompts = [...others, ...sent]
  const show = (index: number, prompt: string): RecallState => ({
    recall: { index, held },
    input: prompt,
    unfinished: [held, ...others].filter(isUnsent),
  })

  if (key === 'ArrowUp') {
    const isWanted = recall !== undefined || input === '' || caret.atStart
    const index = Math.min((recall?.index ?? -1) + 1, prompts.length - 1)
    const prompt = prompts[index]
    if (!isWanted || prompt === undefined || (index === recall?.index && prompt === input)) return undefined
    return show(index, prompt)
  }
  if (!recall || !caret.atEnd) return undefined
  const prompt = prompts[recall.index - 1]
  return prompt === undefined ? { input: held, unfinished: others } : show(recall.index - 1, prompt)
}
