import { expect, test } from 'vitest'
import { call, row } from '../../testing/log-rows.ts'
import { buildTurnCopyText, groupLogIntoBlocks, reuseSettledBlocks } from './log-groups.ts'

const user = (more = {}) => row('user', 'Go on', more)
const said = (text: string) => row('assistant', text)
const marker = row('plan-mode', 'on')

test('the log falls into messages, turns and plan-mode markers', () => {
  const log = [said('a'), user(), said('b'), call('glob'), user({ midRun: true }), said('c'), marker, marker, said('d')]
  const groups = groupLogIntoBlocks(log)
  expect(groups.map((group) => (group.kind === 'agent' ? group.block.length : group.kind))).toEqual([
    1,
    'user',
    2,
    'user',
    1,
    'marker',
    'marker',
    1,
  ])
  expect(groups.filter((group) => group.kind === 'agent')).toMatchObject([
    { blockStart: 0, continued: false },
    { blockStart: 2, continued: true },
    { blockStart: 5, continued: false },
    { blockStart: 8, continued: false },
  ])
  expect(groupLogIntoBlocks([])).toEqual([])
})

test('only a changed block gets a new list', () => {
  const log = [said('a'), call('glob'), user(), said('b')]
  const before = groupLogIntoBlocks(log)
  const blocksAfter = (next: typeof log) =>
    reuseSettledBlocks(groupLogIntoBlocks(next), before).map((group, i) => {
      const old = before[i]
      return group.kind === 'agent' && old?.kind === 'agent' && group.block === old.block
    })
  expect(blocksAfter([...log, said('c')])).toEqual([true, false, false])
  expect(blocksAfter([said('a'), ...log.slice(1)])).toEqual([false, false, true])
})

test.each([
  [[said('A'), call('glob'), said('B ')], '', 'A\n\nB'],
  [[call('glob')], ' Doors ', 'Doors'],
  [[row('plan', 'T', { planSummary: 'S', planSteps: ['x', 'y'] })], ' ', 'S\n1. x\n2. y'],
  [[row('plan', 'T')], '', 'T'],
  [[call('glob')], ' ', ''],
])('%#: a turn is copied as %j', (block, fallback, text) => {
  expect(buildTurnCopyText(block, fallback)).toBe(text)
})
