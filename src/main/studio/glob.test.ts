import { expect, test } from 'vitest'
import { pathMatchesGlob } from './glob.ts'

test.each([
  ['game.Workspace.OakTree', 'Workspace/*Tree', true],
  ['game.Workspace.Forest.OakTree', 'Workspace/*Tree', false],
  ['game.Workspace.OakTree', 'Workspace/**/*Tree', true],
  ['game.Workspace.Forest.OakTree', 'game.workspace.**.*tree', true],
  ['game.ServerScriptService.GameManager', 'ServerScriptService.*Manager', true],
  ['Workspace.Forest.OakTree', '**/*/OakTree', true],
  ['Forest.OakTree', '**/*/*/OakTree', false],
  [`Workspace${'.Tree'.repeat(40)}`, `${'**/'.repeat(12)}*Door*`, false],
  [`Workspace.${'a'.repeat(90)}`, `Workspace/${'*a'.repeat(20)}b`, false],
  ['Workspace.Door (1)', 'Workspace/Door (?)', true],
  ['Workspace.DoorX1X', 'Workspace/Door (?)', false],
])('%s matches %s: %s', (path, pattern, matches) => {
  expect(pathMatchesGlob(path, pattern)).toBe(matches)
})
