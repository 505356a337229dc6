/*
 * Checks the text that look_game returns when the web services behind it are replaced by scripted
 * ones. Each test opens its own web, so scripted answers do not carry over to the next. The tests
 * follow the tool's path: from an id, link, chart or words to one game, then to its card, or to a
 * list when the words fit several games.
 */
import { expect, test } from 'vitest'
import { openWebTools } from '../web-tools-fixture.ts'

// The doubled space in the query must not matter. The 91% is the share of likes in all votes:
// 910000 of 910000 + 90000.
test('a card shows the public facts and the pictures of a game', async () => {
  const { ask } = await openWebTools()
  expect((await ask('look_game', { query: 'pet  harbor' })).split('\n')).toEqual([
    '🐾 Pet Harbor [UPDATE] · Harbor Games (verified) Group · universe 9001 · place 10009001',
    'playing 84120 · visits 84120000 · favorites 841200 · likes 910000/90000 (91%)',
    'genre Simulation / All · maxPlayers 12 · updated 2025-06-14',
    'https://www.roblox.com/games/10009001',
    'description: Welcome to 🐾 Pet Harbor [UPDATE]! Play with your friends.',
    'Public stats only (CCU, visits, favorites, votes). Not Creator Hub analytics (DAU, retention, revenue).',
    'Icon of 🐾 Pet Harbor [UPDATE]:',
    '<image>',
    'Thumbnail of 🐾 Pet Harbor [UPDATE]:',
    '<image>',
  ])
})

test('a card does without all but the details, and a model without vision causes no download', async () => {
  const { web, ask } = await openWebTools({ caps: { vision: false } })
  // Gives a place and a description but no name, creator or genre. The 801 characters are one more
  // than a card shows, so it is cut to 800 and an ellipsis.
  web.script('games.roblox.com/v1/games', [{ body: { data: [{ rootPlaceId: 5, description: 'x'.repeat(801) }] } }])
  // Without votes there is no share to work out, so the card shows 0/0 and no percentage.
  web.script('games.roblox.com/v1/games/votes', [{ body: { data: [{ upVotes: 0, downVotes: 0 }] } }])
  // A failed request for favorites costs the card that one figure and nothing else.
  web.script('games.roblox.com/v1/games/9001/favorites/count', [{ fault: 'resets' }])
  expect((await ask('look_game', { universe_id: 9001 })).split('\n').slice(0, -1)).toEqual([
    'Universe 9001 · unknown · universe 9001 · place 5',
    'playing 0 · visits 0 · likes 0/0',
    'https://www.roblox.com/games/5',
    `description: ${'x'.repeat(800)}…`,
  ])
  // The pictures come from this host, so its absence shows that they were not even requested.
  expect(web.requests.map(({ host }) => host)).not.toContain('tr.rbxcdn.com')
})

test('lists leave out the games that paid for their place', async () => {
  const { ask } = await openWebTools()
  // Several games fit, so the tool picks none and lists the ids needed for a second call.
  expect(await ask('look_game', { query: 'tycoon' })).toBe(
    `Ambiguous search for "tycoon". Call look_game again with universe_id (or place_id / url) for one of:
1. "Bakery Tycoon" · universe 9003 · place 10009003 · playing 12300
2. "Castle Tycoon" · universe 9004 · place 10009004 · playing 4800`,
  )
  expect((await ask('look_game', { chart: 'up_and_coming' })).split('\n').slice(0, 2)).toEqual([
    'Roblox Discover — Up-and-Coming (chart=up_and_coming, top 4):',
    '1. "🐾 Pet Harbor [UPDATE]" · Simulation · playing 84120 · 91% likes · universe 9001',
  ])
})

// The first two rows show which input wins: universe_id over a url, and place_id over a chart. A
// link may have capitals, a subdomain and a language in its path, and a bare number counts as a
// place id, but a host that merely begins with roblox.com is refused. Words that ask for what is
// popular or rising lead to a chart instead of a search.
test.each([
  [{ url: 'https://evil.example/games/1', universe_id: 9002 }, 'Lava Tower Climb ·'],
  [{ place_id: 10009003, chart: 'playing' }, 'Bakery Tycoon ·'],
  [{ url: 'https://WEB.roblox.com/de/games/10009004/Castle?x=1' }, 'Castle Tycoon ·'],
  [{ url: '10009004' }, 'Castle Tycoon ·'],
  [{ url: 'https://roblox.com.evil.example/games/10009004' }, 'Error: url must be a roblox.com/games/{placeId}/… link'],
  [{ place_id: 5 }, 'Error: no universe for place 5'],
  [{ query: 'zzzz' }, 'Error: no experiences found for "zzzz"'],
  [{ query: 'Top_Trending Games' }, '(chart=trending,'],
  [{ query: 'trending inspiration' }, '(chart=trending,'],
  [{ query: 'popular game ideas' }, '(chart=playing,'],
  [{ query: 'rising' }, '(chart=up_and_coming,'],
  [{}, 'Error: look_game needs chart, query, url, place_id, or universe_id.'],
])('%j is understood', async (input, text) => {
  const { ask } = await openWebTools({ caps: { vision: false } })
  expect((await ask('look_game', input)).split('\n')[0]).toContain(text)
})

// Emoji, bracketed tags, capitals and punctuation do not count when names are compared. If the
// first hit equals the query it is taken, even when a later one does too. In the last row two
// equal names stand behind a different one, which stays ambiguous.
test.each([
  ['lighthouse', ['Harbor', 'The Lighthouse Keeper'], 'universe 9002 · place 10009002'],
  ['doors', ['🚪 Doors [NEW]', 'Doors'], 'universe 9001 · place 10009001'],
  ['doors', ['[NEW] Doors', 'Doors'], 'universe 9001 · place 10009001'],
  ['doors', ['Doors Two', 'More Doors'], 'Ambiguous search'],
  ['doors', ['Doors Two', 'Doors', 'doors!'], 'Ambiguous search'],
])('the name "%s" among %j', async (query, names, text) => {
  const { web, ask } = await openWebTools({ caps: { vision: false } })
  // The universe id tells which hit was chosen: 9002 is the second name. The place id is 1 for all
  // of them, yet the card shows 10009002, so that number comes from the game's details and not
  // from the search.
  const contents = names.map((name, index) => ({ name, universeId: 9001 + index, rootPlaceId: 1 }))
  const searchResults = [{ contentGroupType: 'Game', contents }]
  web.script('apis.roblox.com/search-api/omni-search', [{ body: { searchResults } }])
  expect((await ask('look_game', { query })).split('\n')[0]).toContain(text)
})
