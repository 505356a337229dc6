import { expect, test } from 'vitest'
import { isBrowserShortcut } from './keep-inside.ts'

const CODES: Record<string, string> = { м: 'KeyV', к: 'KeyR', ç: 'KeyC' }

test.each([
  ['win32', 'n', ['ctrlKey'], true],
  ['win32', 'v', ['ctrlKey'], false],
  ['win32', 'C', ['ctrlKey', 'shiftKey'], true],
  ['win32', 'Z', ['ctrlKey', 'shiftKey'], false],
  // V and R on a Russian keyboard.
  ['win32', 'м', ['ctrlKey'], false],
  ['win32', 'к', ['ctrlKey'], true],
  ['win32', 'ArrowLeft', ['altKey'], true],
  // AltGr, with which many keyboards type brackets.
  ['win32', '{', ['ctrlKey', 'altKey'], false],
  ['darwin', 'n', ['metaKey'], true],
  ['darwin', 'i', ['metaKey', 'altKey'], true],
  ['darwin', 'ç', ['metaKey', 'altKey'], true],
  // These move the caret by a word and to the end of the line.
  ['darwin', 'ArrowLeft', ['altKey'], false],
  ['darwin', 'e', ['ctrlKey'], false],
])('on %s, %s with %j is held back: %s', (platform, key, modifiers, isHeld) => {
  const event = { key, code: CODES[key] ?? '', ...Object.fromEntries(modifiers.map((name) => [name, true])) }
  expect(Boolean(isBrowserShortcut(event as KeyboardEvent, platform))).toBe(isHeld)
})
