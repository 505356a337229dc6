/*
 * Checks the sentences that buildWelcomeHeadlines offers, for each mix of known and unknown first
 * name and place. The table compares how many lines there are and a few filled examples, so a line
 * added to a shared list in headlines.ts changes the counts here.
 */
import { expect, test } from 'vitest'
import { buildWelcomeHeadlines } from './headlines.ts'

test.each([
  ['Ada', 'Corner Shop', 9, ['Fresh start, Ada?', 'Where should we take Corner Shop, Ada?']],
  [undefined, 'Corner Shop', 11, ['Fresh start?', 'Let’s find the next move in Corner Shop.']],
  ['Ada', undefined, 9, ['Morning’s a good time to build, Ada.', 'What’s the idea, Ada?']],
  [undefined, undefined, 9, ['Fresh start?', 'What’s the idea you have?', 'Ready to build something?']],
  ['$& {place}', '$1', 9, ['What does $1 need next, $& {place}?']],
])('greets %s, who has %s open', (firstName, place, count, examples) => {
  // With a name or with neither, 3 lines of the period and 6 others make 9. A place without a name
  // brings 2 more, which makes 11.
  const lines = buildWelcomeHeadlines({ period: 'morning', firstName, place })
  expect(lines).toHaveLength(count)
  // The row with "$&" and "$1" shows that a name or place is put in literally, even if it looks
  // like a replacement pattern or a gap.
  expect(lines).toEqual(expect.arrayContaining(examples))
  expect(new Set(lines).size).toBe(count)
})

test('each time of the day has lines of its own, and the evening greets plainly', () => {
  const first = (firstName?: string) =>
    (['morning', 'afternoon', 'evening'] as const).map((period) => buildWelcomeHeadlines({ period, firstName })[0])
  // Index 0 is the first line of each period, so the order within those lists matters here.
  expect(first()).toEqual(['Fresh start?', 'Still in the flow?', 'Good evening'])
  expect(first('Ada')).toEqual(['Fresh start, Ada?', 'Still in the flow, Ada?', 'Good evening, Ada.'])
})
