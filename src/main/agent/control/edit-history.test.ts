/*
 * Runs the edit history against a fixture Studio whose script texts the tests read and overwrite
 * directly. Before a test starts, the door script is set to `a` and a fresh history is taken. The
 * `edit` helper then changes the script and records the result under a run id, so that a rollback
 * finds both an altered text and an entry for it. Writing to the script map between the two stands
 * for a change by hand.
 */
import { beforeEach, expect, test } from 'vitest'
import { applyProposedEdit, proposeScriptEdit } from '../../studio/script-edits.ts'
import { userControl } from './control-fixture.ts'
import type { EditHistory } from './edit-history.ts'

const DOOR = 'game.Workspace.Door'
let control: Awaited<ReturnType<typeof userControl>>
let history: EditHistory

beforeEach(async () => {
  control = await userControl()
  control.studio.scripts.set(DOOR, 'a')
  history = control.history
})

/**
 * Throws when the edit is refused, since a test that went on without its history entry would check
 * the wrong thing. The place id `w1` is what a later undo compares with the open window.
 */
async function edit(runId: string, oldString: string, newString: string) {
  const { studio } = control.state
  if (!studio) throw new Error('no Studio')
  const planned = await proposeScriptEdit(studio, { targetFile: DOOR, edits: [{ oldString, newString }] })
  const written = planned.ok ? await applyProposedEdit(studio, { ...planned.proposal, placeId: 'w1' }) : planned
  if (!written.ok) throw new Error(written.error)
  history.add(runId, written.applied)
}

const door = () => control.studio.scripts.get(DOOR)

test('edits are taken back newest first', async () => {
  expect(await history.rollbackLastEdit()).toEqual({ ok: false, error: 'no applied edit to roll back' })
  await edit('one', 'a', 'b')
  await edit('two', 'b', 'c')
  await edit('two', 'c', 'd')
  // Both undos start at once but run one after the other in the edit queue. The first turns `d`
  // into `c`, so one entry of run `two` is left for the second, which restores `b`. A run id
  // without entries is no error.
  expect(await Promise.all([history.rollbackLastEdit(), history.rollbackToRuns(['two', 'unknown'])])).toEqual([
    { ok: true },
    { ok: true, rolledBack: 1 },
  ])
  expect(door()).toBe('b')
  expect(await history.rollbackToRuns([])).toEqual({ ok: true, rolledBack: 0 })
  expect(history.isEmpty()).toBe(false)
  expect(await history.rollbackToRuns(['one'])).toEqual({ ok: true, rolledBack: 1 })
  expect([door(), history.isEmpty()]).toEqual(['a', true])
})

test('an undo stops where the script has moved on', async () => {
  // The script goes from `a` to `x y`, `x z` and `w z`. After the change by hand, `w` can still
  // become `x`, but there is no `z` to turn back into `y`, so the undo stops after one edit.
  await edit('one', 'a', 'x y')
  await edit('one', 'y', 'z')
  await edit('one', 'x', 'w')
  control.studio.scripts.set(DOOR, 'w, by hand')
  expect(await history.rollbackToRuns(['one'])).toEqual({
    ok: false,
    rolledBack: 1,
    error: expect.stringMatching(/^stopped after 1 edit\(s\): rollback aborted/),
  })
  expect(door()).toBe('x, by hand')
  // The edit that could not be undone is still known once the script fits again.
  control.studio.scripts.set(DOOR, 'x z')
  expect(await history.rollbackToRuns(['one'])).toEqual({ ok: true, rolledBack: 2 })
  expect(door()).toBe('a')
})

test('before an undo, the scripts that prevent it are named', async () => {
  const { scripts } = control.studio
  const shop = { targetFile: 'game.Workspace.Shop', source: 'sell()', className: 'Script' }
  // Recorded without writing the script, so Shop is absent from Studio at the first check.
  history.add('one', { kind: 'create', ...shop })
  const pair = { old_string: 'sell', new_string: 'buy' }
  const edited = { kind: 'edit' as const, targetFile: shop.targetFile, source: 'buy()', edits: [], sentPairs: [pair] }
  history.add('one', edited)
  await edit('one', 'a', 'b')
  await edit('two', 'b', 'c')

  // The user has deleted the new script: there is nothing to take back in it.
  expect(await history.checkRollback(['one', 'two'])).toEqual({ ok: true })
  scripts.set(shop.targetFile, 'buy()')
  expect(await history.checkRollback(['one', 'two'])).toEqual({ ok: true })
  scripts.set(shop.targetFile, 'buy() -- all of it')
  scripts.set(DOOR, 'by hand')
  // Obstacles are collected per script, not just up to the first. Door comes first because its
  // edits are the newest.
  expect(await history.checkRollback(['one', 'two'])).toEqual({
    ok: false,
    error: 'Nothing was undone: Door was changed since; Shop was changed since',
  })
  expect([door(), scripts.get(shop.targetFile)]).toEqual(['by hand', 'buy() -- all of it'])
  scripts.delete(shop.targetFile)
  scripts.set(DOOR, 'c')
  // In another place the same path is a script of the user's.
  history.add('three', { ...edited, placeId: 'w1' })
  expect(await history.checkRollback(['three'])).toMatchObject({ ok: false })
  // Two entries for Shop and two for Door make four; the entry of run `three` stays.
  expect(await history.rollbackToRuns(['one', 'two'])).toEqual({ ok: true, rolledBack: 4 })
})

test('the next edit does not tell of the game that an undo has stopped', async () => {
  await edit('one', 'a', 'b')
  control.studio.mode = 'Play'
  expect(await history.checkRollback(['one'])).toEqual({ ok: true })
  expect(await history.rollbackToRuns(['one'])).toEqual({ ok: true, rolledBack: 1 })
  // The undo itself has put Studio back in Edit, and the queue wrapper has already taken the note
  // by the time it is asked for here.
  expect([control.studio.mode, control.state.studio?.takePlayStoppedNote()]).toEqual(['Edit', ''])
})

test('nothing is taken back in another place', async () => {
  await edit('one', 'a', 'b')
  control.studio.windows = ['w2']
  expect(await history.rollbackLastEdit()).toEqual({ ok: false, error: expect.stringMatching(/place changed/) })
  expect(door()).toBe('b')
  // Without a link, both calls refuse before they look at an entry, so the error carries no count
  // of edits undone.
  control.state.studio = undefined
  expect(await history.rollbackLastEdit()).toEqual({ ok: false, error: 'not connected' })
  expect(await history.rollbackToRuns(['one'])).toEqual({ ok: false, error: 'not connected', rolledBack: 0 })
})

test('the hundred newest edits can be taken back', async () => {
  // The bound is inclusive: 101 entries are added, one more than the history holds, which pushes
  // out `run-0`.
  for (let i = 0; i <= 100; i += 1) {
    history.add(`run-${i}`, { kind: 'create', targetFile: 'game.Workspace.New', source: '', className: 'Script' })
  }
  expect(await history.rollbackToRuns(['run-0'])).toEqual({ ok: true, rolledBack: 0 })
  expect(await history.rollbackToRuns(['run-1'])).toEqual({ ok: true, rolledBack: 1 })
})
