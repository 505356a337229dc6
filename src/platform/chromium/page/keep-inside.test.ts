import { expect, test } from 'vitest'
import { isBrowserShortcut } from './keep-inside.ts'

test.each([
  ['win32', 'n', ['ctrlKey'], true],
  ['win32', 'v', ['ctrlKey'], false],
  ['win32', 'ArrowLeft', ['altKey'], true],
  // AltGr, with which many keyboards type brackets.
  ['win32', '{', ['ctrlKey', 'altKey'], false],
  ['darwin', 'n', ['metaKey'], true],
  ['darwin', 'i', ['metaKey', 'altKey'], true],
  // These move the caret by a word and to the end of the line.
  ['darwin', 'ArrowLeft', ['altKey'], false],
  ['darwin', 'e', ['ctrlKey'], false],
])('on %s, %s with %j is held back: %s', (platform, key, modifiers, isHeld) => {
  const event = { key, ...Object.fromEntries(modifiers.map((name) => [name, true])) }
  expect(Boolean(isBrowserShortcut(event as KeyboardEvent, platform))).toBe(isHeld)
})
