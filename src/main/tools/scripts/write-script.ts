import type { DiffCounts } from '../../../shared/agent-events.ts'
import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { checkLuau, formatDiagnostics, hasBlockingErrors, type LuauValidation } from '../../lsp/luau-validation.ts'
import {
  diffLineStats,
  proposeScriptEdit,
  type ScriptEditProposal,
  type ScriptEditRequest,
} from '../../studio/script-edits.ts'
import type { Toolbox } from '../toolbox.ts'

/** The tool's own texts for the reasons why nothing was written. */
export interface Refusals {
  noPlace: string
  syntaxErrors: string
  notApplied: string
}

/** What was written, and what its check found. */
export interface WrittenScript {
  proposal: ScriptEditProposal
  validation: LuauValidation
  lines: DiffCounts
  /** Tells the model that the script in Studio is not what the edit should have left; empty when it is. */
  mismatchNote: string
}

/** Plans an edit against the source that Studio holds, checks it and has it written. */
export async function writeScript(
  { studio, context: { runId, windowId, edits } }: Toolbox,
  request: ScriptEditRequest,
  refusals: Refusals,
): Promise<Outcome<WrittenScript>> {
  const placeId = edits.resolveEditPlace ? await edits.resolveEditPlace() : (windowId ?? undefined)
  if (edits.resolveEditPlace && !placeId) return refuse(refusals.noPlace)

  const planned = await proposeScriptEdit(studio, request)
  if (!planned.ok) return planned
  const proposal = { ...planned.proposal, runId, placeId }
  const validation = await checkLuau(proposal.newSource)
  if (hasBlockingErrors(validation)) {
    return refuse(`${refusals.syntaxErrors}\n${formatDiagnostics(validation.syntaxErrors)}`)
  }

  const written = await edits.applyProposal(proposal)
  if (!written.ok) return refuse(`${refusals.notApplied}: ${written.error}`)
  const lines = diffLineStats(proposal.oldSource, proposal.newSource)
  edits.onApplied(written.applied, lines)
  return { ok: true, proposal, validation, lines, mismatchNote: written.mismatch ?? '' }
}
