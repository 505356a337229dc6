import { z } from 'zod'
import {
  checkLuau,
  formatDiagnostics,
  isActionableAdvisory,
  type LuauValidation,
  onlyNewDiagnostics,
} from '../../lsp/luau-validation.ts'
import type { ScriptEditProposal } from '../../studio/script-edits.ts'
import { expectedText, tool } from '../tool.ts'
import { errorResult, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { keyClashNote } from './key-clash.ts'
import { readScriptEdit } from './script-edit-input.ts'
import { writeScript } from './write-script.ts'

const REFUSALS = {
  noPlace: 'Cannot confirm the active Studio place. Reconnect before editing scripts.',
  syntaxErrors: 'this edit introduces SYNTAX errors, so it was NOT applied. Fix and re-call:',
  notApplied: 'this edit passed syntax validation but FAILED to apply',
}

const DESCRIPTION = [
  'Change or create a script under a content service. Covers script source only; instances go through the instance tools and execute_luau.',
  'To edit, pass {old_string, new_string} pairs. Each old_string must match the current source exactly once: give enough context to be unique. Several edits apply in order, each against the result of the one before. When you remove lines, keep a line beside them in both strings that stands in the script only once.',
  'To create, pass class_name and a single edit with an empty old_string and the full source as new_string.',
  'Syntax errors are rejected before anything is written. Prefer one focused change; to replace a whole script, use one edit whose old_string is the exact current source.',
].join('\n')

/** What the analyser found that was not there before the edit. */
async function advisoryNote({ create, oldSource }: ScriptEditProposal, validation: LuauValidation): Promise<string> {
  let advisories = validation.advisories.filter(isActionableAdvisory)
  if (advisories.length > 0 && !create && oldSource) {
    const before = await checkLuau(oldSource)
    if (before.ran) advisories = onlyNewDiagnostics(before.advisories, advisories)
  }
  return advisories.length > 0
    ? `\nNew advisories from this edit (non-blocking):\n${formatDiagnostics(advisories)}`
    : ''
}

function uncheckedNote({ ran, unavailableReason, incompleteReason }: LuauValidation): string {
  if (!ran) return `\n(note: syntax validation unavailable — ${unavailableReason})`
  return incompleteReason ? `\n(note: Roblox types were not checked — ${incompleteReason})` : ''
}

export const editScriptTool = (toolbox: Toolbox) =>
  tool({
    description: DESCRIPTION,
    input: {
      target_file: z.string().describe('"game."-prefixed dot path, e.g. "game.ServerScriptService.MyScript".'),
      edits: z
        .array(
          z.object({
            old_string: expectedText('Exact current text. Empty only for a new script or one that is still empty.'),
            new_string: z.string().describe('Text to put in its place.'),
            replace_all: z.boolean().optional().describe('Replace every occurrence (renames, repeated literals).'),
          }),
        )
        .min(1)
        .describe('Sequential find/replace edits.'),
      class_name: z
        .enum(['Script', 'LocalScript', 'ModuleScript'])
        .optional()
        .describe('Set ONLY to create a new script.'),
    },
    async run(input) {
      const { studio } = toolbox
      const written = await writeScript(toolbox, readScriptEdit(input), REFUSALS)
      if (!written.ok) return errorResult(written.error + studio.takePlayStoppedNote())

      const { proposal, validation, lines, mismatchNote } = written
      const { targetFile, edits, create, diff } = proposal
      const what = create
        ? `Created ${targetFile}`
        : `Applied ${edits.length} edit${edits.length > 1 ? 's' : ''} to ${targetFile}`
      const notes = await Promise.all([advisoryNote(proposal, validation), keyClashNote(studio, proposal)])
      return textResult(
        `${what} (+${lines.added}/-${lines.removed}, ~${diff.split('\n').length} diff lines).${mismatchNote}${notes.join('')}${uncheckedNote(validation)}${studio.takePlayStoppedNote()}`,
      )
    },
  })
