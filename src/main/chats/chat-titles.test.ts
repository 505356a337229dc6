import { expect, test } from 'vitest'
import { provisionalChatTitle, sanitizeModelTitle } from './chat-titles.ts'

test.each([
  ['  Make\n a   door ', 'Make a door'],
  ['x'.repeat(56), 'x'.repeat(56)],
  ['x'.repeat(57), `${'x'.repeat(56)}…`],
  [`${'x'.repeat(55)}😀`, `${'x'.repeat(55)}…`],
  [' \n ', 'Image'],
  ['See the attached image(s).', 'Image'],
  ['Build <plan_ref id="p1" title="Tom &amp; &lt;Jerry&gt; &amp;lt;"/>now', 'Build Tom & <Jerry> &lt; now'],
  ['Build <plan_ref title="Door" id="p1"/>', 'Build <plan_ref title="Door" id="p1"/>'],
])('a first message %j titles its chat', (text, title) => {
  expect(provisionalChatTitle(text)).toBe(title)
})

test.each([
  ['"A Door That Opens."', 'A Door That Opens'],
  ['“A Door”', 'A Door'],
  ['A\r\n  door?!', 'A door'],
  ['New Chat!', undefined],
  ['"x"', undefined],
  ['', undefined],
  [`${'a'.repeat(30)} ${'b'.repeat(29)}`, 'a'.repeat(30)],
  [`${'a'.repeat(10)} ${'b'.repeat(49)}`, `${'a'.repeat(10)} ${'b'.repeat(37)}`],
])('a model answers %j', (answer, title) => {
  expect(sanitizeModelTitle(answer)).toBe(title)
})
