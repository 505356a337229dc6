/*
 * Runs the memory service on files in a test folder, from single writes to merged buckets and the
 * block of text for the agent. Tests of what survives a restart write through one service, flush
 * it, and open a second on the same folder. Others put a store file in place before the first
 * load, to get times and fields that writes here would not give. A counter replaces the clock, so
 * times and the order of topics are known beforehand.
 */
import { expect, test } from 'vitest'
import type { MemoryScope, MemoryWriteInput } from '../../shared/memory.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createMemoryService } from './memory-service.ts'

const folder = testDataFolder()
const FILE = 'memory-store.json'

/**
 * Each reading of the clock is one more than the last, starting at `time` + 1, so three writes get
 * 1, 2 and 3 and no two topics tie.
 */
function open({ time = 0 } = {}) {
  const memory = createMemoryService({ dataFolder: folder.path(), now: () => ++time })
  folder.keep({ flush: memory.flushToDisk })
  return memory
}

/**
 * `more` comes last and wins, even where it holds undefined: `{ type: undefined }` takes the
 * default type away.
 */
const topic = (name: string, more: Partial<MemoryWriteInput> = {}): MemoryWriteInput => ({
  name,
  type: 'project',
  description: `About ${name}`,
  body: `Body of ${name}`,
  ...more,
})

test('a topic keeps what a later write leaves out, and appends below its old text', async () => {
  const memory = open()
  expect(await memory.write('place', 'p', topic('doors', { mode: 'append' }))).toMatchObject({ created: true })
  // Without a type or description the old ones stay, while the body is replaced whole. The append
  // then trims the end of "Old  \n\n" to "Old" and adds one line break and "new".
  await memory.write('place', 'p', { name: 'doors', body: 'Old  \n\n' })
  const appended = await memory.write('place', 'p', { name: 'doors', body: 'new', mode: 'append' })
  expect(appended).toEqual({
    ok: true,
    created: false,
    entry: { name: 'doors', type: 'project', description: 'About doors', body: 'Old\nnew', updatedAt: 3 },
  })
  // The second service reads the file, so the first must have written it by then.
  await memory.flushToDisk()
  expect(await open().read('place', 'p', 'doors')).toEqual(appended.ok && appended.entry)
  expect(await memory.list('place', 'other')).toEqual([])
})

// Rows differ from an accepted topic in one point, because the checks stop at the first complaint.
// Lengths lie one past their limit: 49 for 48, 161 for 160, 2501 for 2500.
test.each<[string, MemoryScope, MemoryWriteInput, string]>([
  ['Doors', 'place', topic('Doors'), 'Invalid name "Doors": use lowercase letters'],
  ['a name of 49', 'place', topic('x'.repeat(49)), 'Invalid name'],
  ['an unknown type', 'place', topic('doors', { type: 'joke' as never }), 'Invalid type "joke": use one of project,'],
  ['no type', 'place', topic('doors', { type: undefined }), 'type is required when creating an entry'],
  ['a global handoff', 'global', topic('handoff', { type: 'handoff' }), '"handoff" only exists in place memory.'],
  ['a handoff of type project', 'place', topic('handoff'), '"handoff" must have type "handoff".'],
  ['issues elsewhere', 'place', topic('a', { type: 'issues' }), 'Type "issues" is only for the "issues" entry.'],
  ['no description', 'place', topic('doors', { description: ' ' }), 'description is required'],
  ['a long description', 'place', topic('a', { description: 'x'.repeat(161) }), 'description is 161 characters'],
  [
    'a long handoff',
    'place',
    topic('handoff', { type: 'handoff', body: 'x'.repeat(2501) }),
    'body is 2501 characters; the limit for "handoff" is 2500. Condense it, or split it into more than one entry.',
  ],
])('%s is refused', async (_, scope, input, error) => {
  expect(await open().write(scope, 'p', input)).toEqual({ ok: false, error: expect.stringContaining(error) })
})

test('without a project only global memory can be written', async () => {
  const memory = open()
  expect(await memory.write('place', null, topic('doors'))).toMatchObject({
    error: expect.stringContaining('No project is open'),
  })
  expect(await memory.write('global', null, topic('doors'))).toMatchObject({ ok: true })
  // Without a key the place has no topics, so there is nothing to delete and the answer is false
  // rather than an error.
  expect(await memory.remove('place', null, 'doors')).toBe(false)
  expect(await memory.remove('global', null, 'doors')).toBe(true)
})

test('a full scope takes changes but no new topic', async () => {
  const memory = open()
  for (let at = 0; at < 60; at++) await memory.write('global', null, topic(`topic-${at}`))
  expect(await memory.write('global', null, topic('one-more'))).toMatchObject({
    error: 'This global memory already has 60 entries. Merge or delete some before adding more.',
  })
  // `topic-0` exists already, so the count stays at 60 and the limit does not apply.
  expect(await memory.write('global', null, topic('topic-0'))).toMatchObject({ ok: true, created: false })
})

test('projects and topics may be named like members of an object', async () => {
  const memory = open()
  // On a plain object, assigning to `__proto__` would set the prototype, and `constructor` would
  // seem to exist already. `created: true` shows that neither happens.
  for (const key of ['__proto__', 'constructor']) {
    expect(await memory.write('place', key, topic('constructor'))).toMatchObject({ created: true })
  }
  await memory.flushToDisk()
  expect(await open().list('place', '__proto__')).toHaveLength(1)
})

test('merged buckets keep the newer topic of each name, and what was taken over from places', async () => {
  const topicAt = (updatedAt: number, body: string) => ({ type: 'project', description: 'd', body, updatedAt })
  await folder.write(FILE, {
    places: {
      project: { entries: { same: topicAt(5, 'project'), old: topicAt(1, 'project') }, imported: ['place:1'] },
      'place:2': { entries: { same: topicAt(5, 'place'), old: topicAt(2, 'place') }, imported: ['place:2'] },
      'place:3': { entries: {}, deleted: ['gone'], legacyMigrated: true },
    },
  })
  const memory = open()
  // Only `old` moves: 2 is newer than 1, while `same` ties at 5 and the target's stays. `project`
  // is the target itself and `place:4` has no bucket, so both are skipped.
  expect(await memory.rekeyProject(['place:2', 'place:3', 'project', 'place:4'], 'project')).toBe(1)
  await memory.flushToDisk()
  const { places } = await folder.json(FILE)
  expect(Object.keys(places)).toEqual(['project'])
  expect(places.project).toMatchObject({
    entries: { same: { body: 'project' }, old: { body: 'place' } },
    imported: ['place:1', 'place:2'],
    deleted: ['gone'],
    legacyMigrated: true,
  })
})

test('the block shows where the work stands and lists topics without their text', async () => {
  // Month 0 is January. The first write is stamped a millisecond later, which still shows as
  // 03:04.
  const memory = open({ time: Date.UTC(2026, 0, 2, 3, 4) })
  await memory.write('place', 'p', topic('handoff', { type: 'handoff', body: ' Next: the gate ' }))
  await memory.write('global', null, topic('taste', { description: 'Likes\n short  words' }))
  for (let at = 0; at < 45; at++) await memory.write('place', 'p', topic(`topic-${at}`))

  const block = await memory.renderBlock('p')
  expect(block).toContain('## Handoff (this place, updated 2026-01-02 03:04)\nNext: the gate\n\n## Open issues')
  expect(block).toContain('(this place)\n(none recorded)\n\n## Place topics\n- topic-44 (project): About topic-44\n')
  // Of 45 topics the newest 40 are listed, `topic-44` down to `topic-5`, which leaves 5 for the
  // last line.
  expect(block).toContain('- topic-5 (project): About topic-5\n- … 5 older entries not listed\n\n## Global topics')
  expect(block).toMatch(/- taste \(project\): Likes short words\n<\/memory>$/)
  expect(block).not.toContain('Body of')

  // Who only reads is not told to write.
  expect(await memory.renderBlock('q')).toContain('memory_write')
  expect(await memory.renderBlock('q', false)).not.toContain('memory_write')

  const elsewhere = await memory.renderBlock(null)
  expect(elsewhere).toContain('(No place connected: place memory unavailable this turn.)')
  expect(elsewhere).not.toContain('Handoff')
})

test('a handoff with an impossible time can still be read', async () => {
  // 1e20 lies beyond the 8.64e15 milliseconds that a Date can hold, and `toISOString` throws on
  // such a date.
  const handoff = { type: 'handoff', description: 'd', body: 'Next: the gate', updatedAt: 1e20 }
  await folder.write(FILE, { places: { p: { entries: { handoff } } } })
  expect(await open().renderBlock('p')).toContain('## Handoff (this place, updated unknown)\nNext: the gate')
})

test('a block that grew too long is cut and still ends as one', async () => {
  const memory = open()
  for (let at = 0; at < 60; at++) await memory.write('place', 'p', topic(`t-${at}`, { description: 'x'.repeat(160) }))
  for (let at = 0; at < 60; at++) await memory.write('global', 'p', topic(`t-${at}`, { description: 'x'.repeat(160) }))
  const block = await memory.renderBlock('p')
  // The 9000 characters are counted without the ending, which comes on top, so the closing tag
  // survives the cut.
  expect(block).toHaveLength(9000 + '\n…[memory truncated]\n</memory>'.length)
  expect(block).toMatch(/…\[memory truncated\]\n<\/memory>$/)
})
