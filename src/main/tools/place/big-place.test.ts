import { afterAll, beforeAll, expect, test } from 'vitest'
import { openStudioTools } from '../tool-fixture.ts'
import { bigPlace } from './big-place-fixture.ts'

let place: Awaited<ReturnType<typeof openStudioTools>>
beforeAll(async () => {
  place = await openStudioTools(bigPlace)
}, 30_000)
afterAll(() => place.close())

test('the manifest says what it leaves out', async () => {
  const text = await place.ask('project_manifest')
  expect(text.length).toBeLessThanOrEqual(90_000)
  const { scripts, notes } = JSON.parse(text)
  // Studio cuts the list of the first 1,000 scripts at 100,000 characters.
  expect(scripts.count).toBeGreaterThan(800)
  expect(notes).toEqual(['script inventory truncated at the head_limit; narrow with game_tree if needed'])
})

test.each([
  ['workspace/District90/House7/*8', 'game.Workspace.District90.House7.Part8 (Part)'],
  ['**/District99', 'game.Workspace.District99 (Folder)'],
  ['Workspace/**/NeedleInA*', 'game.Workspace.District100.House20.NeedleInAHaystack (Part)'],
])('glob %s finds what lies far behind', async (pattern, expected) => {
  expect(await place.ask('glob', { pattern })).toBe(expected)
})

test('a pattern that fits too much says so', async () => {
  expect(await place.ask('glob', { pattern: 'Workspace/**/Part8', max_results: 1 })).toMatch(
    /Only the first 500 instances under Workspace were scanned, .*Start the pattern with a deeper path \(e\.g\. "Workspace\/Map\/\*\*"\)/,
  )
})

test('the tree shows as many lines as were asked for', async () => {
  const text = await place.ask('game_tree', { head_limit: 300 })
  expect(text.match(/^game\./gm)).toHaveLength(300)
  expect(text).toMatch(/\nResults truncated: .*$/)
})
