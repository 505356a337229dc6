import { expect, test } from 'vitest'
import { changedWords, markChanges } from './changed-words.ts'

/** Changed words stand in brackets. */
const marked = (...lines: string[]) => {
  const rows = lines.map((line) => ({
    kind: { '-': 'del', '+': 'add' }[line.charAt(0)] ?? 'same',
    text: line.slice(1),
  }))
  const words = changedWords(rows)
  return rows.map(({ text }, i) =>
    markChanges([{ text: text.slice(0, 4) }, { text: text.slice(4) }], words[i] ?? [])
      .map(({ text, isChanged }) => (isChanged ? `[${text}]` : text))
      .join('')
      .replaceAll('][', ''),
  )
}

test('lines of a block are compared one by one, and only their changed words are marked', () => {
  expect(
    marked(
      ' local door',
      '-door.Size = 4',
      '-door.Color = red',
      '+door.Size = 8',
      '+door.Color = red:Lerp(blue)',
      '+door.Locked = true',
      ' end',
      '-close()',
      '+print("open")',
    ),
  ).toEqual([
    'local door',
    'door.Size = [4]',
    'door.Color = red',
    'door.Size = [8]',
    'door.Color = red[:Lerp(blue)]',
    'door.Locked = true',
    'end',
    'close()',
    'print("open")',
  ])
})
