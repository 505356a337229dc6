import { thumbnail } from './pictures.ts'
import { hasEveryWord, idsIn, type Route, refusal } from './routes.ts'

type GameRow = [universeId: number, name: string, genre: string, playing: number, upVotes: number, downVotes: number]

const ROWS: GameRow[] = [
  [9001, '🐾 Pet Harbor [UPDATE]', 'Simulation', 84_120, 910_000, 90_000],
  [9002, 'Lava Tower Climb', 'Obby & Platformer', 31_500, 420_000, 140_000],
  [9003, 'Bakery Tycoon', 'Simulation', 12_300, 88_000, 12_000],
  [9004, 'Castle Tycoon', 'Strategy', 4_800, 30_000, 9_000],
  [9005, 'Free Gems Tycoon', 'Simulation', 90, 10, 300],
]

/** Its maker pays for a place in every list. */
const SPONSORED_ID = 9005

const GAMES = ROWS.map(([universeId, name, genreL1, playerCount, totalUpVotes, totalDownVotes]) => ({
  universeId,
  rootPlaceId: 10_000_000 + universeId,
  name,
  genreL1,
  playerCount,
  totalUpVotes,
  totalDownVotes,
  isSponsored: universeId === SPONSORED_ID,
}))

const CHART_NAMES: Record<string, string> = {
  'top-trending': 'Top Trending',
  'top-playing-now': 'Top Playing Now',
  'up-and-coming': 'Up-and-Coming',
  'top-revisited': 'Top Revisited',
}

/** An answer with one entry for each known game of the query's `universeIds`. */
const forEachGame =
  (entryOf: (game: (typeof GAMES)[number], size?: string) => object): Route[1] =>
  ({ query }) => {
    const asked = GAMES.filter(({ universeId }) => idsIn(query.universeIds).includes(universeId))
    return { body: { data: asked.map((game) => entryOf(game, query.size)) } }
  }

export const gameRoutes: Route[] = [
  [
    /^\/v1\/games$/,
    forEachGame(({ universeId, rootPlaceId, name, genreL1, playerCount }) => ({
      id: universeId,
      rootPlaceId,
      name,
      description: `Welcome to ${name}! Play with your friends.`,
      creator: { id: 77, name: 'Harbor Games', type: 'Group', isRNVAccount: false, hasVerifiedBadge: true },
      playing: playerCount,
      visits: playerCount * 1000,
      maxPlayers: 12,
      created: '2023-03-01T10:00:00.000Z',
      updated: '2025-06-14T08:30:00.000Z',
      genre: 'All',
      genre_l1: genreL1,
      genre_l2: '',
    })),
  ],
  [
    /^\/v1\/games\/votes$/,
    forEachGame((game) => ({ id: game.universeId, upVotes: game.totalUpVotes, downVotes: game.totalDownVotes })),
  ],
  [
    /^\/v1\/games\/(\d+)\/favorites\/count$/,
    (_, id) => {
      const game = GAMES.find(({ universeId }) => universeId === Number(id))
      if (!game) return refusal(404, 2, 'The requested universe does not exist.')
      return { body: { favoritesCount: game.playerCount * 10 } }
    },
  ],
]

export const gameThumbnailRoutes: Route[] = [
  [/^\/v1\/games\/icons$/, forEachGame(({ universeId }, size) => thumbnail(universeId, size))],
  [
    /^\/v1\/games\/multiget\/thumbnails$/,
    forEachGame(({ universeId, rootPlaceId }, size) => ({
      universeId,
      error: null,
      thumbnails: [thumbnail(rootPlaceId, size)],
    })),
  ],
]

export const discoveryRoutes: Route[] = [
  [
    /^\/universes\/v1\/places\/(\d+)\/universe$/,
    (_, id) => ({
      body: { universeId: GAMES.find(({ rootPlaceId }) => rootPlaceId === Number(id))?.universeId ?? null },
    }),
  ],
  [
    /^\/search-api\/omni-search$/,
    ({ query }) => {
      const found = GAMES.filter(({ name }) => hasEveryWord(name, query.searchQuery))
      // Roblox never answers with nothing: it offers popular games instead.
      const games = found.length > 0 ? found : GAMES
      return { body: { searchResults: games.map((game) => ({ contentGroupType: 'Game', contents: [game] })) } }
    },
  ],
  [
    /^\/explore-api\/v1\/get-sort-content$/,
    ({ query: { sortId = '' } }) => {
      const sortDisplayName = CHART_NAMES[sortId]
      return sortDisplayName ? { body: { sortId, sortDisplayName, games: GAMES } } : refusal(400, 0, 'Unknown sort')
    },
  ],
]
