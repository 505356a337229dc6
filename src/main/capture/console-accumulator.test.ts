import { expect, test } from 'vitest'
import { ConsoleAccumulator } from './console-accumulator.ts'

const ticks = (count: number) => Array<string>(count).fill('tick').join('\n')
const TRUNCATED = '[TRUNCATED DUE TO LENGTH LIMIT]\n'

test.each([
  ['the same again', 'a\nb', 'a\nb', '', false],
  ['two more lines', 'a\nb', 'a\nb\nc\nd', 'c\nd', false],
  ['a read without its oldest lines', 'a\nb\nc\nd\ne', `${TRUNCATED}b\nc\nd\ne\nf`, 'f', false],
  ['a cleared window', 'a\nb', 'x\ny', 'x\ny', true],
  [
    'a line between many alike',
    `boot\n${ticks(4)}`,
    `boot\n${ticks(4)}\nFAIL x\n${ticks(4)}`,
    `FAIL x\n${ticks(4)}`,
    false,
  ],
  ['more of the same lines', `boot\n${ticks(4)}`, `boot\n${ticks(9)}`, ticks(5), false],
  ['lines alike without their oldest', `boot\n${ticks(4)}`, `${TRUNCATED}${ticks(9)}\nend`, `${ticks(5)}\nend`, false],
  ['an error between two equal lines', 'opened', 'opened\nError: no key\nopened', 'Error: no key\nopened', false],
  ['a read cut in the middle of a line', 'first\nsecond\nthird', 'cond\nthird\nfourth', 'fourth', false],
  ['a line that ends like the last one', 'first\nthe end', 'end\nnew', 'end\nnew', true],
  ['a last line that was ended', 'a\nb\n', 'a\nb\nc\n', 'c\n', false],
  ['an ended line without anything new', 'a\nb\n', 'a\nb\n', '', false],
  ['the first lines of an empty window', '', 'a\nb\n', 'a\nb\n', true],
  ['a window that stays empty', '', '', '', false],
])('after a first read, %s', (_, first, second, text, gap) => {
  const console = new ConsoleAccumulator()
  console.push(first)
  console.markRead()
  console.push(second)
  expect(console.readNew()).toMatchObject({ text, gap })
  console.push(second)
  expect(console.readNew()).toEqual({ text: '', count: 0, gap: false })
})

test('an empty window holds no line, also at the first read', () => {
  const console = new ConsoleAccumulator()
  console.push('')
  expect(console.readNew()).toEqual({ text: '', count: 0, gap: false })
  console.push('a')
  expect(console.readNew().count).toBe(1)
})

test.each([
  ['marked as cut', `${TRUNCATED}elsewhere`, true],
  ['as long as Studio returns it', 'elsewhere\n'.repeat(1000), true],
  ['of an emptied window', 'elsewhere', false],
])('a read %s that continues nothing', (_, text, isCut) => {
  const console = new ConsoleAccumulator()
  console.push('boot')
  console.push(text)
  expect(console.text().startsWith('(some console output was dropped')).toBe(isCut)
})

test('the history keeps its newest lines and reports when Studio dropped some', () => {
  const console = new ConsoleAccumulator()
  const lines = Array.from({ length: ConsoleAccumulator.MAX_LINES }, (_, index) => `line ${index}`)
  console.push(lines.slice(0, 10).join('\n'))
  console.markRead()
  console.push([...lines, 'last'].join('\n'))
  expect(console.readNew().count).toBe(lines.length + 1 - 10)
  expect(console.text()).toBe([...lines.slice(1), 'last'].join('\n'))

  console.push(`${TRUNCATED}elsewhere`)
  expect(console.text()).toMatch(/^\(some console output was dropped by Studio between polls\)\nline 2\n/)
})
