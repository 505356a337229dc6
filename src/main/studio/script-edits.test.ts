import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { noFaults } from '../../../stand-ins/studio/faults.ts'
import { type Studio, startStudio } from '../../../stand-ins/studio/start-studio.ts'
import type { ScriptEditOp } from '../../shared/reviews.ts'
import { createStudioClient, type StudioClient } from './client.ts'
import {
  type AppliedScriptEdit,
  applyProposedEdit,
  type CommitGuard,
  diffLineStats,
  proposeScriptEdit,
  readBackNote,
  type ScriptEditRequest,
} from './script-edits.ts'
import { rollbackAppliedEdit } from './script-undo.ts'
import { scriptedStudio } from './scripted-studio-fixture.ts'
import { openTestPlace } from './studio-fixture.ts'

const TARGET = 'game.ServerScriptService.Shop'

let studio: Studio
let client: StudioClient

beforeAll(async () => {
  studio = await startStudio()
  client = createStudioClient({ command: studio.program })
  await client.connect()
  await studio.run('Instance.new("Folder", game.ServerStorage).Name = "v1.2"')
  await client.call('multi_edit', {
    file_path: TARGET,
    className: 'Script',
    edits: [{ old_string: '', new_string: '-' }],
  })
})
afterAll(async () => {
  await client.close()
  await studio.close()
})
afterEach(() => {
  Object.assign(studio.faults, noFaults())
  vi.unstubAllEnvs()
})

async function propose(request: Partial<ScriptEditRequest>) {
  const planned = await proposeScriptEdit(client, { targetFile: TARGET, edits: [], ...request })
  if (!planned.ok) throw new Error(planned.error)
  return planned.proposal
}

async function apply(request: Partial<ScriptEditRequest>): Promise<AppliedScriptEdit> {
  const written = await applyProposedEdit(client, await propose(request))
  if (!written.ok) throw new Error(written.error)
  return written.applied
}

const replace = (oldString: string, newString: string): ScriptEditOp => ({ oldString, newString })
const replaceAll = (oldString: string, newString: string): ScriptEditOp => ({ oldString, newString, replaceAll: true })

test.each([
  ['tabs and Windows line ends', '\tlocal a = 1\r\n\tprint(a)\r\n', [replace('a = 1\r\n\t', 'a = 2\r\n\t')]],
  ['an emoji and no last line end', 'print("🌳")\nprint("🌲")', [replace('"🌲")', '"🌲🌳")')]],
  ['edits that build on each other', 'local a = 1\n', [replace('1', '12'), replace('12', '$& 3'), replace('& 3', '3')]],
  ['every occurrence', 'a = 1\nb = 1\na = 1\n\na = 1', [replaceAll('1', '2'), replaceAll('a', 'aa')]],
  ['every occurrence on one line', 'print(🌳,🌳,🌳)', [replaceAll('🌳', '🌳🌳')]],
  ['thousands of occurrences', 'coins = coins + 1\n'.repeat(5000), [replaceAll('coins', 'gems')]],
  ['occurrences that vanish', 'x()\ny()\nx()\nx()\ny()', [replaceAll('x()\n', '')]],
  ['one that already stood elsewhere', 'x = 1\ny = 2\nx = 1', [replaceAll('x = 1', 'y = 2')]],
  ['several steps that fill the script', '', [replace('', 'x = 1'), replace('1', '2')]],
  ['several steps that empty the script', 'x = 1', [replace('1', '2'), replace('x = 2', '')]],
])('an edit with %s is written as planned and undone byte for byte', async (_, source, edits) => {
  for (const repeatedText of ['refused', 'first'] as const) {
    studio.faults.repeatedText = repeatedText
    await studio.setSource(TARGET, source)
    const { newSource } = await propose({ edits })
    const applied = await apply({ edits })
    expect(await studio.source(TARGET)).toBe(newSource)
    expect(await readBackNote(client, TARGET, newSource)).toBe('')
    expect(await rollbackAppliedEdit(client, applied)).toEqual({ ok: true })
    expect(await studio.source(TARGET)).toBe(source)
  }
})

test.each(['StarterGui.Menu', 'ServerStorage.v1.2.Menu'])('a new script %s comes and goes', async (targetFile) => {
  const request = {
    targetFile,
    edits: [replace('', 'print("🌳")')],
    create: { className: 'LocalScript' },
  }
  const applied = await apply(request)
  expect(await studio.source(targetFile)).toBe('print("🌳")')
  await expect(propose(request)).rejects.toThrow(`game.${targetFile} already exists.`)
  await studio.setSource(targetFile, 'print("🌳")\n-- by the user')
  expect(await rollbackAppliedEdit(client, applied)).toEqual({ ok: false, error: 'Menu was changed since' })
  expect(await studio.source(targetFile)).toContain('-- by the user')
  await studio.setSource(targetFile, 'print("🌳")\r\n')
  expect(await rollbackAppliedEdit(client, applied)).toEqual({ ok: true })
  expect(await rollbackAppliedEdit(client, applied)).toEqual({ ok: true })
  expect(await studio.source(targetFile)).toBeUndefined()
})

test.each<[string, string, Partial<ScriptEditRequest>]>([
  ['outside the game', '"CoreGui.X" is outside that scope.', { targetFile: 'CoreGui.X' }],
  ['of nothing', 'at least one {old_string, new_string} pair.', {}],
  ['of a missing script', 'If you meant to CREATE it', { targetFile: 'Workspace.Nowhere', edits: [replace('a', 'b')] }],
  ['whose second half fails', 'No edit from this call was applied;', { edits: [replace('a', 'b'), replace('c', 'd')] }],
  [
    'that creates nothing',
    'new_string must be non-empty',
    { edits: [replace('', '')], create: { className: 'Script' } },
  ],
  [
    'that creates from an old text',
    'exactly one edit',
    { edits: [replace('a', 'b')], create: { className: 'Script' } },
  ],
])('an edit %s is refused', async (_, error, request) => {
  await studio.setSource(TARGET, 'a')
  await expect(propose(request)).rejects.toThrow(error)
  expect(await studio.source(TARGET)).toBe('a')
})

test('an edit is written only while its run may still change the place', async () => {
  await studio.setSource(TARGET, 'local a = 1')
  const proposal = await propose({ edits: [replace('1', '2')] })
  const answers = [undefined, 'Run stopped']
  const guard: CommitGuard = () => answers.shift()
  expect(await applyProposedEdit(client, proposal, guard)).toEqual({ ok: false, error: 'Run stopped' })
  await studio.setSource(TARGET, 'local a = 3')
  expect(await applyProposedEdit(client, proposal)).toMatchObject({
    error: expect.stringMatching(/^apply aborted — edit 1\/1/),
  })
  expect(await studio.source(TARGET)).toBe('local a = 3')
})

test('a syntax error never reaches Studio', async () => {
  vi.stubEnv('TESSELYN_LUAU_LSP_DIR', join(import.meta.dirname, '../../../stand-ins/luau-lsp'))
  await studio.setSource(TARGET, 'local a = 1')
  await expect(apply({ edits: [replace('1', '= 1')] })).rejects.toThrow(
    'apply blocked — the edited script has syntax errors:\n  L1:1 SyntaxError: Expected identifier',
  )
  expect(await studio.source(TARGET)).toBe('local a = 1')
})

test('a script that does not hold what the edit should have left is reported', async () => {
  await studio.setSource(TARGET, 'a\r\nb\r\n\r\n')
  expect(await readBackNote(client, TARGET, 'a\nb')).toBe('')
  expect(await readBackNote(client, TARGET, 'a\nc\nd')).toBe(
    '\nREAD-BACK MISMATCH: the script in Studio has 2 lines but the edit should leave 3; first difference at line 2. Read the script before claiming this edit worked.',
  )
  expect(diffLineStats('a\nb\n', 'a\nc\nd\n')).toEqual({ added: 2, removed: 1 })
})

test('a script that is too long for one reply is edited near its end', async () => {
  const lines = Array.from({ length: 9000 }, (_, index) => `local line${index} = "🌳"`)
  const place = await openTestPlace(
    { scripts: [{ path: 'ServerScriptService.Long', className: 'Script', source: lines.join('\n') }] },
    'current',
  )
  onTestFinished(place.close)
  const targetFile = 'game.ServerScriptService.Long'
  const planned = await proposeScriptEdit(place.client, { targetFile, edits: [replace('line8999 = "🌳"', 'last = 1')] })
  if (!planned.ok) throw new Error(planned.error)
  const expected = [...lines.slice(0, -1), 'local last = 1'].join('\n')
  expect(planned.proposal.newSource).toBe(expected)
  expect(await applyProposedEdit(place.client, planned.proposal)).toMatchObject({ ok: true })
  expect(await place.studio.source(targetFile)).toBe(expected)
  expect(await readBackNote(place.client, targetFile, expected)).toBe('')
  expect(await readBackNote(place.client, targetFile, `${expected}\nprint(last)`)).toContain('has 9000 lines')
})

const MADE = { ok: true, applied: { kind: 'edit' } }
test.each([
  ['Request timed out', 'print(2)', MADE],
  ['Request timed out', 'print(1)', { ok: false, error: expect.stringContaining('multi_edit failed') }],
  ['Network action multi_edit failed - Target is not reachable', 'print(2)', MADE],
])('an edit that is answered with "%s" and leaves %s', async (problem, left, outcome) => {
  let source = 'print(1)'
  const link = await scriptedStudio((tool) => {
    if (tool === 'script_read') return `     1→${source}`
    if (tool !== 'multi_edit') return 'Current Studio Mode: Edit'
    source = left
    throw new Error(problem)
  })
  onTestFinished(link.close)
  const planned = await proposeScriptEdit(link, { targetFile: TARGET, edits: [replace('1', '2')] })
  if (!planned.ok) throw new Error(planned.error)
  expect(await applyProposedEdit(link, planned.proposal)).toMatchObject(outcome)
})
