import { expect, test } from 'vitest'
import { filterPluginConsoleNoise, selectConsoleLines } from './console-filters.ts'

const stack = (...frames: string[]) => ['Stack Begin', ...frames, 'Stack End']
const PLUGIN = "Script 'cloud_123.Toolbar', Line 4"
const GAME = "Script 'ServerScriptService.Main', Line 2"
const CHAIN = 'Requested module experienced an error while loading'

test.each([
  ['an error of a plugin', ['oops', ...stack(PLUGIN, PLUGIN), 'hello'], 5],
  ['an error that passed through the game', ['oops', ...stack(PLUGIN, GAME), 'hello'], 0],
  ['a plugin whose module failed', ['oops', ...stack(PLUGIN), CHAIN, ...stack(PLUGIN), 'hello'], 8],
  ['a module of the game that failed in a plugin', ['oops', ...stack(PLUGIN), CHAIN, ...stack(GAME), 'hello'], 0],
  ['a call stack of a plugin', ['oops', 'Callstack:', 'cloud_9.Main, line 3', 'cloud_9.Main, line 8', 'hello'], 4],
  ['chatter', ['[Icons] Plugin loaded (2.1)', 'Animation failed to load, assetId: 7', 'hello'], 2],
  ['a game that speaks of plugins', ['My plugin loaded', 'plugin loadedness', 'hello'], 0],
])('%s', (_, lines, hiddenLines) => {
  const text = lines.join('\n')
  const note = `(${hiddenLines} lines of Studio plugin and asset-load noise hidden)`
  const shown = hiddenLines > 0 ? `${lines.slice(hiddenLines).join('\n')}\n${note}` : text
  expect(filterPluginConsoleNoise(text)).toEqual({ text: shown, hiddenLines })
})

const OUTPUT = `Loaded 3 Coins
  with ids
Infinite yield possible on 'x'
Main:2: attempt to index nil
Stack Begin
${GAME}
Stack End
done`

const CRASH = ['Main:2: attempt to index nil', ...stack(GAME)].join('\n')

test('asset errors that are asked for are shown, those of other plugins are not', () => {
  const asset = 'Failed to load animation with sanitized ID rbxassetid://7: Animation failed to load'
  const text = [asset, 'Animation failed in a plugin', ...stack(PLUGIN)].join('\n')
  expect(filterPluginConsoleNoise(text, { keepsAssetErrors: true }).text).toMatch(
    new RegExp(`^${asset}\n\\(4 lines of`),
  )
})

test.each([
  [{}, OUTPUT],
  [{ contains: ' coins ' }, 'Loaded 3 Coins\n  with ids'],
  [{ level: 'error' }, CRASH],
  [{ level: 'warn', lastLines: 4 }, CRASH],
  [{ contains: 'yield', level: 'warn' }, "Infinite yield possible on 'x'"],
  [{ lastLines: 1 }, 'done'],
  [{ lastLines: 500 }, OUTPUT],
  [{ contains: ' Coins', level: 'error' }, '(no output lines contain "Coins" and are errors)'],
  [{ contains: 'done', level: 'warn' }, '(no output lines contain "done" and are warnings or errors)'],
] as const)('lines with %j', (selection, expected) => {
  expect(selectConsoleLines(OUTPUT, selection)).toBe(expected)
})
