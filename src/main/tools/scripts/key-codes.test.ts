import { expect, test } from 'vitest'
import { newKeyCodes } from './key-codes.ts'

const using = (keys: string) => keys.replace(/\w+/g, 'Enum.KeyCode.$&')

test.each([
  ['', using('E E ButtonR1'), ['E', 'ButtonR1']],
  [using('LeftShift F1'), using('LeftShift F12'), ['F12']],
  ['', using('Unknown W A S D'), ['W', 'A', 'S']],
  ['', 'Enum.KeyCode["E"] enum.keycode.Q Enum.KeyCode. F', []],
])('from "%s" to "%s" the new keys are %j', (oldSource, newSource, keys) => {
  expect(newKeyCodes(oldSource, newSource)).toEqual(keys)
})
