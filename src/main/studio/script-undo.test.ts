import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { type AppliedScriptEdit, applyProposedEdit, type EditLink, type ScriptEditRequest } from './script-edits.ts'
import { findRollbackObstacle, rollbackAppliedEdit } from './script-undo.ts'
import { scriptedStudio } from './scripted-studio-fixture.ts'
import { openTestPlace } from './studio-fixture.ts'

const SHOP = 'game.ServerScriptService.Shop'

let place: Awaited<ReturnType<typeof openTestPlace>>
beforeAll(async () => {
  place = await openTestPlace()
})
afterAll(() => place.close())

async function apply(request: ScriptEditRequest, studio = place.client): Promise<AppliedScriptEdit> {
  const written = await applyProposedEdit(studio, { ...request, oldSource: '', newSource: '', diff: '' })
  if (!written.ok) throw new Error(written.error)
  return written.applied
}

const refusal = (why: RegExp) => ({ ok: false, error: expect.stringMatching(why) })

test.each<[string, string, [from: string, to: string][], string, object, string?]>([
  ['written below it', 'a()\nb()', [['a()', 'c()']], 'c()\nb()\nd()', { ok: true }, 'a()\nb()\nd()'],
  [
    'taken the edit back, and its text is a part of the old one',
    'a()\nb()',
    [['a()\nb()', 'b()']],
    'a()\nb()\nd()',
    { ok: true },
  ],
  [
    'taken one of two edits back',
    'a()\nb()',
    [
      ['a()', 'c()'],
      ['b()', 'd()'],
    ],
    'a()\nd()',
    { ok: true },
    'a()\nb()',
  ],
  ['written the new text once more', 'a()', [['a()', 'b()']], 'b()\nb()', refusal(/^rollback aborted — .*ambiguous/)],
  ['deleted the new text, which stands elsewhere too', 'a()\nb()', [['a()', 'b()']], 'b()', refusal(/ambiguous/)],
  ['emptied a script that only lost a line', 'a()\nb()', [['a()\n', '']], '', refusal(/must be non-empty/)],
])('an undo after the user has %s', async (_, source, edits, changed, outcome, left = changed) => {
  await place.studio.setSource(SHOP, source)
  const applied = await apply({
    targetFile: SHOP,
    edits: edits.map(([oldString, newString]) => ({ oldString, newString })),
  })
  await place.studio.setSource(SHOP, changed)
  expect(await rollbackAppliedEdit(place.client, applied)).toEqual(outcome)
  expect(await place.studio.source(SHOP)).toBe(left)
})

test('a new script is deleted only with what the same undo has created in it', async () => {
  const create = (targetFile: string) =>
    apply({ targetFile, edits: [{ oldString: '', newString: 'return 1' }], create: { className: 'ModuleScript' } })
  const bank = await create('game.ServerStorage.Bank')
  const safe = await create('game.ServerStorage.Bank.Safe')
  expect(await findRollbackObstacle(place.client, [bank], [safe.targetFile])).toBeUndefined()

  await place.studio.run('Instance.new("ModuleScript", game.ServerStorage.Bank).Name = "Mine"')
  const error = 'Bank contains Mine, which would be deleted too'
  expect(await findRollbackObstacle(place.client, [bank], [safe.targetFile])).toBe(error)
  expect(await rollbackAppliedEdit(place.client, safe)).toEqual({ ok: true })
  expect(await rollbackAppliedEdit(place.client, bank)).toEqual({ ok: false, error })
  expect(await place.studio.run('return #game.ServerStorage.Bank:GetChildren()')).toBe('1')
})

test('an undo that Studio has made counts although its reply was lost', async () => {
  let source = 'print(1)'
  const link = await scriptedStudio((tool, { edits }) => {
    if (tool === 'script_read') return `     1→${source}`
    if (tool !== 'multi_edit') return 'Current Studio Mode: Edit'
    const [pair] = edits as { old_string: string; new_string: string }[]
    source = source.replace(pair?.old_string ?? '', pair?.new_string ?? '')
    throw new Error('Request timed out')
  })
  onTestFinished(link.close)
  const applied = await apply({ targetFile: SHOP, edits: [{ oldString: '1', newString: '2' }] }, link)
  expect(source).toBe('print(2)')
  expect(await rollbackAppliedEdit(link, applied)).toEqual({ ok: true })
  expect(source).toBe('print(1)')
})

test('edits that Studio shows only a moment later are no mismatch, and an undo takes back all of them', async () => {
  const studio: EditLink = {
    ...place.client,
    call(name, input) {
      if (name === 'multi_edit') place.studio.faults.staleReads = 2
      return place.client.call(name, input)
    },
  }
  const targetFile = 'game.ServerScriptService.Late'
  const made: AppliedScriptEdit[] = []
  for (const [oldString, newString] of [
    ['', 'a()\nb()'],
    ['a()', 'c()'],
    ['b()', 'd()'],
  ] as const) {
    const create = oldString ? undefined : { className: 'Script' }
    const request = { targetFile, edits: [{ oldString, newString }], create, oldSource: '', newSource: '', diff: '' }
    const written = await applyProposedEdit(studio, request)
    if (!written.ok) throw new Error(written.error)
    expect(written.mismatch).toBeUndefined()
    made.unshift(written.applied)
  }
  expect(await place.studio.source(targetFile)).toBe('c()\nd()')
  for (const applied of made) expect(await rollbackAppliedEdit(studio, applied)).toEqual({ ok: true })
  expect(await place.studio.source(targetFile)).toBeUndefined()
})

test('an undo that Studio accepts and does not make is no success', async () => {
  await place.studio.setSource(SHOP, 'a()')
  const applied = await apply({ targetFile: SHOP, edits: [{ oldString: 'a', newString: 'b' }] })
  place.studio.faults.tools.multi_edit = { answers: 'Applied 1 edit', times: 1 }
  expect(await rollbackAppliedEdit(place.client, applied)).toEqual(refusal(/had no effect in Studio/))
  expect(await rollbackAppliedEdit(place.client, applied)).toEqual({ ok: true })
  expect(await place.studio.source(SHOP)).toBe('a()')
})

test("a script that an undo has deleted comes back by the user's Ctrl+Z", async () => {
  const applied = await apply({
    targetFile: 'game.ServerStorage.Gone',
    edits: [{ oldString: '', newString: 'return 1' }],
    create: { className: 'ModuleScript' },
  })
  expect(await rollbackAppliedEdit(place.client, applied)).toEqual({ ok: true })
  expect(await place.studio.run('return game.ServerStorage:FindFirstChild("Gone") == nil')).toBe('true')
  await place.studio.undo()
  expect(await place.studio.source('game.ServerStorage.Gone')).toBe('return 1')
})
