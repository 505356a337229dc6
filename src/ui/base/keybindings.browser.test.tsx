import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Tesselyn } from '../../bridge/tesselyn.ts'
import {
  bindingFromEvent,
  bindingHint,
  bindingParts,
  globalAccelerator,
  matchesBinding,
  matchesWindowBinding,
  readKeybindings,
  shortcutHint,
  toShellAccelerator,
} from './keybindings.ts'

const on = (platform?: string) => {
  window.tesselyn = platform ? ({ platform } as Tesselyn) : undefined
}
beforeEach(() => localStorage.clear())
afterEach(() => on())

/** "л@K" is the key that writes "л" and has the code of K. */
const press = (keys: string, target?: Element) => {
  const held = keys.split(' ')
  const [key, code = ''] = held.at(-1)?.split('@') ?? []
  const event = new KeyboardEvent('keydown', {
    key: key === 'Space' ? ' ' : key,
    keyCode: code.charCodeAt(0),
    modifierAltGraph: held.includes('AltGr'),
    ctrlKey: held.includes('Ctrl'),
    metaKey: held.includes('Meta'),
    shiftKey: held.includes('Shift'),
    altKey: held.includes('Alt'),
    bubbles: true,
  })
  target?.dispatchEvent(event)
  return event
}

test.each([
  ['win32', 'Ctrl n', 'Mod+N', true],
  ['win32', 'Meta n', 'Mod+N', false],
  ['win32', 'Ctrl Shift n', 'Mod+N', false],
  ['darwin', 'Meta n', 'Mod+N', true],
  ['darwin', 'Ctrl n', 'Mod+N', false],
  ['darwin', 'Meta Ctrl n', 'Mod+N', true],
  ['linux', 'Ctrl k', 'Mod+K', true],
  ['linux', 'Meta k', 'Mod+K', true],
  ['win32', 'Esc', 'Escape', true],
  ['win32', 'Shift Escape', 'Escape', false],
  ['win32', 'Alt k', 'Option+K', true],
  ['win32', 'k', 'Option+K', false],
  ['win32', 'Ctrl +', 'Mod++', true],
  ['win32', 'Ctrl a', 'Mod+', false],
  // The K of a Russian keyboard, also for a binding that was recorded as it writes.
  ['win32', 'Ctrl л@K', 'Mod+K', true],
  ['win32', 'Ctrl л@K', 'Mod+Л', true],
  // On an Arabic one, M with Shift writes an apostrophe, and the browser has no name for the two letters of B.
  ['win32', "Ctrl Shift '@M", 'Mod+Shift+M', true],
  ['win32', 'Ctrl Unidentified@B', 'Mod+B', true],
  // Letters of a Latin layout, here a Turkish one, are what they write.
  ['win32', 'Ctrl ç@B', 'Mod+B', false],
  ['win32', 'AltGr €@E', 'E', false],
])('on %s, %s against %s', (platform, keys, binding, matches) => {
  on(platform)
  expect(matchesBinding(press(keys), binding)).toBe(matches)
})

test.each([
  ['win32', 'Ctrl Shift m', 'Mod+Shift+M'],
  ['win32', 'Ctrl Space', 'Mod+Space'],
  ['win32', 'Ctrl +', 'Mod++'],
  ['darwin', 'Ctrl k', 'K'],
  ['win32', 'Ctrl л@K', 'Mod+K'],
  ['win32', 'Ctrl q@Q', 'Mod+Q'],
  ['win32', 'Shift', undefined],
  ['win32', 'Alt ArrowUp', undefined],
])('on %s, %s is recorded as %s', (platform, keys, binding) => {
  on(platform)
  expect(bindingFromEvent(press(keys))).toBe(binding)
})

test('a binding is shown as the keyboard names its keys', () => {
  on('darwin')
  expect([bindingHint('Mod+N'), bindingHint('Mod+Shift+M'), bindingHint('Escape')]).toEqual(['⌘N', '⌘⇧M', 'Esc'])
  expect(shortcutHint('⌘↵')).toBe('⌘↵')
  on('win32')
  expect(shortcutHint('⌘↵')).toBe('Ctrl ↵')
  expect(bindingParts('Mod+Shift+M')).toEqual(['Ctrl', 'Shift', 'M'])
  expect(bindingHint('Mod++')).toBe('Ctrl++')
  expect(toShellAccelerator('Mod+Enter')).toBe('CommandOrControl+Return')
})

test('only stored bindings of known actions count', () => {
  localStorage.setItem('tesselyn.keybindings', '{"newChat":" Mod+J ","toggleSidebar":" ","bogus":"Mod+X"}')
  expect(readKeybindings()).toMatchObject({ newChat: 'Mod+J', toggleSidebar: 'Mod+B' })
  expect(readKeybindings()).not.toHaveProperty('bogus')
})

test('a key that writes text stays with the field and with other applications', () => {
  const field = document.body.appendChild(document.createElement('textarea'))
  expect(matchesWindowBinding(press('k', field), 'K')).toBe(false)
  expect(matchesWindowBinding(press('k', document.body), 'K')).toBe(true)
  expect(matchesWindowBinding(press('Ctrl k', field), 'Mod+K')).toBe(true)
  expect([globalAccelerator('K'), globalAccelerator('Shift+Space')]).toEqual([null, null])
  expect(globalAccelerator('Mod+Shift+A')).toBe('CommandOrControl+Shift+A')
  field.remove()
})
