/*
 * Checks the words for live and finished thoughts at the edges where they change.
 */
import { expect, test } from 'vitest'
import { liveThoughtLabel, thoughtDurationLabel } from './thought-labels.ts'

test.each([
  [1999, 'Thinking', undefined, 'composing'],
  [2000, 'Thinking', 'for 2s', 'composing'],
  [8000, 'Still thinking', 'for 8s', 'composing'],
  [20_000, 'Thinking longer', 'for 20s', 'weaving'],
  [45_000, 'Always thinking', 'for 45s', 'breathing'],
])('a thought that goes on for %i ms', (ms, lead, detail, orb) => {
  // A row whose detail is undefined spreads nothing, so the expected label has no detail.
  expect(liveThoughtLabel(ms)).toEqual({ lead, orb, ...(detail && { detail }) })
})

// A missing duration reads the same as one below two seconds.
test.each([
  [undefined, 'briefly'],
  [1999, 'briefly'],
  [65_000, 'for 1m 5s'],
])('a thought of %s ms took %s', (ms, label) => {
  expect(thoughtDurationLabel(ms)).toBe(label)
})
