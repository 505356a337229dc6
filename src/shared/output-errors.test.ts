import { expect, test } from 'vitest'
import { isErrorLine } from './output-errors.ts'

const STACK = ['Stack Begin', "Script 'Workspace.Error Handler', Line 3 - function failed", 'Stack End']

test.each([
  ['a thrown text', 'ServerScriptService.Shop:4: The shop is closed'],
  ['a thrown text without a position', 'The shop is closed', ...STACK],
  ['a repeated text', 'The shop is closed', '  [x5 similar lines, identical; repeated]', ...STACK],
  ['a failed assertion', 'assertion failed!', ...STACK],
  ['a failed assertion with a text', 'Nothing was chosen', ...STACK],
  ['a wrong argument', "Workspace.Coin Shop.Main:12: invalid argument #1 to 'ipairs' (table expected, got nil)"],
  ['a missing argument', "ServerScriptService.Shop:2: missing argument #2 to 'insert'"],
  ['a wrong comparison', 'Players.Ann.PlayerGui.Shop (new).Buy:7: invalid order function for sorting'],
  ['a syntax error', "ServerScriptService.Shop:5: Expected identifier when parsing expression, got ')'"],
  ['an unfinished statement', 'Workspace.Script:1: Incomplete statement: expected assignment or a function call'],
  ['an endless loop', 'Workspace.Script:3: Script timeout: exhausted allowed execution time'],
  ['an error about a warning', 'ServerScriptService.Alarm:3: The warning light is missing'],
  ['an error that the game has caught', 'Save: ServerScriptService.Data:9: attempt to index nil with "coins"'],
  ['an error of the engine', 'Failed to load sound rbxassetid://7: Unable to download sound data'],
])('%s is an error', (_, ...lines) => {
  expect(lines.filter(isErrorLine)).toEqual(lines.slice(0, 1))
})

test.each([
  ['a warning with a stack trace', `Infinite yield possible on 'Workspace:WaitForChild("Door")'`, ...STACK],
  ['a time of day', 'Shop opens at 10:30: be there'],
  ['a count', 'Wave 3: 12 zombies'],
  ['what a check found', "[ORVANE_TEST:5fa6-41:server] PASS can't buy without coins"],
])('%s is none', (_, ...lines) => {
  expect(lines.filter(isErrorLine)).toEqual([])
})
