import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { STUDIO_TOOL_NAMES as names } from '../../../shared/tool-names.ts'
import { normalizeDetails } from '../../assets/asset-details.ts'
import type { ActiveRun } from '../core-state.ts'
import { QUESTIONS, userControl } from './control-fixture.ts'

const pick = {
  candidates: [{ asset_id: 11, name: 'Oak', note: 'Light' }, { asset_id: 11 }, { asset_id: 22, name: 'Elm' }],
  recommended_asset_id: 22,
}

let control: Awaited<ReturnType<typeof userControl>>
let run: ActiveRun

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  control = await userControl()
  run = control.startRun('chat')
})
afterEach(() => void vi.useRealTimers())

test('questions wait for an answer', async () => {
  const { id, decision } = await control.waiting(run, names.askQuestion, { questions: QUESTIONS })
  expect(await control.cards.approveReview(id, { answers: [] })).toEqual({
    ok: false,
    error: 'answers required to continue',
  })
  const answers = [{ questionId: 'q', selectedOptionIds: ['b'] }]
  expect(await control.cards.approveReview(id, { answers })).toEqual({ ok: true })
  expect(await decision).toEqual({ behavior: 'allow', updatedInput: { questions: QUESTIONS, answers } })
})

test('an answer does not wait for a Studio that is busy', async () => {
  const { id } = await control.waiting(run, names.askQuestion, { questions: QUESTIONS })
  control.studio.isBusy = true
  const answered = control.cards.approveReview(id, { answers: [{ questionId: 'q', selectedOptionIds: ['b'] }] })
  await vi.advanceTimersByTimeAsync(5_000)
  expect(control.cards.getPendingReview('chat')).toBeUndefined()
  expect(await answered).toEqual({ ok: true })
})

test('questions can be skipped', async () => {
  const { id, decision } = await control.waiting(run, names.askQuestion, { questions: QUESTIONS })
  control.cards.rejectReview(id)
  expect(await decision).toEqual({
    behavior: 'allow',
    updatedInput: { questions: QUESTIONS, answers: [], skipped: true },
  })
})

test.each([
  [names.askQuestion, { questions: [] }, 'questions must be a non-empty array'],
  [names.pickAsset, { candidates: [{ asset_id: 1 }, { asset_id: 1 }] }, /at least 2 different candidates/],
  [names.pickAsset, { candidates: [{ asset_id: 'x' }] }, /positive integer asset_id/],
])('%s with %j is refused', async (name, input, message) => {
  expect(await control.call(run, name, input).decision).toEqual({
    behavior: 'deny',
    message: expect.stringMatching(message),
  })
})

test('candidates are shown as the store knows them', async () => {
  const economy = {
    Name: 'Old oak',
    AssetTypeId: 10,
    PriceInRobux: 5,
    Creator: { Name: 'Ann', HasVerifiedBadge: true },
  }
  control.assets.getAssetDetails = async (id) =>
    id === 11 ? { ok: true, details: normalizeDetails(id, economy) } : { ok: false, error: 'offline' }
  control.assets.fetchAssetThumbnails = async () => new Map([[11, 'https://pictures/11']])
  const { card } = await control.waiting(run, names.pickAsset, pick)
  expect(card()).toEqual({
    toolName: names.pickAsset,
    kind: 'asset-pick',
    prompt: '',
    recommendedAssetId: 22,
    autoPickAt: Date.now() + 30_000,
    delayMs: 30_000,
    candidates: [
      {
        assetId: 11,
        name: 'Old oak',
        creator: 'Ann',
        verified: true,
        priceText: '5 Robux',
        thumbnailUrl: 'https://pictures/11',
        note: 'Light',
        hasScripts: true,
        recommended: false,
        browserUrl: expect.stringMatching(/\/store\/asset\/11$/),
        assetType: 'Model',
      },
      {
        assetId: 22,
        name: 'Elm',
        creator: 'Unknown creator',
        verified: false,
        priceText: 'Price and scripts unknown',
        hasScripts: false,
        recommended: true,
        browserUrl: expect.stringMatching(/\/store\/asset\/22$/),
      },
    ],
  })
})

const chosen = (ids: string[]) => ({ answers: [{ questionId: 'asset', selectedOptionIds: ids }] })

test.each([
  [
    'choosing',
    (id: string) => control.cards.approveReview(id, chosen(['11'])),
    { picked_asset_id: 11, picked_name: 'Oak', outcome: 'user' },
    'approved',
  ],
  [
    'choosing another',
    (id: string) => control.cards.approveReview(id, chosen(['5'])),
    { picked_asset_id: 22, outcome: 'skipped' },
    'approved',
  ],
  [
    'skipping',
    async (id: string) => control.cards.rejectReview(id),
    { picked_asset_id: 22, picked_name: 'Elm', outcome: 'skipped' },
    'rejected',
  ],
  [
    'waiting',
    () => vi.advanceTimersByTimeAsync(30_000),
    { picked_asset_id: 22, picked_name: 'Elm', outcome: 'timeout' },
    'approved',
  ],
])('%s settles a pick', async (_, act, expected, outcome) => {
  const { id, decision } = await control.waiting(run, names.pickAsset, pick)
  await act(id)
  expect(await decision).toMatchObject({ behavior: 'allow', updatedInput: expected })
  expect(control.events.at(-1)?.event).toEqual({ type: 'review-resolved', toolUseID: id, outcome })
  expect(control.choices.holdAssetPick(id, true)).toBe(false)
})

test('a pick that is looked at does not run out', async () => {
  const { id, decision, card } = await control.waiting(run, names.pickAsset, pick)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(control.choices.holdAssetPick(id, true)).toBe(true)
  control.choices.holdAssetPick(id, true)
  await vi.advanceTimersByTimeAsync(60_000)
  control.choices.holdAssetPick(id, false)
  control.choices.holdAssetPick(id, false)
  await vi.advanceTimersByTimeAsync(19_999)
  expect(control.cards.getPendingReview('chat')?.review).toBe(card())
  await vi.advanceTimersByTimeAsync(1)
  expect(await decision).toMatchObject({ updatedInput: { outcome: 'timeout' } })
})
