import { expect, test } from 'vitest'
import { layoutOf, readableRailWidth } from './layout.ts'

const usual = {
  windowWidth: 1280,
  sidebarWidth: 268,
  sidebarCollapsed: false,
  railWidth: 480,
  railOpen: true,
  hasChat: true,
}

test.each([
  ['both have room', {}, { sidebarShows: true, railWidth: 480 }],
  ['both fit closely', { windowWidth: 1100, sidebarWidth: 380 }, { sidebarShows: true, railWidth: 300 }],
  [
    'the sidebar gives way',
    { windowWidth: 1000, sidebarWidth: 380 },
    { sidebarFits: false, sidebarShows: false, railWidth: 480 },
  ],
  ['the rail takes the room', { windowWidth: 1000, sidebarWidth: 380, railWidth: 600 }, { railWidth: 560 }],
  [
    'the rail keeps its least width',
    { windowWidth: 600, sidebarCollapsed: true },
    { railWidth: 280, railFloats: true },
  ],
  ['chat and rail just fit', { windowWidth: 700 }, { railWidth: 280, railFloats: false }],
  ['a closed rail takes none', { windowWidth: 688, railOpen: false }, { sidebarFits: true, sidebarShows: true }],
  ['the chat keeps its least width', { windowWidth: 687, railOpen: false }, { isNarrow: true, sidebarShows: false }],
  ['a rail without a chat takes none', { windowWidth: 688, hasChat: false }, { railShows: false, sidebarShows: true }],
  ['a hidden sidebar still fits', { sidebarCollapsed: true }, { sidebarFits: true, sidebarShows: false }],
])('%s', (_, input, expected) => {
  expect(layoutOf({ ...usual, ...input })).toMatchObject(expected)
})

test('a plan opens wide enough to be read', () => {
  expect([300, 439, 440, 560].map(readableRailWidth)).toEqual([480, 480, 440, 560])
})
