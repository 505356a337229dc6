import { expect, test } from 'vitest'
import { buildReviewDiffRows, type ReviewDiffRow } from './diff-rows.ts'

const lines = (count: number, changed: Record<number, string> = {}) =>
  Array.from({ length: count }, (_, i) => `${changed[i + 1] ?? `line ${i + 1}`}\n`).join('')

const MARKS = { add: '+', del: '-', same: ' ' }
const short = (row: ReviewDiffRow) => (row.kind === 'gap' ? `… ${row.count}` : `${MARKS[row.kind]}${row.lineNo}`)

test.each<[string, string, string, string[]]>([
  ['12 equal lines', lines(12), lines(12), ['… 12']],
  ['3 equal lines', lines(3), lines(3), [' 1', ' 2', ' 3']],
  ['a new first line of 20', lines(20), lines(20, { 1: 'x' }), ['-1', '+1', ' 2', ' 3', ' 4', '… 16']],
  [
    'changes 7 lines apart',
    lines(9),
    lines(9, { 1: 'x', 9: 'x' }),
    ['-1', '+1', ' 2', ' 3', ' 4', '… 1', ' 6', ' 7', ' 8', '-9', '+9'],
  ],
  [
    'changes 6 lines apart',
    lines(8),
    lines(8, { 1: 'x', 8: 'x' }),
    ['-1', '+1', ' 2', ' 3', ' 4', ' 5', ' 6', ' 7', '-8', '+8'],
  ],
  ['a line taken out', 'a\nb\nc', 'a\nc', [' 1', '-2', ' 2']],
  ['a new script', '', lines(12), Array.from({ length: 12 }, (_, i) => `+${i + 1}`)],
  ['a script in place of blank lines', '\n\n', '\n\na', ['+1', '+2', '+3']],
  ['a line break at the end', 'a\nb', 'a\nb\n', [' 1', '-2', '+2']],
  ['other line ends', 'a\r\nb\r\n', 'a\r\nc\r\n', [' 1', '-2', '+2']],
  ['code behind a comment that a carriage return ends', 'a', 'a\n-- b\rc()', ['-1', '+1', '+2', '+3']],
])('%s', (_, oldSource, newSource, rows) => {
  expect(buildReviewDiffRows(oldSource, newSource).map(short)).toEqual(rows)
})
