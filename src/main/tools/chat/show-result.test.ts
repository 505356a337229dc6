import { expect, test } from 'vitest'
import { parseShowResultInput } from './show-result.ts'

test('a card takes texts, numbers and missing cells', () => {
  const blocks = [
    { type: 'table', columns: ['Name', 'Price', 'Note'], rows: [['Oak', 12, true, 'more'], ['Fir']] },
    { type: 'swatches', items: [{ label: 'Sky', color: '#ABC' }] },
    { type: 'stats', items: [{ label: 'Parts', value: 42 }] },
  ]
  expect(parseShowResultInput({ title: ' ', blocks })).toEqual({
    ok: true,
    value: {
      blocks: [
        {
          type: 'table',
          columns: ['Name', 'Price', 'Note'],
          rows: [
            ['Oak', '12', 'true'],
            ['Fir', '', ''],
          ],
        },
        { type: 'swatches', items: [{ label: 'Sky', color: '#abc' }] },
        { type: 'stats', items: [{ label: 'Parts', value: '42' }] },
      ],
    },
  })
})

test.each([
  [[], 'blocks must be an array of 1-6 blocks'],
  [['x'], 'blocks[0] must be an object'],
  [[{ type: 'table', columns: [] }], 'blocks[0].columns must have 1-8 names'],
  [[{ type: 'table', columns: [' '], rows: [] }], 'blocks[0].columns must be non-empty strings'],
  [[{ type: 'table', columns: ['a'], rows: [] }], 'blocks[0].rows must have 1-50 rows'],
  [[{ type: 'table', columns: ['a'], rows: [[], 'b'] }], 'blocks[0].rows[1] must be an array'],
  [[{ type: 'swatches' }], 'blocks[0].items must have 1-24 entries'],
  [[{ type: 'swatches', items: [{ color: '#abcd' }] }], 'blocks[0].items[0].color must be a hex color like #1a2b3c'],
  [[{ type: 'stats', items: [{ label: 'a' }] }], 'blocks[0].items[0] needs a label and a value'],
  [[{ type: 'chart' }], 'blocks[0].type must be "table", "swatches" or "stats"'],
])('the blocks %j are refused', (blocks, error) => {
  expect(parseShowResultInput({ blocks })).toEqual({ ok: false, error })
})
