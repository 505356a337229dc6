import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { ScriptEditOp } from '../../shared/reviews.ts'
import { cutHead } from '../../shared/text.ts'

/** One pair of Studio's "multi_edit", which finds its old string by itself. */
export interface SentPair {
  old_string: string
  new_string: string
}

/** How the error begins when the script does not contain an edit's old text. */
export const OLD_STRING_NOT_FOUND = 'old_string not found'

const CONTEXT_LINES = 2
/** More occurrences become one long pair: to find a unique one for each of thousands takes half a minute. */
const MAX_PAIRS = 100
const MAX_SHOWN_LINE = 120

/** Counts overlapping occurrences too: "aa" occurs twice in "aaa", and the edit could mean either. */
function occurrences(text: string, wanted: string): number {
  if (!wanted) return 0
  let count = 0
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + 1)) count += 1
  return count
}

const isUnique = (text: string, wanted: string) => text.indexOf(wanted) === text.lastIndexOf(wanted)

const applyEdit = (text: string, { oldString, newString, replaceAll }: ScriptEditOp): string =>
  replaceAll ? text.replaceAll(oldString, () => newString) : text.replace(oldString, () => newString)

const shownLine = (line: string | undefined) => {
  if (line === undefined) return 'end of file'
  return JSON.stringify(line.length > MAX_SHOWN_LINE ? `${cutHead(line, MAX_SHOWN_LINE - 3)}...` : line)
}

/** Shows where the old string differs from the script, so that the model can correct the edit at once. */
function notFoundHint(source: string, oldString: string): string {
  const wrote = oldString.split('\n')
  const anchor = wrote.findIndex((line) => line.trim())
  if (anchor < 0) return ''
  const script = source.split('\n')
  const match = script.findIndex((line) => line.trim() === wrote[anchor]?.trim())
  if (match < 0) {
    return ' No line in the script matches the first line of old_string, so it may be from a different script or already changed.'
  }
  const expected = wrote.slice(anchor)
  const differing = expected.findIndex((line, index) => line !== script[match + index])
  if (differing < 0) return ''
  return ` The first line of old_string matches line ${match + 1}, but old_string line ${differing + 1} differs: the script has ${shownLine(script[match + differing])}, you wrote ${shownLine(expected[differing])}.`
}

function editFault(text: string, { oldString, newString, replaceAll }: ScriptEditOp): string | undefined {
  // An empty script has no text to replace, so there an empty old_string means its whole source.
  if (!oldString && !text && newString) return undefined
  if (!oldString) {
    return 'old_string must be non-empty when editing. To create a script, pass class_name with one edit whose old_string is empty.'
  }
  if (oldString === newString) return 'old_string and new_string are identical — nothing to change.'
  const count = occurrences(text, oldString)
  if (count === 0) {
    return `${OLD_STRING_NOT_FOUND} — re-read the script; it may not match exactly (whitespace counts), or an earlier edit in this same call already changed that region.${notFoundHint(text, oldString)}`
  }
  if (count > 1 && !replaceAll) {
    return `old_string is ambiguous — it occurs ${count} times. Add more surrounding context to make it unique, or set replace_all: true to change every occurrence.`
  }
}

/** Applies the edits one after another. The first that fails ends them all. */
export function applyEditsSequentially(source: string, edits: ScriptEditOp[]): Outcome<{ result: string }> {
  let text = source
  for (const [index, edit] of edits.entries()) {
    const fault = editFault(text, edit)
    if (fault) return refuse(`edit ${index + 1}/${edits.length}: ${fault}`)
    text = applyEdit(text, edit)
  }
  return { ok: true, result: text }
}

/**
 * The edits as Studio takes them. It knows no "replace all" and may refuse an old string that occurs twice, so each
 * occurrence becomes a pair of its own, with as many lines around it as make it unique before and after. That way the
 * pairs can be turned round for an undo, too.
 */
export function toSentPairs(source: string, edits: ScriptEditOp[]): SentPair[] {
  let text = source
  return edits.flatMap((edit) => {
    const { oldString, newString } = edit
    if (!edit.replaceAll || isUnique(text, oldString)) {
      text = applyEdit(text, edit)
      return [{ old_string: oldString, new_string: newString }]
    }
    const between = text.split(oldString)
    if (between.length > MAX_PAIRS) {
      const start = between[0]?.length ?? 0
      const span = text.slice(start, text.length - (between.at(-1)?.length ?? 0))
      const { pair, result } = uniquePair(text, start, span, applyEdit(span, edit))
      text = result
      return [pair]
    }
    const pairs: SentPair[] = []
    for (let at = text.indexOf(oldString); at >= 0; at = text.indexOf(oldString, at + newString.length)) {
      const { pair, result } = uniquePair(text, at, oldString, newString)
      pairs.push(pair)
      text = result
    }
    return pairs
  })
}

/**
 * Takes the pairs of an edit out of a script again. `made` is what the edit left there; the user may have changed the
 * script since. The result names the pairs that Studio has to write.
 */
export function revertPairs(
  made: string,
  source: string,
  sentPairs: SentPair[],
): Outcome<{ result: string; pairs: SentPair[] }> {
  let [before, result] = [made, source]
  const pairs: SentPair[] = []
  for (const [index, { old_string, new_string }] of sentPairs.toReversed().entries()) {
    const edit = { oldString: new_string, newString: old_string }
    const refuseFor = (fault: string) => refuse(`edit ${index + 1}/${sentPairs.length}: ${fault}`)
    // When the new text stood in the script twice after the edit, the one that is left may be the user's own.
    const lastingFault = editFault(before, edit)
    if (lastingFault) return refuseFor(lastingFault)
    const isBack = isTakenBack(before, result, edit)
    before = applyEdit(before, edit)
    if (isBack) continue
    const fault = editFault(result, edit)
    if (fault) return refuseFor(fault)
    result = applyEdit(result, edit)
    pairs.push({ old_string: new_string, new_string: old_string })
  }
  return { ok: true, result, pairs }
}

/**
 * Whether the user has done what this edit does to `made`, as with Ctrl+Z in Studio. The text that the edit replaces may
 * also be a part of the one that it brings back, and so still be found.
 */
function isTakenBack(made: string, source: string, { oldString, newString }: ScriptEditOp): boolean {
  const at = made.indexOf(oldString)
  const lines = lastLines(made.slice(0, at), 1) + newString + firstLines(made.slice(at + oldString.length), 1)
  const countLines = (text: string) => occurrences(`\n${text}\n`, `\n${lines}\n`)
  return countLines(source) > countLines(made) && occurrences(source, oldString) === occurrences(lines, oldString)
}

function uniquePair(text: string, at: number, oldString: string, newString: string) {
  const before = text.slice(0, at)
  const after = text.slice(at + oldString.length)
  const result = before + newString + after
  for (let lines = 1; ; lines *= 2) {
    const start = lastLines(before, lines)
    const end = firstLines(after, lines)
    const pair = { old_string: start + oldString + end, new_string: start + newString + end }
    // The whole script is unique in any case.
    if (isUnique(text, pair.old_string) && isUnique(result, pair.new_string)) return { pair, result }
  }
}

const firstLines = (text: string, count: number) => text.split('\n', count).join('\n')

const lastLines = (text: string, count: number) => text.split('\n').slice(-count).join('\n')

/** What the review card shows: each edit between the lines around it. */
export function buildDiffPreview(targetFile: string, source: string, edits: ScriptEditOp[]): string {
  let text = source
  const sections = edits.map((edit, index) => {
    const at = text.indexOf(edit.oldString)
    const before = text.slice(0, at).split('\n')
    const after = text.slice(at + edit.oldString.length).split('\n', CONTEXT_LINES)
    const which = edits.length > 1 ? ` — edit ${index + 1}/${edits.length}` : ''
    text = applyEdit(text, edit)
    return [
      `--- ${targetFile}${which} (around line ${before.length})`,
      ...before.slice(-CONTEXT_LINES).map((line) => `  ${line}`),
      ...edit.oldString.split('\n').map((line) => `- ${line}`),
      ...edit.newString.split('\n').map((line) => `+ ${line}`),
      ...after.map((line) => `  ${line}`),
    ].join('\n')
  })
  return sections.join('\n\n')
}
