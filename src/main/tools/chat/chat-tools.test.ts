import { beforeEach, expect, test } from 'vitest'
import { scriptedStudio } from '../../studio/scripted-studio-fixture.ts'
import type { ChatSurface } from '../tool-context.ts'
import { connectTools } from '../tool-fixture.ts'

let shown: unknown[]
let blocker: string | undefined
const show =
  (kind: string) =>
  (...what: unknown[]) =>
    shown.push([kind, ...what])

const chat: ChatSurface = {
  onSetTaskList: show('checklist'),
  getActivePlanStepCount: () => 3,
  onPlanProgress: show('progress'),
  nextStepsBlocker: () => blocker,
  onSuggestNextSteps: show('next steps'),
  onShowResult: show('result'),
  onOfferAction: show('offer'),
  showScreenshot: async () => {},
  hasSharedUiScreenshotThisRun: () => false,
  markSharedUiScreenshotThisRun() {},
  saveMotionGif: async () => ({ id: '', frameCount: 0 }),
  onUiMotion() {},
}

beforeEach(() => {
  shown = []
  blocker = undefined
})

const ask = async (name: string, input: Record<string, unknown>, caps = {}, context = {}) =>
  (await connectTools(await scriptedStudio(() => 'ok'), { context: { chat, ...context }, caps })).ask(name, input)

const questions = [
  {
    id: 'map',
    prompt: 'Which map?',
    options: [
      { id: 'a', label: 'Island' },
      { id: 'b', label: 'City' },
    ],
  },
]
const answer = (selectedOptionIds: string[], freeformText?: string) => [
  { questionId: 'map', selectedOptionIds, freeformText },
]

test.each([
  [{ answers: [], skipped: true }, 'Questions skipped by the user, continue with the information you already have'],
  [{ answers: answer(['a', 'b']) }, 'User questions responses:\nQuestion map: Selected option(s) a, b'],
  [{ answers: answer(['__freeform_other__'], ' Moon ') }, 'User questions responses:\nQuestion map: Moon'],
  // A model that says so itself does not speak for the user.
  [{ answers: answer(['a']), skipped: true }, 'User questions responses:\nQuestion map: Selected option(s) a'],
  [{}, 'ask_question was allowed without answers — this is a host bug. Ask again.'],
])('ask_question with %j', async (outcome, text) => {
  expect(await ask('ask_question', { questions, ...outcome })).toBe(text)
})

const pick = { candidates: [{ asset_id: 7 }, { asset_id: 8 }], recommended_asset_id: 7 }
const task = (title: string) => ({ title, description: 'More fun' })
const item = (status: string) => ({ content: 'Build', activeForm: 'Building', status })

test.each([
  [
    'pick_asset',
    { ...pick, picked_asset_id: 8, picked_name: 'Oak', outcome: 'user' },
    /^The user chose: asset 8 "Oak"\. /,
  ],
  ['pick_asset', { ...pick, picked_asset_id: 7 }, /^No answer arrived in time, .*: asset 7 "Asset 7"\. /],
  ['pick_asset', pick, /^Error: pick_asset was allowed without a choice/],
  ['enter_plan_mode', {}, /^Plan mode is on\./],
  ['task_list', { items: [] }, /^Checklist cleared\.$/],
  ['task_list', { items: [item('in_progress'), item('in_progress')] }, /^ok 2 — more than one item is in_progress/],
  ['update_plan_progress', { step_index: 3, status: 'done' }, /^#3→done$/],
  ['update_plan_progress', { step_index: 4, status: 'done' }, /^Error: step_index 4 is out of range \(1–3\)$/],
  ['suggest_next_steps', { tasks: JSON.stringify(['a', 'b', 'c'].map(task)) }, /^Suggested 3 next steps as cards\.$/],
  ['suggest_next_steps', { tasks: [task('a'), task('b')] }, /Too small/],
  [
    'show_result',
    { blocks: [{ type: 'stats', items: [{ label: 'Players', value: 12 }] }] },
    /^Showed 1 result block as a card\.$/,
  ],
  ['show_result', { blocks: [{ type: 'prose' }] }, /^Error: blocks\[0\]\.type must be/],
  ['offer_action', { action: 'enable_3d' }, /^Showed the card\.$/],
])('%s with %j', async (name, input, expected) => {
  const text = await ask(name, input)
  expect(text).toMatch(expected)
  const isRefused = /^Error|Too small/.test(text)
  const showsNothing = isRefused || name === 'pick_asset' || name === 'enter_plan_mode'
  expect(shown).toHaveLength(showsNothing ? 0 : 1)
})

test('next steps wait for the end of the work, and 3D is offered only where it can be turned on', async () => {
  blocker = '1 checklist item is still open.'
  expect(await ask('suggest_next_steps', { tasks: ['a', 'b', 'c'].map(task) })).toBe(
    'Error: Not yet: 1 checklist item is still open. Call suggest_next_steps again as the last thing you do.',
  )
  expect(await ask('offer_action', { action: 'enable_3d' }, { blender: true })).toBe(
    'Error: 3D modeling is already on; use the 3D tools directly.',
  )
  const whyNoBlender = () => 'Blender needs a newer system.'
  expect(await ask('offer_action', { action: 'enable_3d' }, {}, { whyNoBlender })).toContain(whyNoBlender())
  expect(shown).toEqual([])
})
