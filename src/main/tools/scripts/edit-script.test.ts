import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createQueue } from '../../../shared/queue.ts'
import { applyProposedEdit } from '../../studio/script-edits.ts'
import { openStudioTools } from '../tool-fixture.ts'

const DOOR = 'game.ServerScriptService.Door'

const applied: unknown[] = []
const nextEdit = createQueue()
let place: Awaited<ReturnType<typeof openStudioTools>>
beforeAll(async () => {
  vi.stubEnv('TESSELYN_LUAU_LSP_DIR', join(import.meta.dirname, '../../../../stand-ins/luau-lsp'))
  place = await openStudioTools(
    {
      scripts: [
        { path: 'ServerScriptService.Horn', className: 'Script', source: '-- Enum.KeyCode.F\nuse(Enum.KeyCode.E)' },
      ],
    },
    {
      context: {
        edits: {
          applyProposal: (proposal) => nextEdit(() => applyProposedEdit(place.client, proposal)),
          onApplied: (edit, lines) => applied.push([edit.targetFile, edit.kind, edit.placeId, lines]),
        },
      },
    },
  )
})
beforeEach(async () => {
  vi.stubEnv('LUAU_LSP_FAULT', '')
  await place.studio.setSource(DOOR, 'local speed = 1\nprint(speed)')
  applied.length = 0
})
afterAll(async () => {
  await place.close()
  vi.unstubAllEnvs()
})

const edit = (old_string: string, new_string: string) => ({ old_string, new_string })

test('edits build on one another, and a key that other scripts use is reported', async () => {
  const edits = [edit('speed = 1', 'speed = 2'), edit('speed = 2', 'speed = Enum.KeyCode.E or Enum.KeyCode.F')]
  expect(await place.ask('edit_script', { target_file: 'ServerScriptService.Door', edits })).toBe(
    [
      `Applied 2 edits to ${DOOR} (+1/-1, ~13 diff lines).`,
      'Input clash (non-blocking): this edit binds a key that other scripts already use.',
      '- Enum.KeyCode.E is also used in: game.ServerScriptService.Horn',
      'If those scripts are active at the same time the key fires every handler, so a second copy of a system looks broken. Extend or replace the existing one, pick a different key, or disable the old script (and say so).',
    ].join('\n'),
  )
  expect(await place.studio.source('ServerScriptService.Door')).toBe(
    'local speed = Enum.KeyCode.E or Enum.KeyCode.F\nprint(speed)',
  )
  expect(applied).toEqual([[DOOR, 'edit', place.studioId, { added: 1, removed: 1 }]])
})

test('a script is created once', async () => {
  const source = 'return "]]"\n-- 🎈'
  const create = { target_file: 'ReplicatedStorage.Words', class_name: 'ModuleScript', edits: [edit('', source)] }
  expect(await place.ask('edit_script', create)).toBe('Created game.ReplicatedStorage.Words (+2/-0, ~3 diff lines).')
  expect(await place.ask('edit_script', create)).toMatch(/^Error: game\.ReplicatedStorage\.Words already exists\./)
  expect(await place.studio.source('ReplicatedStorage.Words')).toBe(source)
})

test('a script that the user has emptied is filled', async () => {
  const path = 'ServerScriptService.Bell'
  await place.studio.setSource(path, '')
  expect(await place.ask('edit_script', { target_file: path, edits: [edit('', 'print(1)')] })).toMatch(
    /^Applied 1 edit to game\.ServerScriptService\.Bell \(\+1\/-0, [^\n]*$/,
  )
  expect(await place.studio.source(path)).toBe('print(1)')
  expect(await place.ask('edit_script', { target_file: path, edits: [edit('', 'print(2)')] })).toMatch(
    /^Error: edit 1\/1: old_string must be non-empty/,
  )
})

test('a syntax error never reaches Studio', async () => {
  const edits = [edit('print(speed)', 'print(speed')]
  expect(await place.ask('edit_script', { target_file: DOOR, edits })).toMatch(
    /^Error: this edit introduces SYNTAX errors, so it was NOT applied\. Fix and re-call:\n {2}L2:1 SyntaxError: /,
  )
  expect(await place.studio.source('ServerScriptService.Door')).toContain('print(speed)')
  const code = 'workspace.Name = "Gone"\nif true then'
  expect(await place.ask('execute_luau', { description: 'Rename', code })).toMatch(
    /^Error: Not run: the code has SYNTAX errors\. Fix and re-call:\n {2}L2:1 SyntaxError: /,
  )
})

test('only findings that the edit brought in are reported', async () => {
  vi.stubEnv('LUAU_LSP_FAULT', 'warn')
  const create = { target_file: 'ReplicatedStorage.Odd', class_name: 'ModuleScript', edits: [edit('', 'return 1')] }
  expect(await place.ask('edit_script', create)).toMatch(
    /diff lines\)\.\nNew advisories from this edit \(non-blocking\):\n {2}L1:1 LocalUnused: Again and again$/,
  )
  const change = { target_file: 'ReplicatedStorage.Odd', edits: [edit('1', '2')] }
  expect(await place.ask('edit_script', change)).toMatch(/^Applied 1 edit to .*diff lines\)\.$/)
})

test('an edit that Studio lost is reported', async () => {
  place.studio.faults.tools.multi_edit = { answers: 'Done', times: 1 }
  expect(await place.ask('edit_script', { target_file: DOOR, edits: [edit('local speed', 'speed')] })).toContain(
    'READ-BACK MISMATCH: the script in Studio has 2 lines but the edit should leave 2; first difference at line 1.',
  )
})

test('a script that a game hides which does not stop does not pass for missing', async () => {
  const play = (is_start: boolean) => place.client.call('start_stop_play', { is_start, studio_id: place.studioId })
  await play(true)
  place.studio.faults.tools.start_stop_play = { refuses: 'Busy' }
  const answer = await place.ask('edit_script', { target_file: DOOR, edits: [edit('1', '2')] })
  place.studio.faults.tools.start_stop_play = undefined
  await play(false)
  expect(answer).toMatch(/^Error: Nothing was changed: the game is running in Studio and could not be stopped\./)
})

test('two edits of one script side by side both land', async () => {
  const change = (from: string, to: string) => place.ask('edit_script', { target_file: DOOR, edits: [edit(from, to)] })
  const answers = await Promise.all([
    change('speed = 1', 'speed = 2'),
    change('print(speed)', 'print(speed)\nprint(1)'),
  ])
  expect(answers).toEqual([expect.stringMatching(/lines\)\.$/), expect.stringMatching(/lines\)\.$/)])
  expect(await place.studio.source(DOOR)).toBe('local speed = 2\nprint(speed)\nprint(1)')
})

test('blanks at the end of a path belong to the name when there is such a script', async () => {
  const change = (target_file: string) => place.ask('edit_script', { target_file, edits: [edit('print', 'warn')] })
  await place.studio.setSource(`${DOOR} `, 'print(2)')
  expect(await place.ask('script_search', { keywords: 'door' })).toBe(`Path: ${DOOR}\nPath: ${DOOR} `)
  expect(await change(`${DOOR} `)).toMatch(/^Applied/)
  expect(await change(`${DOOR}  `)).toMatch(/^Applied/)
  const sources = [DOOR, `${DOOR} `].map((path) => place.studio.source(path))
  expect(await Promise.all(sources)).toEqual(['local speed = 1\nwarn(speed)', 'warn(2)'])
  expect(await place.ask('script_read', { target_file: `${DOOR} ` })).toBe('     1→warn(2)')
})

test.each([
  ['speed = 1', /^Applied.*\n\(Play was running, so it was stopped first: .*\)$/s],
  ['speed = 7', /^Error: edit 1\/1: old_string not found.*\n\(Play was running, so it was stopped first: .*\)$/s],
])('a running Play is stopped for an edit of %j, and the result says so once', async (from, expected) => {
  const studioId = await place.client.getActiveStudioId()
  await place.client.call('start_stop_play', { is_start: true, studio_id: studioId })
  const change = (from: string, to: string) => place.ask('edit_script', { target_file: DOOR, edits: [edit(from, to)] })
  expect(await change(from, 'speed = 2')).toMatch(expected)
  expect(await change('print', 'warn')).toMatch(/diff lines\)\.$/)
})
