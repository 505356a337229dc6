import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { CONTENT_FOLDER } from '../../content.ts'
import { tool } from '../tool.ts'
import { errorResult, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { writeScript } from './write-script.ts'

const DEFAULT_LAYOUT_TEMPLATE_PARENT = 'game.StarterPlayer.StarterPlayerScripts'

/** Each is a file in content/templates. */
const TEMPLATES = {
  'wheel-spin': { scriptName: 'WheelSpinUI', parent: DEFAULT_LAYOUT_TEMPLATE_PARENT, className: 'LocalScript' },
  'vertical-reel-roll': {
    scriptName: 'VerticalReelRoll',
    parent: DEFAULT_LAYOUT_TEMPLATE_PARENT,
    className: 'LocalScript',
  },
  'ui-kit': { scriptName: 'OrvaneUI', parent: 'game.ReplicatedStorage', className: 'ModuleScript' },
} as const

const REFUSALS = {
  noPlace: 'Cannot confirm the active Studio place. Reconnect before deploying a script.',
  syntaxErrors: 'layout template source has SYNTAX errors, so it was NOT applied:',
  notApplied: 'layout template passed syntax validation but FAILED to apply',
}

export const layoutTemplateTool = (toolbox: Toolbox) =>
  tool({
    description: [
      'Create a ready-made UI script from a built-in layout template, as a starting point to change afterwards with edit_script.',
      '- wheel-spin: a prize or lucky wheel. vertical-reel-roll: a crate, egg or loot opening reel. Deploy first, then change only the CONFIG table with edit_script (prizes, chances, prices). No theme is needed, and they use no image or audio assets. Never write these two by hand, and do not use them for ordinary screens. They are local demonstrations, not server-authoritative reward or purchase systems.',
      '- ui-kit: an optional Rounded-style ModuleScript at game.ReplicatedStorage.OrvaneUI. Only when the user chose the Rounded theme or asked for this kit. Inspect and reuse an existing module before deploying, then require it from the builder. More is in the skill `creating-ui`.',
    ].join('\n'),
    input: {
      layout: z.enum(['wheel-spin', 'vertical-reel-roll', 'ui-kit']).describe('Which layout template to deploy.'),
      name: z.string().optional().describe('Script name; defaults to the layout\'s name, e.g. "WheelSpinUI".'),
      parent_path: z
        .string()
        .optional()
        .describe(`"game."-prefixed parent for the new script; default ${DEFAULT_LAYOUT_TEMPLATE_PARENT}.`),
    },
    async run({ layout, name = '', parent_path = '' }) {
      const { studio } = toolbox
      const { scriptName, parent, className } = TEMPLATES[layout]
      const source = await readFile(join(CONTENT_FOLDER, 'templates', `${layout}.luau`), 'utf8')
      const written = await writeScript(
        toolbox,
        {
          targetFile: `${parent_path.trim() || parent}.${name.trim() || scriptName}`,
          edits: [{ oldString: '', newString: source }],
          create: { className },
        },
        REFUSALS,
      )
      if (!written.ok) return errorResult(written.error + studio.takePlayStoppedNote())
      const { targetFile } = written.proposal
      const notes = written.mismatchNote + studio.takePlayStoppedNote()
      return textResult(`Deployed "${layout}" layout as ${targetFile}.${notes}`)
    },
  })
