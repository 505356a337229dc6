import { expect, test } from 'vitest'
import { earlierPlaceKeys } from './place-keys.ts'

test.each([
  ['the first place', 'place:1', 'w1', null, 'No place', ['w1', 'studio:w1']],
  ['the same place again', 'place:1', 'w1', 'place:1', 'Shop', ['w1', 'studio:w1', 'Shop']],
  [
    'a place published just now',
    'place:9',
    'w1',
    'studio:w1',
    'Shop › Lobby',
    ['studio:w1', 'w1', 'studio:w1', 'Shop › Lobby', 'Shop'],
  ],
  ['another place', 'place:2', 'w2', 'place:1', 'Shop', ['w2', 'studio:w2']],
  ['another place in the same window', 'place:2', 'w1', 'place:1', 'Shop', ['w1', 'studio:w1']],
  ['another unpublished place', 'studio:w2', 'w2', 'studio:w1', 'Shop', ['w2']],
  ['a place without a window', 'place:2', '', null, 'No place', []],
])('%s', (_, key, windowId, previousKey, previousName, expected) => {
  expect(earlierPlaceKeys(key, windowId, { key: previousKey, name: previousName })).toEqual(expected)
})
