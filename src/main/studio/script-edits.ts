import { diffLines } from 'diff'
import type { DiffCounts } from '../../shared/agent-events.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { ScriptEditOp } from '../../shared/reviews.ts'
import { waitForCondition } from '../../shared/timing.ts'
import { checkLuau, formatDiagnostics, hasBlockingErrors } from '../lsp/luau-validation.ts'
import type { StudioLink } from './client.ts'
import { PLACE_LOCKED, readableModel } from './data-model.ts'
import { applyEditsSequentially, buildDiffPreview, type SentPair, toSentPairs } from './edit-splice.ts'
import { CONTENT_SERVICES, isContentPath } from './paths.ts'
import { effectOf, stripScriptReadLineNumbers } from './result.ts'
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

/** What is needed to undo an edit. `source` is what it left in the script. */
export type AppliedScriptEdit = { targetFile: string; placeId?: string; source: string } & (
  | { kind: 'create'; className: string }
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

export type EditLink = Pick<StudioLink, 'call' | 'ensureEditMode' | 'getStudioState'>

const READ_BACK_MS = 2_000

/** By these words the verification of a run finds the mismatch in a tool's result. */
export const READ_BACK_MARKER = 'READ-BACK MISMATCH'

export async function readRawSource(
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
    // A running game hides the saved scripts, which must not pass for missing.
    if ((await readableModel(studio)) !== 'Edit') return refuse(PLACE_LOCKED)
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
  const written = await writePairs(
    studio,
    { targetFile, oldSource, newSource, className: create?.className },
    sentPairs,
  )
  if (!written.ok) return written
  // Read before the next edit of this script can change it.
  const mismatch = await readBackNote(studio, targetFile, newSource)
  return {
    ok: true,
    ...(mismatch && { mismatch }),
    applied: {
      targetFile,
      placeId,
      source: newSource,
      ...(create ? { kind: 'create', className: create.className } : { kind: 'edit', edits, sentPairs }),
    },
  }
}

interface ScriptWrite {
  targetFile: string
  oldSource: string
  newSource: string
  /** Of a new script. */
  className?: string
}

/** Studio may make an edit although its reply is lost, as after a time-out or while Studio is busy. */
export async function writePairs(
  studio: EditLink,
  { targetFile, oldSource, newSource, className }: ScriptWrite,
  pairs: SentPair[],
): Promise<Outcome> {
  const written = await studio.call('multi_edit', {
    file_path: targetFile,
    ...(className && { className }),
    // Into an empty script Studio writes one text.
    edits: oldSource ? pairs : [{ old_string: '', new_string: newSource }],
    datamodel_type: 'Edit',
  })
  if (written.ok) return { ok: true }
  const left = effectOf(written) === 'unknown' ? await readWritten(studio, targetFile, newSource) : written
  return left.ok && !left.mismatch ? { ok: true } : refuse(`multi_edit failed: ${written.error}`)
}

/** Studio may change line ends and drop blanks at the end; neither is a lost edit. */
const normalizeForReadBack = (source: string) => source.replace(/\r\n?/g, '\n').trimEnd()

export function describeReadBackMismatch(expected: string, actual: string): string | undefined {
  const want = normalizeForReadBack(expected).split('\n')
  const have = normalizeForReadBack(actual).split('\n')
  const lines = Math.max(want.length, have.length)
  for (let line = 0; line < lines; line += 1) {
    if (want[line] !== have[line]) {
      return `the script in Studio has ${have.length} lines but the edit should leave ${want.length}; first difference at line ${line + 1}`
    }
  }
}

/** Reads the script after a write. For a moment Studio may still show the text of before, or no new script. */
export async function readWritten(
  studio: Pick<StudioLink, 'call'>,
  targetFile: string,
  expected: string,
): Promise<Outcome<{ source: string; mismatch?: string }>> {
  let written: Outcome<{ source: string; mismatch?: string }> = refuse('not read')
  await waitForCondition(
    async () => {
      const read = await readRawSource(studio, targetFile)
      written = read.ok ? { ...read, mismatch: describeReadBackMismatch(expected, read.source) } : read
      return written.ok ? !written.mismatch : !/not found/i.test(written.error)
    },
    { timeoutMs: READ_BACK_MS },
  )
  return written
}

/** After a write: what Studio holds instead of the expected source; empty when all is well or it cannot be read. */
export async function readBackNote(
  studio: Pick<StudioLink, 'call'>,
  targetFile: string,
  expected: string,
): Promise<string> {
  const written = await readWritten(studio, targetFile, expected)
  if (!written.ok || !written.mismatch) return ''
  return `\n${READ_BACK_MARKER}: ${written.mismatch}. Read the script before claiming this edit worked.`
}

export function diffLineStats(oldSource: string, newSource: string): DiffCounts {
  const parts = diffLines(oldSource, newSource)
  const linesOf = (chosen: typeof parts) => chosen.reduce((sum, part) => sum + part.count, 0)
  return { added: linesOf(parts.filter((part) => part.added)), removed: linesOf(parts.filter((part) => part.removed)) }
}
