import { expect, test } from 'vitest'
import { foldRepeats, truncateTextTail } from './console-text.ts'

const lines = (...text: string[]) => text.join('\n')

test('lines of one shape fold into the first, wherever they stand', () => {
  const log = lines('Loaded item 17', 'Loaded item 18', 'Game is ready now', 'Loaded item 19', 'Loaded item 20')
  expect(foldRepeats(log)).toEqual({
    text: lines(
      'Loaded item 17',
      '  [x4 similar lines, differing only in numbers or ids; last: Loaded item 20]',
      'Game is ready now',
    ),
    folded: 3,
  })
  expect(foldRepeats(lines(...Array(4).fill('Out of stock again'))).text).toBe(
    lines('Out of stock again', '  [x4 similar lines, identical; repeated]'),
  )
})

test.each([
  ['too few', 'Loaded item 1\nLoaded item 2\nLoaded item 3'],
  ['too short', 'tick 1\ntick 2\ntick 3\ntick 4'],
  ['of a call stack', lines(...Array(5).fill("Script 'Workspace.Door', Line 12"))],
  ['indented', lines(...Array(5).fill('  value of the field: nil'))],
])('lines that are %s stay', (_, log) => {
  expect(foldRepeats(log)).toEqual({ text: log, folded: 0 })
})

test('an emoji at the cut of the last line is left out whole: half of one spoils the request to the model', () => {
  const log = lines(...[1, 2, 3, 4].map((round) => `Round ${round}${'!'.repeat(152)}🌳 won`))
  expect(foldRepeats(log).text).toContain(`last: Round 4${'!'.repeat(152)}...]`)
})

test('a long text keeps its newest end, without half an emoji', () => {
  expect(truncateTextTail('abcdef', 6)).toEqual({ text: 'abcdef', truncated: false })
  expect(truncateTextTail('ab🌳ef', 3)).toEqual({
    text: '…[truncated 3 chars; showing most recent 3]\nef',
    truncated: true,
  })
})

test('failed assertions fold only when they are the same', () => {
  const distinct = [1, 2, 3, 4, 5].map((door) => `[ORVANE_TEST:1:server] FAIL door ${door} opens`).join('\n')
  expect(foldRepeats(distinct)).toEqual({ text: distinct, folded: 0 })
  expect(foldRepeats('FAIL the door opens\n'.repeat(5)).folded).toBe(4)
})
