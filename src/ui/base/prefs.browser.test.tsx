/*
 * Checks the stored preferences and the run modes built on them, using the browser's real
 * localStorage. Some tests put raw text into the storage to see how the readers cope with it,
 * others go through the writers to see that listeners and views hear of a change.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import {
  readHideWelcomeName,
  readPref,
  readReasoningEffort,
  readThinkingEnabled,
  reasoningEffortPrefIsSet,
  usePref,
  writeHideWelcomeName,
  writePref,
} from './prefs.ts'
import {
  nextRunMode,
  permissionPolicyOfState,
  permissionPolicyState,
  readDefaultRunModeState,
  runModeOf,
  runModeState,
} from './run-mode.ts'

beforeEach(() => localStorage.clear())

/**
 * Goes round `writePref`, so the text may be broken JSON and no change event is sent.
 */
const store = (key: string, text: string) => localStorage.setItem(`tesselyn.${key}`, text)

test('what cannot be read or written leaves everything as it was', () => {
  store('sidebarWidth', '{broken')
  expect(readPref('sidebarWidth', 268)).toBe(268)

  const told = vi.fn()
  window.addEventListener('tesselyn-pref', told)
  const circle: { self?: unknown } = {}
  circle.self = circle
  // JSON.stringify throws on an object that contains itself, so nothing is stored and nobody is
  // told.
  writePref('sidebarWidth', circle)
  expect(told).not.toHaveBeenCalled()
  writePref('sidebarWidth', 300)
  expect(told.mock.calls.map(([event]) => event.detail)).toEqual([{ key: 'sidebarWidth' }])
  window.removeEventListener('tesselyn-pref', told)
})

test('odd stored values read as what they most likely mean', () => {
  store('reasoningEffort', 'not json')
  store('thinkingEnabled', '"false"')
  store('hideWelcomeName', '1')
  // Text that cannot be parsed reads as the default effort, yet it still counts as set because the
  // key exists.
  expect([readReasoningEffort(), reasoningEffortPrefIsSet()]).toEqual(['medium', true])
  // The string "false" is not the boolean, so thinking stays on; likewise 1 is not true, so the
  // name stays shown.
  expect([readThinkingEnabled(), readHideWelcomeName()]).toEqual([true, false])
})

test('a view follows its preference', async () => {
  const { result, act } = await renderHook(() => usePref('hideWelcomeName', readHideWelcomeName))
  expect(result.current).toBe(false)
  await act(() => writeHideWelcomeName(true))
  expect(result.current).toBe(true)
})

// Stored kinds come back in the fixed order of PERMISSION_KINDS, without duplicates or unknown
// ones. An `allowAll` of "yes" is not true and so allows nothing more, while a real true fills in
// all the kinds.
test.each([
  ['null', { kinds: [], allowAll: false }, 'ask'],
  ['{"kinds":["edit"]}', { kinds: ['edit'], allowAll: false }, 'edits'],
  [
    '{"kinds":["asset","edit","edit","bogus"],"allowAll":"yes"}',
    { kinds: ['edit', 'asset'], allowAll: false },
    'custom',
  ],
  ['{"kinds":[],"allowAll":true}', { kinds: ['edit', 'execute', 'asset'], allowAll: true }, 'all'],
])('the stored run mode %s', (text, state, mode) => {
  store('defaultRunMode', text)
  expect(readDefaultRunModeState()).toEqual(state)
  expect(runModeOf(readDefaultRunModeState())).toBe(mode)
})

test('after "Run everything" is turned off, every change asks again', () => {
  const commands = { kinds: ['execute' as const], allowAll: false }
  // Leaving 'all' must not keep its three kinds, or everything would still be allowed one by one.
  expect(permissionPolicyState('allowlist', runModeState('all'))).toEqual({ kinds: [], allowAll: false })
  expect(permissionPolicyState('allowlist', commands)).toEqual(commands)
  expect(permissionPolicyOfState(permissionPolicyState('run-everything', commands))).toBe('run-everything')
  expect((['ask', 'edits', 'custom', 'all'] as const).map(nextRunMode)).toEqual(['all', 'all', 'all', 'ask'])
})
