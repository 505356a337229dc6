import { diffLines } from 'diff'
import type { DiffCounts } from '../../shared/agent-events.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { ScriptEditOp } from '../../shared/reviews.ts'
import { checkLuau, formatDiagnostics, hasBlockingErrors } from '../lsp/luau-validation.ts'
import type { StudioLink } from './client.ts'
import { changeSavedPlace } from './data-model.ts'
import {
  applyEditsSequentially,
  buildDiffPreview,
  OLD_STRING_NOT_FOUND,
  type SentPair,
  toSentPairs,
} from './edit-splice.ts'
import { CONTENT_SERVICES, isContentPath } from './paths.ts'
import { isAbsentToolMessage, stripScriptReadLineNumbers } from './result.ts'
import { buildDestroyScriptCode } from './script-luau.ts'
import { findScriptPath, readScriptListing } from './script-source.ts'

export interface ScriptEditRequest {
  targetFile: string
  /** For a new script a single one, which replaces the empty text by the whole source. */
  edits: ScriptEditOp[]
  create?: { className: string }
}

/** What an edit would do to the source that Studio holds now. */
export interface ScriptEditProposal extends ScriptEditRequest {
  oldSource: string
  newSource: string
  diff: string
  runId?: string
  /** The Studio window for which the edit was planned. */
  placeId?: string
}

/** What is needed to undo an edit. */
export type AppliedScriptEdit = { targetFile: string; placeId?: string } & (
  | { kind: 'create'; source: string; className: string }
  | { kind: 'edit'; edits: ScriptEditOp[]; sentPairs: SentPair[]; isOfNewScript?: boolean }
)

/** An edit that Studio has made. */
export interface MadeEdit {
  applied: AppliedScriptEdit
  /** Set when the script does not hold what the edit should have left. */
  mismatch?: string
}

/** Returns why the place may not be changed now, if so. It is called again right before the write. */
export type CommitGuard = () => string | undefined | Promise<string | undefined>

type EditLink = Pick<StudioLink, 'call' | 'ensureEditMode' | 'getStudioState'>

/** By these words the verification of a run finds the mismatch in a tool's result. */
export const READ_BACK_MARKER = 'READ-BACK MISMATCH'

async function readRawSource(
  studio: Pick<StudioLink, 'call'>,
  targetFile: string,
): Promise<Outcome<{ source: string }>> {
  const reply = await readScriptListing(studio, targetFile)
  return reply.ok ? { ok: true, source: stripScriptReadLineNumbers(reply.text) } : refuse(reply.error)
}

/** Plans an edit and changes nothing but Play, which is stopped: scripts are edited in Edit mode. */
export async function proposeScriptEdit(
  studio: EditLink,
  request: ScriptEditRequest,
): Promise<Outcome<{ proposal: ScriptEditProposal }>> {
  if (!isContentPath(request.targetFile)) {
    return refuse(
      `edits are only allowed under a content service (${CONTENT_SERVICES.join(', ')}); "${request.targetFile}" is outside that scope. Use the full dot path of the script, e.g. game.StarterGui.MyScript. For instances and properties use execute_luau or create_instance.`,
    )
  }
  await studio.ensureEditMode()
  const targetFile = await findScriptPath(studio, request.targetFile)
  return request.create
    ? proposeCreate(studio, { ...request, targetFile, create: request.create })
    : proposeEdit(studio, { ...request, targetFile })
}

async function proposeCreate(studio: EditLink, request: ScriptEditRequest & { create: { className: string } }) {
  const { targetFile, edits, create } = request
  const [edit, ...others] = edits
  if (!edit || others.length > 0 || edit.oldString) {
    return refuse(
      'creating a script requires exactly one edit with an empty old_string (new_string is the full initial source).',
    )
  }
  if (!edit.newString) return refuse('new_string must be non-empty — nothing to create.')
  if ((await readRawSource(studio, targetFile)).ok) {
    return refuse(
      `${targetFile} already exists. Edit it with old_string/new_string edits (omit class_name), or create under a different name.`,
    )
  }
  const newSource = edit.newString
  const diff = [`--- ${targetFile} (new ${create.className})`, ...newSource.split('\n').map((line) => `+ ${line}`)]
  return { ok: true as const, proposal: { ...request, oldSource: '', newSource, diff: diff.join('\n') } }
}

async function proposeEdit(studio: EditLink, request: ScriptEditRequest) {
  const { targetFile, edits } = request
  if (edits.length === 0) return refuse('edits must contain at least one {old_string, new_string} pair.')
  const read = await readRawSource(studio, targetFile)
  if (!read.ok) {
    const createHint = /not found/i.test(read.error)
      ? ' If you meant to CREATE it, call again with class_name (Script, LocalScript or ModuleScript) and one edit whose old_string is empty.'
      : ''
    return refuse(
      `could not read ${targetFile}: ${read.error} Check the path with script_search (names) or glob; script paths start with game.${createHint}`,
    )
  }
  const spliced = applyEditsSequentially(read.source, edits)
  if (!spliced.ok) {
    const untouched = edits.length > 1 ? ' No edit from this call was applied; the script is unchanged.' : ''
    return refuse(`${spliced.error} (${targetFile})${untouched}`)
  }
  const diff = buildDiffPreview(targetFile, read.source, edits)
  return { ok: true as const, proposal: { ...request, oldSource: read.source, newSource: spliced.result, diff } }
}

/** Plans the edit anew, since the script may have changed, and writes it. */
export async function applyProposedEdit(
  studio: EditLink,
  { targetFile, edits, create, placeId }: ScriptEditProposal,
  commitBlocked: CommitGuard = () => undefined,
): Promise<Outcome<MadeEdit>> {
  const blocked = await commitBlocked()
  if (blocked) return refuse(blocked)
  const planned = await proposeScriptEdit(studio, { targetFile, edits, create })
  if (!planned.ok) return refuse(`apply aborted — ${planned.error}`)
  const { oldSource, newSource } = planned.proposal

  const validation = await checkLuau(newSource)
  if (hasBlockingErrors(validation)) {
    return refuse(`apply blocked — the edited script has syntax errors:\n${formatDiagnostics(validation.syntaxErrors)}`)
  }
  const blockedNow = await commitBlocked()
  if (blockedNow) return refuse(blockedNow)

  const sentPairs = create ? [{ old_string: '', new_string: newSource }] : toSentPairs(oldSource, edits)
  const written = await writePairs(studio, targetFile, sentPairs, create?.className)
  // Studio may make an edit although the reply was lost, as after a time-out.
  const isMade = written.ok || (written.channel === 'transport' && (await holdsSource(studio, targetFile, newSource)))
  if (!isMade) return refuse(`multi_edit failed: ${written.error}`)
  // Read before the next edit of this script can change it.
  const mismatch = await readBackNote(studio, targetFile, newSource)
  return {
    ok: true,
    ...(mismatch && { mismatch }),
    applied: create
      ? { kind: 'create', targetFile, source: newSource, className: create.className, placeId }
      : { kind: 'edit', targetFile, edits, sentPairs, placeId },
  }
}

const writePairs = (studio: EditLink, targetFile: string, pairs: SentPair[], className?: string) =>
  studio.call('multi_edit', {
    file_path: targetFile,
    ...(className && { className }),
    edits: pairs,
    datamodel_type: 'Edit',
  })

/** An edit for a history, oldest first. Of a script that was created there, the user may have deleted the rest. */
export const asHistoryEntry = (history: AppliedScriptEdit[], applied: AppliedScriptEdit): AppliedScriptEdit => ({
  ...applied,
  ...(applied.kind === 'edit' && {
    isOfNewScript: history.some(
      ({ kind, targetFile, placeId }) =>
        kind === 'create' && targetFile === applied.targetFile && placeId === applied.placeId,
    ),
  }),
})

/** A script that the agent created and the user has deleted holds nothing that could be taken back. */
const mayBeGone = (applied: AppliedScriptEdit) => applied.kind === 'create' || applied.isOfNewScript === true

const changedSince = (targetFile: string) => `${targetFile.split('.').at(-1)} was changed since`

function reversedPairs(sentPairs: SentPair[]): SentPair[] {
  return sentPairs.map(({ old_string, new_string }) => ({ old_string: new_string, new_string: old_string })).reverse()
}

/** Without a source when there is no such script. */
async function readSourceIfAny(
  studio: Pick<StudioLink, 'call'>,
  targetFile: string,
): Promise<Outcome<{ source?: string }>> {
  const read = await readRawSource(studio, targetFile)
  if (read.ok) return read
  const isGone = /not found/i.test(read.error) && !isAbsentToolMessage(read.error)
  return isGone ? { ok: true } : refuse(`could not read ${targetFile}: ${read.error}`)
}

/** The script's source after the edit is undone. Without one when the undo deletes the script. */
function sourceBefore(applied: AppliedScriptEdit, source: string): Outcome<{ source?: string }> {
  if (applied.kind === 'create') {
    const isChanged = describeReadBackMismatch(applied.source, source) !== undefined
    return isChanged ? refuse(changedSince(applied.targetFile)) : { ok: true }
  }
  const pairs = reversedPairs(applied.sentPairs)
  const edits = pairs.map((pair) => ({ oldString: pair.old_string, newString: pair.new_string }))
  const spliced = applyEditsSequentially(source, edits)
  if (spliced.ok) return { ok: true, source: spliced.result }
  return refuse(`rollback aborted — ${spliced.error} (${applied.targetFile})`)
}

/** Takes one edit back, or changes nothing when the script has moved on. */
export async function rollbackAppliedEdit(
  studio: EditLink,
  applied: AppliedScriptEdit,
  commitBlocked: CommitGuard = () => undefined,
): Promise<Outcome> {
  const blocked = await commitBlocked()
  if (blocked) return refuse(blocked)
  const { targetFile } = applied
  // While the game runs, Studio reads the scripts of its client.
  await studio.ensureEditMode()
  const read = await readSourceIfAny(studio, targetFile)
  if (!read.ok) return refuse(`rollback aborted — ${read.error}`)
  if (read.source === undefined) {
    return mayBeGone(applied) ? { ok: true } : refuse(`rollback aborted — ${targetFile} is not there any more`)
  }
  const planned = sourceBefore(applied, read.source)
  if (!planned.ok) return planned
  const blockedNow = await commitBlocked()
  if (blockedNow) return refuse(blockedNow)

  if (applied.kind === 'create') {
    const removed = await changeSavedPlace(studio, buildDestroyScriptCode(targetFile))
    return removed.ok ? { ok: true } : refuse(`rollback (delete) failed: ${removed.error}`)
  }
  const written = await writePairs(studio, targetFile, reversedPairs(applied.sentPairs))
  return written.ok ? { ok: true } : refuse(`rollback multi_edit failed: ${written.error}`)
}

/** Why these edits of one script, newest first, cannot all be undone now; undefined when they can. Writes nothing. */
export async function findRollbackObstacle(
  studio: EditLink,
  edits: [AppliedScriptEdit, ...AppliedScriptEdit[]],
): Promise<string | undefined> {
  const [{ targetFile }] = edits
  await studio.ensureEditMode()
  const read = await readSourceIfAny(studio, targetFile)
  if (!read.ok) return read.error
  let { source } = read
  for (const applied of edits) {
    if (source === undefined) {
      if (mayBeGone(applied)) continue
      return `${targetFile} is not there any more`
    }
    const before = sourceBefore(applied, source)
    if (!before.ok) return before.error.includes(OLD_STRING_NOT_FOUND) ? changedSince(targetFile) : before.error
    source = before.source
  }
}

/** Studio may change line ends and drop blanks at the end; neither is a lost edit. */
const normalizeForReadBack = (source: string) => source.replace(/\r\n?/g, '\n').trimEnd()

function describeReadBackMismatch(expected: string, actual: string): string | undefined {
  const want = normalizeForReadBack(expected).split('\n')
  const have = normalizeForReadBack(actual).split('\n')
  const lines = Math.max(want.length, have.length)
  for (let line = 0; line < lines; line += 1) {
    if (want[line] !== have[line]) {
      return `the script in Studio has ${have.length} lines but the edit should leave ${want.length}; first difference at line ${line + 1}`
    }
  }
}

async function holdsSource(studio: Pick<StudioLink, 'call'>, targetFile: string, expected: string): Promise<boolean> {
  const read = await readRawSource(studio, targetFile)
  return read.ok && !describeReadBackMismatch(expected, read.source)
}

/** After a write: what Studio holds instead of the expected source; empty when all is well or it cannot be read. */
export async function readBackNote(
  studio: Pick<StudioLink, 'call'>,
  targetFile: string,
  expected: string,
): Promise<string> {
  const read = await readRawSource(studio, targetFile)
  const mismatch = read.ok && describeReadBackMismatch(expected, read.source)
  return mismatch ? `\n${READ_BACK_MARKER}: ${mismatch}. Read the script before claiming this edit worked.` : ''
}

export function diffLineStats(oldSource: string, newSource: string): DiffCounts {
  const parts = diffLines(oldSource, newSource)
  const linesOf = (chosen: typeof parts) => chosen.reduce((sum, part) => sum + part.count, 0)
  return { added: linesOf(parts.filter((part) => part.added)), removed: linesOf(parts.filter((part) => part.removed)) }
}
