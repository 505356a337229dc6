/*
 * Checks how a flat log is cut into messages, agent turns and plan-mode markers, how unchanged
 * groups are carried over to the next grouping, and what text is copied of a turn. The grouping
 * tests compare short codes instead of whole records, so an expected list reads like the chat
 * itself.
 */
import { expect, test } from 'vitest'
import { call, row } from '../../testing/log-rows-fixture.ts'
import type { LogEntry } from '../log-entry.ts'
import { buildTurnCopyText, groupLogIntoBlocks, reuseSettledBlocks } from './log-groups.ts'

const user = (more = {}) => row('user', 'Go on', more)
const said = (text: string) => row('assistant', text)
const marker = row('plan-mode', 'on')

/**
 * A turn becomes its row count, with `+` when it is continued and `!` when it goes on: two rows
 * before a message sent during the run give `2+`.
 */
const outline = (log: LogEntry[], isAtWork = false) =>
  groupLogIntoBlocks(log, isAtWork).map((group) => {
    if (group.kind !== 'agent') return group.kind
    return `${group.block.length}${group.continued ? '+' : ''}${group.goesOn ? '!' : ''}`
  })

test('the log falls into messages, turns and plan-mode markers', () => {
  const log = [said('a'), user(), said('b'), call('glob'), user({ midRun: true }), said('c'), marker, marker, said('d')]
  expect(outline(log)).toEqual(['1', 'user', '2+', 'user', '1', 'marker', 'marker', '1'])
  expect(outline([], true)).toEqual([])
})

test('a compaction is a turn of its own only when the user asked for it', () => {
  // The automatic compaction counts as a row of the running turn, giving 2 with the answer. The
  // manual one starts a turn although no message stands before it.
  const log = [user(), row('compaction', 'auto'), said('a'), row('compaction', 'manual', { runId: 'run-2' })]
  expect(outline(log, true)).toEqual(['user', '2', '1'])
})

test('a turn at work is there before its first row, and stays the same turn', () => {
  const question = user({ model: 'anthropic/opus' })
  expect(outline([question, marker], true)).toEqual(['user', 'marker', '0'])
  // Both turns name the question they follow, so the turn can be recognised before and after its
  // first row arrives.
  const [, before] = groupLogIntoBlocks([question], true)
  const [, after] = groupLogIntoBlocks([question, said('a')], true)
  expect(before).toMatchObject({ after: question.id, modelId: 'anthropic/opus' })
  expect(after).toMatchObject({ after: question.id, modelId: 'anthropic/opus' })
})

test('a message that joined a run is answered by the model of that run', () => {
  const log = [user({ model: 'anthropic/opus' }), said('a'), user({ midRun: true }), said('b')]
  expect(groupLogIntoBlocks(log)[3]).toMatchObject({ modelId: 'anthropic/opus' })
})

test('only the turn that runs now goes on after a message in between', () => {
  // Called twice below, for a finished run and a current one of the same shape; only the second
  // gets the `!`.
  const inBetween = () => [user(), said('a'), user({ midRun: true }), said('b')]
  expect(outline([...inBetween(), ...inBetween()], true)).toEqual([
    'user',
    '1+',
    'user',
    '1',
    'user',
    '1+!',
    'user',
    '1',
  ])
})

test('only a changed part gets a new record', () => {
  const log = [said('a'), call('glob'), user(), said('b')]
  const before = groupLogIntoBlocks(log)
  const isKept = (next: LogEntry[]) =>
    reuseSettledBlocks(groupLogIntoBlocks(next), before).map((group, i) => group === before[i])
  // Appending `c` changes just the last group. Below, a new row with the same words still renews
  // the first one.
  expect(isKept([...log, said('c')])).toEqual([true, true, false])
  expect(isKept([said('a'), ...log.slice(1)])).toEqual([false, true, true])
})

// Spoken texts win and are joined by a blank line; the trimmed fallback serves a turn that only
// made calls.
test.each([
  [[said('A'), call('glob'), said('B ')], '', 'A\n\nB'],
  [[call('glob')], ' Doors ', 'Doors'],
  [[row('plan', 'T', { planSummary: 'S', planSteps: ['x', 'y'] })], ' ', 'S\n1. x\n2. y'],
  [[row('plan', 'T')], '', 'T'],
  [[call('glob')], ' ', ''],
])('%#: a turn is copied as %j', (block, fallback, text) => {
  expect(buildTurnCopyText(block, fallback)).toBe(text)
})
