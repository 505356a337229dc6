import { z } from 'zod'
import { shorten } from '../../../shared/text.ts'
import type { GameCard, GameRow, GameVotes } from '../../assets/game-lookup.ts'
import { positiveId, tool } from '../tool.ts'
import { errorResult, joinFacts, resultWithImages, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

const DESC_MAX = 800

function formatLikeRatio(votes?: GameVotes): string | undefined {
  if (!votes || votes.up + votes.down <= 0) return undefined
  return `${Math.round((votes.up * 100) / (votes.up + votes.down))}%`
}

function formatGameCard(card: GameCard): string {
  const { votes, favorites, genre, maxPlayers, updated } = card
  const creator = [card.creatorName, card.creatorVerified && '(verified)', card.creatorType].filter(Boolean).join(' ')
  const ratio = formatLikeRatio(votes)
  return [
    joinFacts(card.name, creator, `universe ${card.universeId}`, `place ${card.placeId}`),
    joinFacts(
      `playing ${card.playing}`,
      `visits ${card.visits}`,
      favorites !== undefined && `favorites ${favorites}`,
      votes && `likes ${votes.up}/${votes.down}${ratio ? ` (${ratio})` : ''}`,
    ),
    joinFacts(
      genre && `genre ${genre}`,
      maxPlayers !== undefined && `maxPlayers ${maxPlayers}`,
      updated && `updated ${updated.slice(0, 10)}`,
    ),
    card.link,
    `description: ${shorten(card.description, DESC_MAX) || '(no description)'}`,
    'Public stats only (CCU, visits, favorites, votes). Not Creator Hub analytics (DAU, retention, revenue).',
  ]
    .filter(Boolean)
    .join('\n')
}

const formatCandidates = (query: string, candidates: GameRow[]): string =>
  [
    `Ambiguous search for "${query}". Call look_game again with universe_id (or place_id / url) for one of:`,
    ...candidates.map(({ name, universeId, placeId, playing }, index) =>
      joinFacts(`${index + 1}. "${name}"`, `universe ${universeId}`, `place ${placeId}`, `playing ${playing}`),
    ),
  ].join('\n')

const formatChart = (label: string, chart: string, rows: GameRow[]): string =>
  [
    `Roblox Discover — ${label} (chart=${chart}, top ${rows.length}):`,
    ...rows.map(({ name, genre, playing, votes, universeId }, index) => {
      const ratio = formatLikeRatio(votes)
      const likes = ratio && `${ratio} likes`
      return joinFacts(`${index + 1}. "${name}"`, genre, `playing ${playing}`, likes, `universe ${universeId}`)
    }),
    "Public Discover charts only. Summarize genres/loops as inspiration — you cannot copy places, scripts, or assets. Call look_game again with universe_id for one experience's full card.",
  ].join('\n')

export const lookGameTool = ({ services: { games }, caps }: Toolbox) =>
  tool({
    description:
      'Look up a published Roblox experience or a Discover chart. (1) A named game, a link to a Roblox game page, a place id or a universe id gives public stats and the description, and you see the icon and one gallery picture. (2) chart=trending|playing|up_and_coming|revisited gives the top Discover list with genre and players, for questions about what is trending or which popular concepts to copy. Ambiguous names return candidates: call again with universe_id. Inspiration only: it cannot read scripts, place files or Creator Hub analytics. For the Creator Store use search_asset.',
    input: {
      query: z
        .string()
        .min(1)
        .max(80)
        .optional()
        .describe('An experience\'s name. Chart aliases such as "trending" also work.'),
      url: z
        .string()
        .min(8)
        .max(300)
        .optional()
        .describe('A Roblox game page address with the path /games/{placeId}/…'),
      place_id: positiveId().optional().describe('The place id from a game address.'),
      universe_id: positiveId().optional().describe('A universe id, from an earlier candidate list.'),
      chart: z
        .enum(['trending', 'playing', 'up_and_coming', 'revisited'])
        .optional()
        .describe(
          'The Discover chart: trending is the default for "what\'s hot", playing is by concurrent users. Prefer this to inventing a game name.',
        ),
    },
    async run(input) {
      if (!Object.values(input).some(Boolean)) {
        return errorResult('look_game needs chart, query, url, place_id, or universe_id.')
      }
      const found = await games.lookupGame(input)
      if (!found.ok) return errorResult(found.error)
      switch (found.kind) {
        case 'candidates':
          return textResult(formatCandidates(found.query, found.candidates))
        case 'chart':
          return textResult(formatChart(found.label, found.chart, found.rows))
        case 'card': {
          const images = caps.vision === false ? [] : await games.fetchGameImageBlocks(found.card)
          return resultWithImages(formatGameCard(found.card), images)
        }
      }
    },
  })
