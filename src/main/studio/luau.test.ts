import { LuauState } from 'luau-web'
import { beforeAll, expect, test } from 'vitest'
import {
  blankComments,
  blankCommentsAndStrings,
  longBracket,
  luauString,
  markerBody,
  num,
  parseLuauJson,
  returnedString,
} from './luau.ts'

let evaluate: (expression: string) => Promise<unknown>

beforeAll(async () => {
  const luau = await LuauState.createAsync()
  evaluate = async (expression) => (await luau.loadstring(`return ${expression}`, 'test', true)())[0]
})

test.each([
  'say "hi" \\ back',
  'Windows\r\nline ends\n',
  '\nfirst line empty',
  'ends like a bracket ]=',
  'closes ]=] and ]==]',
  '\u0000 1\u00017\u007f',
  'ünï 🌳',
])('Luau reads back exactly the text %j', async (text) => {
  expect(await evaluate(luauString(text))).toBe(text)
  expect(await evaluate(longBracket(text))).toBe(text)
})

test.each([
  [0.123456, '0.12346'],
  [2, '2'],
  [-0.000004, '0'],
  [0.00001, '0.00001'],
])('the number %d is written %s', (value, text) => {
  expect(num(value)).toBe(text)
})

test.each([
  ['@@ORVANE_CLIP OK 1.5\n@@ORVANE_CLIP OK 2', 'OK 1.5'],
  ['"caption @@ORVANE_CLIP OK 1.5"', 'OK 1.5'],
  ['"first\\n@@ORVANE_CLIP ERR \\"x\\""', 'ERR "x"'],
  ['nothing', undefined],
])('the answer behind the marker in %j', (reply, body) => {
  expect(markerBody(reply, '@@ORVANE_CLIP ')).toBe(body)
})

test('a returned string comes plain or as a quoted literal', () => {
  expect(returnedString('a "b"\n')).toBe('a "b"\n')
  expect(returnedString(' "a\\n\\"b\\"" ')).toBe('a\n"b"')
  expect(returnedString('"not \\x JSON"')).toBe('not \\x JSON')
})

test.each([
  ['Result: {"ok":true}\nDone', { ok: true, value: { ok: true } }],
  ['"{\\"ok\\":true}"', { ok: true, value: { ok: true } }],
  ['nil', { ok: false, error: 'Studio returned no result: nil' }],
  ['{oops}', { ok: false, error: 'Studio returned unreadable output: {oops}' }],
])('the table in the reply %j', (reply, expected) => {
  expect(parseLuauJson(reply)).toEqual(expected)
})

test.each([
  ['a = 1 -- b\nc', 'a = 1     \nc', 'a = 1     \nc'],
  ['-- a\rb = 1', '    \rb = 1', '    \rb = 1'],
  ['--[==[ x ]] \n ]==] y', '            \n      y', '            \n      y'],
  ['s = "a\\"--b" -- c', 's = "a\\"--b"     ', 's = "      "     '],
  ['[[ --\n ]] x', '[[ --\n ]] x', '     \n    x'],
  ["f'open\nx.y", "f'open\nx.y", "f'    \nx.y"],
])('comments and strings of %j turn into blanks', (code, withoutComments, withoutStrings) => {
  expect(blankComments(code)).toBe(withoutComments)
  expect(blankCommentsAndStrings(code)).toBe(withoutStrings)
})
