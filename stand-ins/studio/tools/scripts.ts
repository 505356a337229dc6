import { z } from 'zod'
import type { RepeatedText } from '../faults.ts'
import type { Place } from '../place.ts'
import { shownSide, side, tool } from './tool.ts'

interface Edit {
  old_string: string
  new_string: string
}

/** The source after all edits, each against what the one before left. One that does not fit refuses them all. */
function applyEdits(source: string, edits: Edit[], repeated: RepeatedText): string {
  let text = source
  for (const [index, { old_string, new_string }] of edits.entries()) {
    const [before = '', ...after] = text.split(old_string)
    const refuse = (why: string) => new Error(`Edit ${index + 1}: old_string ${why}. No edits were applied.`)
    if (old_string === '' || after.length === 0) throw refuse('was not found in the script')
    if (after.length > 1 && repeated === 'refused') throw refuse(`occurs ${after.length} times in the script`)
    text = before + new_string + after.join(repeated === 'all' ? new_string : old_string)
  }
  return text
}

const allScripts = async (place: Place) =>
  (await place.ask('scripts', { side: 'Edit' })) as { path: string; source: string }[]

/** The source as it is edited, also while the game runs. Players have scripts that exist only there. */
async function sourceOf(place: Place, path: string) {
  const source = await place.ask('readScript', { side: 'Edit', path })
  return source ?? place.ask('readScript', { side: await shownSide(place), path })
}

const MAX_NAMES = 10
const MAX_LINES = 50

export const scriptTools = {
  script_read: tool(
    'Reads the source of a script, with line numbers.',
    z.object({
      target_file: z.string(),
      should_read_entire_file: z.boolean().optional(),
      start_line_one_indexed: z.int().optional(),
      end_line_one_indexed_inclusive: z.int().optional(),
    }),
    async (input, { place }) => {
      const source = await sourceOf(place, input.target_file)
      if (typeof source !== 'string') throw new Error(`Script not found: ${input.target_file}`)
      const isWhole = input.should_read_entire_file
      const start = (!isWhole && input.start_line_one_indexed) || 1
      const end = isWhole ? undefined : input.end_line_one_indexed_inclusive
      const lines = source.split('\n').slice(start - 1, end)
      return lines.map((line, index) => `${String(start + index).padStart(6)}→${line}`).join('\n')
    },
  ),

  script_search: tool('Finds scripts by name.', z.object({ keywords: z.string() }), async ({ keywords }, { place }) => {
    const words = keywords.toLowerCase().split(/[\s,]+/)
    const found = (await allScripts(place)).filter(({ path }) => {
      const name = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
      return words.some((word) => word !== '' && name.includes(word))
    })
    if (found.length === 0) return 'No scripts found.'
    return found
      .slice(0, MAX_NAMES)
      .map(({ path }) => `Path: ${path}`)
      .join('\n')
  }),

  script_grep: tool(
    'Finds lines in the source of all scripts by a Luau pattern.',
    z.object({ query: z.string() }),
    async ({ query }, { place }) => {
      const lines = (await place.ask('grep', { side: 'Edit', query, most: MAX_LINES })) as string[]
      return lines.length > 0 ? lines.join('\n') : 'No matches found.'
    },
  ),

  multi_edit: tool(
    'Replaces text in a script, or creates a script.',
    z.object({
      file_path: z.string(),
      edits: z.array(z.object({ old_string: z.string(), new_string: z.string() })).min(1),
      className: z.enum(['Script', 'LocalScript', 'ModuleScript']).optional(),
      datamodel_type: side.optional(),
    }),
    async ({ file_path: path, edits, className }, { place, faults }) => {
      const source = await place.ask('readScript', { side: 'Edit', path })
      const [first] = edits
      if (edits.length === 1 && first?.old_string === '' && !source) {
        await place.ask('writeScript', { side: 'Edit', path, source: first.new_string, className })
        return `Created ${path}`
      }
      if (typeof source !== 'string') throw new Error(`Script not found: ${path}`)
      await place.ask('writeScript', { side: 'Edit', path, source: applyEdits(source, edits, faults.repeatedText) })
      return `Applied ${edits.length} edit${edits.length === 1 ? '' : 's'} to ${path}`
    },
  ),
}
