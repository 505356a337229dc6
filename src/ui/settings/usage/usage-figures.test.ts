/*
 * Pins down the rounding, grouping and naming of the usage figures at the values where they
 * change.
 */
import { expect, test } from 'vitest'
import { activityRows, formatTime, groupModels, modelColor, modelLabel, niceMax } from './usage-figures.ts'

test('times are rounded to minutes', () => {
  // 29 seconds round to no minute but are not nothing, and 59.5 minutes round up to a full hour.
  const seconds = [0, 29, 30, 90, 59.5 * 60, 90 * 60]
  expect(seconds.map((s) => formatTime(s * 1000))).toEqual(['0m', '<1m', '1m', '2m', '1h', '1h 30m'])
})

test('an axis ends at 1, 2 or 5 times a power of ten', () => {
  expect([0, 1, 2, 3, 6, 12, 51, 100, 101, 1000].map(niceMax)).toEqual([1, 1, 2, 5, 10, 20, 100, 100, 200, 1000])
})

test('named models keep their order, and all others are summed last', () => {
  // x and y are not named, so their 1 and 4 become "Other 5". The named id without counts leaves
  // no entry.
  const counts = Object.entries({ x: 1, b: 2, a: 3, y: 4 }).map(([id, count]) => ({ id: `maker/${id}`, count }))
  const grouped = groupModels(counts, ['maker/a', 'maker/unused', 'maker/b'])
  expect(grouped.map(({ id, count }) => `${modelLabel(id)} ${count}`)).toEqual(['a 3', 'b 2', 'Other 5'])
  // The text hashes to 96354, which leaves 6 when divided by 7: the last fallback colour.
  expect(modelColor('abc')).toBe('#9bc866')
})

test('tools with one noun are one row, and tools without a noun are none', () => {
  // `constructor` is a property of every plain object, so a lookup in one would wrongly find
  // something.
  const counts = { glob: 9, edit_script: 4, script_grep: 3, script_search: 2, constructor: 2, playtest: 1 }
  expect(activityRows({ tools: Object.entries(counts).map(([name, count]) => ({ name, count })) })).toEqual([
    { label: 'code searches', count: 5 },
    { label: 'script edits', count: 4 },
    { label: 'playtest', count: 1 },
  ])
})
