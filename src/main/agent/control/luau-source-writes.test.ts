/*
 * Checks the detector on short Luau snippets, first those that write a source and then lookalikes
 * that do not.
 */
import { expect, test } from 'vitest'
import { writesScriptSource } from './luau-source-writes.ts'

// Rows with an escaped quote or a long string put a real write after the string. If the string
// were taken to end too late, that write would be blanked with it and missed.
test.each([
  ['door.Source = "print()"', true],
  ['door . Source ..= more', true],
  ['door.Source += more', true],
  ['door["Source"] = text', true],
  ["door[ 'Source' ] ..= text", true],
  ['ScriptEditorService:UpdateSourceAsync(door, change)', true],
  ['document.EditTextAsync(document, text)', true],
  ['local note = "a \\" b" door.Source = note', true],
  ['local note = [==[ it says " ]==] door.Source = note', true],
  ['--[[ why ]] door.Source = note', true],
  // The quoted key has to stay readable, so this one is refused although it only prints.
  ['print("door[\'Source\'] = x")', true],
  ['if door.Source == old then print(door.Source) end', false],
  ['door.SourceId = 4', false],
  ['print("door.Source = x")', false],
  ['print([[\ndoor.Source = x\n]])', false],
  ['-- door.Source = x\n--[=[ door["Source"] = x\n ]] ]=]', false],
  ['local new = Instance.new("Script") new.Name = "Door" new.Parent = workspace', false],
])('%s writes a source: %s', (code, writes) => {
  expect(writesScriptSource(code)).toBe(writes)
})
