import { expect, test } from 'vitest'
import {
  countDiffSigns,
  editDiffPeek,
  isCompactEditAck,
  lineKind,
  stripDiffFileHeaders,
  stripDiffMarker,
} from './diff-text.ts'

test.each([
  ['Applied 1 edit to game.X (+2/-1, ~5 diff lines).', true],
  ['  Created game.X (+20/-0)', true],
  ['Applied 1 edit to game.X', false],
  ['Applied (+2/-1)', false],
  ['Edited game.X (+2/-1)', false],
])('%j is an acknowledgement: %s', (text, is) => {
  expect(isCompactEditAck(text)).toBe(is)
})

const diff = [
  '--- game.Door — edit 1/2',
  '    if x then',
  '- a',
  '+ b',
  '+++c',
  '',
  '',
  '--- game.Door — edit 2/2',
  '+ d',
  '+ ',
].join('\n')

test('a diff without its headers, its first lines and its counts', () => {
  expect(stripDiffFileHeaders(diff)).toBe('    if x then\n- a\n+ b\n+++c\n\n+ d\n+ ')
  expect(editDiffPeek(diff, 3)).toBe('    if x then\n- a\n+ b')
  expect(editDiffPeek(' \n')).toBe('')
  expect(editDiffPeek('--- game.Door\n  a\n  b\n  c\n- d\n+ e\n  f', 3)).toBe('  c\n- d\n+ e')
  expect(countDiffSigns(diff)).toEqual({ added: 4, removed: 1 })
})

test.each([
  ['+ local x', 'add', 'local x'],
  ['+x', 'add', 'x'],
  ['+ ', 'add', ''],
  ['- -- a comment', 'del', '-- a comment'],
  ['--- game.Door', undefined, '--- game.Door'],
  ['+', undefined, '+'],
  ['    same', undefined, '  same'],
])('%j is %s and shows as %j', (line, kind, shown) => {
  expect(lineKind(line)).toBe(kind)
  expect(stripDiffMarker(line, lineKind(line))).toBe(shown)
})
