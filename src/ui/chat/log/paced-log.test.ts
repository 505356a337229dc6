import { expect, test } from 'vitest'
import type { LogEntry, LogKind } from '../../transcript/log-entry.ts'
import { nextRevealCount } from './paced-log.ts'

const rows = (kind: LogKind, count: number) =>
  Array.from({ length: count }, (_, i): LogEntry => ({ id: `${kind} ${i}`, kind, text: '', createdAt: i }))
const said = rows('assistant', 1)

test.each([
  ['words show at once, with all before them', [...rows('tool-call', 5), ...said], 2, false, 6],
  ['work waits for its step', [...said, ...rows('tool-call', 5)], 1, false, 1],
  ['a step shows one row', [...said, ...rows('tool-result', 40)], 1, true, 2],
  ['and two when many wait', [...said, ...rows('thinking', 41)], 1, true, 3],
  ['a great backlog holds even words', [...rows('tool-call', 61), ...said], 1, false, 1],
  ['and comes in step by step', [...rows('tool-call', 61), ...said], 1, true, 3],
  ['a shorter log shows as a whole', said, 5, false, 1],
] as const)('%s', (_, log, revealed, isStep, shown) => {
  expect(nextRevealCount(log, revealed, isStep)).toBe(shown)
})
