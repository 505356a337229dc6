import { expect, test } from 'vitest'
import { announceTransition } from './announcer.tsx'

const idle = { busy: false, error: false }
const busy = { busy: true, error: false }

test.each([
  ['a run ends', busy, idle, 'Run finished'],
  ['it ends with an error', busy, { busy: false, error: true }, 'Something went wrong'],
  ['it asks', busy, { ...busy, waitLabel: 'Plan mode' }, 'Needs you: Plan mode'],
  ['it still asks the same', { ...busy, waitLabel: 'Plan mode' }, { ...idle, waitLabel: 'Plan mode' }, undefined],
  ['it fails and asks at once', busy, { busy: true, error: true, waitLabel: 'Plan mode' }, 'Something went wrong'],
  ['a run begins', idle, busy, undefined],
])('when %s, a screen reader announces it', (_, before, after, words) => {
  expect(announceTransition(before, after)).toBe(words)
})
