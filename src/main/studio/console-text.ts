import { cutHead, cutTail } from '../../shared/text.ts'

const FOLD_MIN_REPEATS = 4
/** Shorter lines are not compared, since they are alike by chance. */
const MIN_SHAPE_CHARS = 12
const MAX_LAST_LINE_CHARS = 160

const ID_RUNS = /0x[0-9a-f]+|[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|[0-9a-f]{16,}|\d+/gi

/** Indented lines and those of a call stack belong to their neighbours. */
const STRUCTURAL =
  /^\s|^(?:stack begin|stack end|callstack:?)\s*$|,\s*line \d|:\d+(?:\s|:|$)|^(?:at|in)\s+\S+\s+(?:line|\()/i

/** Failed assertions that differ only in a number are different failures. */
const FAILURE = /\bFAIL\b/

const lineShape = (line: string) => (FAILURE.test(line) ? line : line.replace(ID_RUNS, '#').replace(/\s+/g, ' ').trim())

function foldNote(lines: string[]): string {
  const last = lines.at(-1)?.trim() ?? ''
  if (lines.every((line) => line === lines[0])) return `  [x${lines.length} similar lines, identical; repeated]`
  const shown = last.length > MAX_LAST_LINE_CHARS ? `${cutHead(last, MAX_LAST_LINE_CHARS)}...` : last
  return `  [x${lines.length} similar lines, differing only in numbers or ids; last: ${shown}]`
}

/** A loop that prints every frame would push everything else out: lines of one shape become the first and a note. */
export function foldRepeats(text: string, minRepeats = FOLD_MIN_REPEATS): { text: string; folded: number } {
  const lines = text.split('\n')
  const alike = new Map<string, number[]>()
  for (const [index, line] of lines.entries()) {
    const shape = STRUCTURAL.test(line) ? '' : lineShape(line)
    if (shape.length < MIN_SHAPE_CHARS) continue
    const group = alike.get(shape)
    if (group) group.push(index)
    else alike.set(shape, [index])
  }

  const notes = new Map<number, string>()
  const removed = new Set<number>()
  for (const [first, ...others] of alike.values()) {
    if (first === undefined || others.length + 1 < minRepeats) continue
    notes.set(first, foldNote([first, ...others].map((index) => lines[index] ?? '')))
    for (const index of others) removed.add(index)
  }
  const kept = lines.flatMap((line, index) => {
    if (removed.has(index)) return []
    const note = notes.get(index)
    return note ? [line, note] : [line]
  })
  return { text: kept.join('\n'), folded: removed.size }
}

/** The end of a text, since a console has its newest lines there. */
export function truncateTextTail(text: string, max: number): { text: string; truncated: boolean } {
  if (text.length <= max) return { text, truncated: false }
  const note = `…[truncated ${text.length - max} chars; showing most recent ${max}]`
  return { text: `${note}\n${cutTail(text, max)}`, truncated: true }
}
