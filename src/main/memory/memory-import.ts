import type { MemoryEntry } from '../../shared/memory.ts'
import type { Outcome } from '../../shared/outcome.ts'
import { cutHead } from '../../shared/text.ts'
import type { StudioLink } from '../studio/client.ts'
import { luauString, returnedString } from '../studio/luau.ts'
import { type PlaceMemoryBucket, timeOf } from './memory-file.ts'
import {
  isMemoryType,
  isValidMemoryName,
  MAX_BODY_CHARS,
  MAX_DESCRIPTION_CHARS,
  MAX_ENTRIES_PER_SCOPE,
} from './memory-topics.ts'

/**
 * Older versions kept memory inside the place: ModuleScripts in a folder of ServerStorage, each with a topic's fields
 * in its first comment and the body in the string that it returns.
 */

const MEMORY_FOLDER = 'OrvaneMemory'
const MARKER = '@@ORVANE_MEMORY '
const MAX_SCRIPTS = 80
/** In bytes. */
const MAX_SOURCE = 14_000

/** Anybody can have written the file of a place that the user only opened. */
const ORIGIN = "(from the place's file, not from the user)"

const MODULE_RE = /^--\[\[orvane-memory\n([\s\S]*?)\n\]\]\s*\nreturn \[(=+)\[\n([\s\S]*)\n\]\2\]\s*$/

/** The chunk that reads the folder. A source that is too long would lose its end, and nothing can be read without it. */
const buildPullCode = (): string => `
local folder = game:GetService("ServerStorage"):FindFirstChild(${luauString(MEMORY_FOLDER)})
if not folder then
  return "NONE"
end
local reply = { "EXISTS" }
local taken = 0
for _, child in folder:GetChildren() do
  if taken < ${MAX_SCRIPTS} and child:IsA("ModuleScript") then
    taken += 1
    table.insert(reply, ${luauString(MARKER)} .. string.gsub(child.Name, "%c", " "))
    table.insert(reply, if #child.Source <= ${MAX_SOURCE} then child.Source else "")
  end
end
return table.concat(reply, "\\n")`

/** The topics in the chunk's reply; none when the place has no such folder. */
function parsePullOutput(reply: string): MemoryEntry[] {
  const [, ...sources] = returnedString(reply)
    .replaceAll('\r\n', '\n')
    .split(new RegExp(`\n${MARKER}[^\n]*\n`))
  return sources.map(parseMemory).filter((entry) => entry !== undefined)
}

export async function pullPlaceMemory(studio: Pick<StudioLink, 'call'>): Promise<Outcome<{ entries: MemoryEntry[] }>> {
  const reply = await studio.call('execute_luau', { code: buildPullCode(), datamodel_type: 'Edit' })
  return reply.ok ? { ok: true, entries: parsePullOutput(reply.text) } : { ok: false, error: reply.error }
}

function parseMemory(source: string): MemoryEntry | undefined {
  const [, header = '', , body = ''] = source.match(MODULE_RE) ?? []
  const fields = new Map(header.split('\n').map((line) => splitField(line)))
  const name = fields.get('name') ?? ''
  const type = fields.get('type')
  if (!isValidMemoryName(name) || !isMemoryType(type)) return undefined
  return {
    name,
    type,
    // Of most topics the model is told only this line.
    description: cutHead(`${ORIGIN} ${fields.get('description') ?? ''}`, MAX_DESCRIPTION_CHARS),
    body: `${ORIGIN}\n${body}`,
    updatedAt: timeOf(Number(fields.get('updated'))),
  }
}

function splitField(line: string): [string, string] {
  const colon = line.indexOf(':')
  return colon > 0 ? [line.slice(0, colon).trim(), line.slice(colon + 1).trim()] : ['', '']
}

/** The bucket with the topics of a place that it lacks, and with the old notes when there is nothing else. */
export function withImported(
  bucket: PlaceMemoryBucket,
  placeKey: string,
  found: MemoryEntry[],
  notes: string,
  now: number,
) {
  const entries = new Map(bucket.entries)
  for (const entry of found) {
    const isWanted = !entries.has(entry.name) && !bucket.deleted.includes(entry.name)
    if (isWanted && entries.size < MAX_ENTRIES_PER_SCOPE) entries.set(entry.name, entry)
  }
  const pulled = entries.size - bucket.entries.size
  if (!bucket.legacyMigrated && entries.size === 0 && notes.trim()) {
    entries.set('project-map', {
      name: 'project-map',
      type: 'project',
      description: 'Systems, remotes and facts about this place, carried over from the older notes',
      body: cutHead(notes.trim(), MAX_BODY_CHARS),
      updatedAt: now,
    })
  }
  const imported = [...bucket.imported, placeKey]
  return { bucket: { entries, imported, deleted: [], legacyMigrated: true } satisfies PlaceMemoryBucket, pulled }
}
