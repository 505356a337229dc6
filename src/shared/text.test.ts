import { expect, test } from 'vitest'
import { cutHead, cutTail } from './text.ts'

test.each([
  ['door', 10, 'door', 'door'],
  ['door', 2, 'do', 'or'],
  ['a😀b', 2, 'a', 'b'],
  ['a😀b', 3, 'a😀', '😀b'],
  ['😀', 0, '', ''],
])('%s cut to %i units', (text, length, head, tail) => {
  expect([cutHead(text, length), cutTail(text, length)]).toEqual([head, tail])
})
