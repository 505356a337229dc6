import type { PermissionResult } from '@anthropic-ai/claude-agent-sdk'
import { type Countdown, type CountdownClock, startCountdown } from '../../../shared/countdown.ts'
import { refuse } from '../../../shared/outcome.ts'
import { parseAskQuestionInput } from '../../../shared/questions.ts'
import { ANSWERS_REQUIRED } from '../../../shared/run-failures.ts'
import { assetCard } from '../../assets/asset-details.ts'
import type { AssetLookup } from '../../assets/asset-lookup.ts'
import { type AssetPickOutcome, type AssetPickRequest, parseAssetPickInput } from '../../assets/asset-pick.ts'
import { allow, denyFaulty, type ToolCall } from '../core-state.ts'
import type { Cards } from './cards.ts'

export const ASSET_PICK_DELAY_MS = 30_000

export interface ChoicesOptions extends CountdownClock {
  cards: Cards
  assets: Pick<AssetLookup, 'getAssetDetails' | 'fetchAssetThumbnails'>
}

/** Choices that the agent hands to the user in the middle of a turn. No permission answers them. */
export function createChoices({ cards, assets, now = Date.now, sleep }: ChoicesOptions) {
  const assetPickCountdowns = new Map<string, Countdown>()

  async function showQuestions(call: ToolCall): Promise<PermissionResult> {
    const parsed = parseAskQuestionInput(call.input)
    if (!parsed.ok) return denyFaulty(parsed.error)
    // Only the checked fields are used, so that the model cannot write an answer itself.
    const { title, questions } = parsed.value
    const input = {
      ...(title && { title }),
      questions: questions.map(({ allowMultiple, ...question }) => ({
        ...question,
        ...(allowMultiple && { allow_multiple: true }),
      })),
    }
    return cards.waitForReview(call, {
      review: { toolName: call.name, kind: 'questions', ...parsed.value },
      windowId: call.run.windowId,
      accept: ({ answers = [] }) =>
        answers.length > 0 ? { ok: true, decision: allow({ ...input, answers }) } : refuse(ANSWERS_REQUIRED),
      decline: () => allow({ ...input, answers: [], skipped: true }),
    })
  }

  /** The candidates as the store shows them, the agent's own words where the store does not answer. */
  async function candidateCards({ candidates, recommendedAssetId }: AssetPickRequest) {
    const ids = candidates.map(({ assetId }) => assetId)
    const [found, thumbnails] = await Promise.all([
      Promise.all(ids.map(assets.getAssetDetails)),
      assets.fetchAssetThumbnails(ids),
    ])
    return candidates.map(({ assetId, name, note }, i) => {
      const answer = found[i]
      const details = answer?.ok ? answer.details : undefined
      const card = assetCard(assetId, details, thumbnails.get(assetId))
      return {
        ...card,
        name: details?.name || name || card.name,
        ...(note && { note }),
        recommended: assetId === recommendedAssetId,
      }
    })
  }

  async function showPick(
    call: ToolCall,
    pick: AssetPickRequest,
    candidates: Awaited<ReturnType<typeof candidateCards>>,
  ) {
    const { name: toolName, toolUseId } = call
    const picked = (assetId: number, outcome: AssetPickOutcome) => {
      const chosen = candidates.find((candidate) => candidate.assetId === assetId)
      return allow({
        ...(pick.prompt && { prompt: pick.prompt }),
        candidates: pick.candidates.map(({ assetId: asset_id, ...words }) => ({ asset_id, ...words })),
        recommended_asset_id: pick.recommendedAssetId,
        picked_asset_id: assetId,
        picked_name: chosen?.name,
        outcome,
      })
    }
    const recommended = (outcome: AssetPickOutcome) => picked(pick.recommendedAssetId, outcome)

    const countdown = startCountdown(
      ASSET_PICK_DELAY_MS,
      () => cards.settle(toolUseId, 'approved', recommended('timeout')),
      { now, sleep },
    )
    assetPickCountdowns.set(toolUseId, countdown)
    try {
      return await cards.waitForReview(call, {
        review: {
          toolName,
          kind: 'asset-pick',
          prompt: pick.prompt ?? '',
          candidates,
          recommendedAssetId: pick.recommendedAssetId,
          autoPickAt: now() + ASSET_PICK_DELAY_MS,
          delayMs: ASSET_PICK_DELAY_MS,
        },
        accept({ answers }) {
          const wanted = Number(answers?.[0]?.selectedOptionIds[0])
          const isOffered = candidates.some(({ assetId }) => assetId === wanted)
          return { ok: true, decision: isOffered ? picked(wanted, 'user') : recommended('skipped') }
        },
        decline: () => recommended('skipped'),
      })
    } finally {
      countdown.hold()
      assetPickCountdowns.delete(toolUseId)
    }
  }

  return {
    parkAskQuestion: (call: ToolCall): Promise<PermissionResult> => cards.inTurn(call, () => showQuestions(call)),

    async parkAssetPick(call: ToolCall): Promise<PermissionResult> {
      const parsed = parseAssetPickInput(call.input)
      if (!parsed.ok) return denyFaulty(parsed.error)
      const candidates = await candidateCards(parsed.value)
      return cards.inTurn(call, () => showPick(call, parsed.value, candidates))
    },

    /** Stops the countdown while the user looks at the cards; false when no such pick waits. */
    holdAssetPick(toolUseId: string, hold: boolean): boolean {
      const countdown = assetPickCountdowns.get(toolUseId)
      if (!countdown) return false
      if (hold) countdown.hold()
      else countdown.go()
      return true
    },
  }
}

export type Choices = ReturnType<typeof createChoices>
