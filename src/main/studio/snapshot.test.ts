import { beforeEach, expect, test } from 'vitest'
import type { AgentSnapshot, StudioWindow } from '../../shared/studio.ts'
import type { StudioClient } from './client.ts'
import { type StudioAnswer, scriptedStudio } from './scripted-studio-fixture.ts'
import { createSnapshots, type Snapshots } from './snapshot.ts'

type ListedWindow = Omit<StudioWindow, 'robloxPlaceId'>
const window = (id: string, name: string, active = true): ListedWindow => ({ id, name, active })

let now: number
let hasKey: boolean
let windows: ListedWindow[]
let placeName: string
let answers: boolean
/** The window in which a game runs. */
let played: string
let refusals: Record<string, () => StudioAnswer>
let calls: string[]
let snapshots: Snapshots
let poll: () => Promise<AgentSnapshot>
let studio: StudioClient

function answer(tool: string, input: Record<string, unknown>): StudioAnswer {
  calls.push(tool)
  const refuse = refusals[tool]
  if (refuse) return refuse()
  const tree = [
    { className: 'DataModel', name: placeName, fullPath: 'game' },
    { className: 'Folder', fullPath: 'Maps' },
  ]
  switch (tool) {
    case 'get_studio_state':
      if (!answers) return { error: 'busy' }
      return `Current Studio Mode: ${windows.some(({ id, active }) => active && id === played) ? 'Play' : 'Edit'}`
    case 'list_roblox_studios':
      return JSON.stringify({ studios: windows })
    case 'set_active_studio':
      windows = windows.map((one) => ({ ...one, active: one.id === input.studio_id }))
      return 'ok'
    case 'search_game_tree':
      return `Tree:\n${JSON.stringify(tree)}`
    default:
      return 'ok'
  }
}

beforeEach(async () => {
  now = 0
  hasKey = true
  windows = [window('w1', 'Obby (placeId: 77)')]
  placeName = 'Lobby'
  answers = true
  played = ''
  refusals = {}
  calls = []
  studio = await scriptedStudio(answer)
  snapshots = createSnapshots({
    models: () => ({ availableModels: [], defaultModel: 'm' }),
    hasKey: () => hasKey,
    now: () => now,
    async sleep(ms) {
      now += ms
    },
  })
  let last: AgentSnapshot | undefined
  poll = async () => {
    calls = []
    last = await snapshots.buildSnapshot(studio, last)
    return last
  }
})

const stepsOf = ({ readiness }: AgentSnapshot) => readiness.steps.map((step) => [step.id, step.status])

test('a published place is known by its name and its id', async () => {
  expect(await poll()).toMatchObject({
    connected: true,
    link: 'live',
    place: 'Obby › Lobby',
    placeId: 'w1',
    robloxPlaceId: '77',
    projectKey: 'place:77',
    toolCount: 1,
    warnings: [],
    readiness: { status: 'ready' },
  })
})

test('a quiet place costs two calls a poll', async () => {
  await poll()
  const probes = ['inspect_instance', 'script_read', 'execute_luau', 'multi_edit']
  expect(calls).toEqual([
    'list_roblox_studios',
    'set_active_studio',
    'get_studio_state',
    'search_game_tree',
    // They reach the place's window in the same way as the calls of a run.
    ...probes.flatMap((tool) => ['set_active_studio', tool]),
  ])
  now = 29_999
  await poll()
  expect(calls).toEqual(['list_roblox_studios', 'get_studio_state'])
  now = 30_000
  await poll()
  expect(calls).toEqual(['list_roblox_studios', 'get_studio_state', 'search_game_tree'])
  now = 60_001
  await poll()
  expect(calls).toEqual(['list_roblox_studios', 'set_active_studio', 'get_studio_state', 'search_game_tree'])
})

test.each([
  ['Obby (placeId: 0)', 'Obby', { place: 'Obby', robloxPlaceId: '0', projectKey: 'studio:w1' }],
  ['Place1 (placeId: 77)', 'Place1', { place: 'Place 77' }],
  ['####', '###', { place: null, link: 'live' }],
])('the window title %s over %s', async (title, dataModel, expected) => {
  windows = [window('w1', title)]
  placeName = dataModel
  expect(await poll()).toMatchObject(expected)
})

test('a placeholder name shows once it has stayed', async () => {
  windows = [window('w1', 'Obby')]
  await poll()
  windows = [window('w1', 'Place1')]
  placeName = 'Place1'
  now = 40_000
  expect(await poll()).toMatchObject({ place: 'Obby › Lobby' })
  expect(await poll()).toMatchObject({ place: 'Place1' })
})

test('another window inherits nothing from the one before', async () => {
  await poll()
  windows = [window('w2', 'Place1', false)]
  placeName = 'Place1'
  expect(await poll()).toMatchObject({ place: null, placeId: 'w2', robloxPlaceId: null, projectKey: 'studio:w2' })
  expect(await poll()).toMatchObject({ place: 'Place1' })
})

test('the user stays in their place while a run works in another', async () => {
  windows = [window('w1', 'Obby'), window('w2', 'Tycoon', false)]
  await poll()
  played = 'w2'
  await studio.forWindow('w2').call('script_read', {})
  expect(await poll()).toMatchObject({ placeId: 'w1', state: { mode: 'Edit' } })
  // Until they choose the other one themselves.
  windows = [window('w1', 'Obby', false), window('w2', 'Tycoon')]
  expect(await poll()).toMatchObject({ placeId: 'w2' })
})

test('the place stays in sight while Studio is silent for a moment', async () => {
  const live = await poll()
  answers = false
  const degraded = { connected: false, link: 'degraded', place: 'Obby', placeId: 'w1', projectKey: 'place:77' }
  expect(await poll()).toMatchObject({ ...degraded, state: live.state, requiredTools: live.requiredTools })
  windows = []
  expect(await poll()).toMatchObject(degraded)
  expect(await poll()).toMatchObject({
    link: 'offline',
    place: null,
    placeId: null,
    state: null,
    requiredTools: [],
    warnings: [expect.stringMatching(/^No active Roblox Studio place found/)],
  })
  answers = true
  windows = [window('w1', 'Obby (placeId: 77)')]
  expect(await poll()).toMatchObject({ link: 'live', place: 'Obby › Lobby' })
})

const UNREACHED = { error: 'Unable to reach Roblox Studio right now. Ask the user to confirm Studio is open.' }

test.each<[string, string, (() => StudioAnswer)[], boolean, number, number]>([
  ['takes no calls for a moment', 'w1', [() => UNREACHED], true, 2, 2500],
  ['takes no calls for a moment, with a place that was just opened', 'w2', [() => UNREACHED], true, 2, 2500],
  ['takes no calls for longer', 'w1', [() => UNREACHED, () => UNREACHED], false, 2, 2500],
  ['does not respond', 'w1', [timeOut], false, 1, 0],
  ['has its tool switched off', 'w1', [() => ({ error: 'Tool handler not found: get_studio_state' })], false, 1, 0],
])('a poll while Studio %s', async (_, placeId, answers, connected, reads, waitedMs) => {
  await poll()
  windows = [window(placeId, 'Obby')]
  refusals.get_studio_state = () => {
    const next = answers.shift()
    if (answers.length === 0) delete refusals.get_studio_state
    return next?.() ?? ''
  }
  expect(await poll()).toMatchObject({ connected, placeId })
  expect([calls.filter((tool) => tool === 'get_studio_state').length, now]).toEqual([reads, waitedMs])
})

test('with two places open the user has to choose', async () => {
  windows = [window('w1', 'Obby', false), window('w2', 'Tycoon', false)]
  const snapshot = await poll()
  expect(calls).not.toContain('set_active_studio')
  expect(snapshot.warnings).toEqual(['Only open one place at a time.'])
  expect(stepsOf(snapshot)).toContainEqual(['pick-studio', 'action-needed'])
  answers = false
  expect(stepsOf(await poll())).toEqual([
    ['enable-mcp', 'ok'],
    ['pick-studio', 'action-needed'],
    ['provider-auth', 'ok'],
  ])
})

test('a window that cannot be activated is reported and tried again', async () => {
  refusals.set_active_studio = () => ({ error: 'busy' })
  const snapshot = await poll()
  expect(snapshot).toMatchObject({
    connected: true,
    warnings: ['set_active_studio failed (isError): busy'],
    readiness: { status: 'needs-setup' },
  })
  expect(new Set(snapshot.requiredTools.map(({ status }) => status))).toEqual(new Set(['unknown']))
  refusals = {}
  expect(await poll()).toMatchObject({ warnings: [], readiness: { status: 'ready' } })
})

function timeOut(): never {
  throw new Error('Request timed out')
}

function unreachedOnce() {
  delete refusals.multi_edit
  return { error: 'Network action multi_edit failed - Target is not reachable' }
}

test.each([
  ['refused the probe', () => ({ error: 'old_string  not\nfound' }), 'available', 'ok', 'ready'],
  [
    'is switched off',
    () => ({ error: 'Tool handler not found: multi_edit' }),
    'missing',
    'action-needed',
    'needs-setup',
  ],
  ['failed on the way', timeOut, 'unknown', 'unverified', 'ready'],
  ['was not reached at first', unreachedOnce, 'available', 'ok', 'ready'],
  [
    'did not find its window',
    () => ({ error: 'The requested `studio_id` is not connected' }),
    'unknown',
    'unverified',
    'ready',
  ],
])('a required tool that %s', async (_, refusal, status, step, readiness) => {
  refusals.multi_edit = refusal
  const snapshot = await poll()
  expect(snapshot.requiredTools.at(-1)).toMatchObject({ name: 'multi_edit', status })
  expect(snapshot.readiness).toMatchObject({ status: readiness })
  expect(snapshot.readiness.steps.at(-1)).toMatchObject({ id: 'enable-tools', status: step })
  expect(snapshot.warnings).toEqual(status === 'missing' ? ['Required tools missing/disabled: Edit Script'] : [])
})

test('another plugin in the way is reported beside the missing tools', async () => {
  refusals.script_read = () => 'Restart Roblox Studio after installing the Helper plugin'
  refusals.multi_edit = () => ({ error: 'unknown tool' })
  const { readiness } = await poll()
  expect(readiness.status).toBe('needs-setup')
  expect(readiness.steps.map((step) => step.id)).toEqual([
    'enable-mcp',
    'provider-auth',
    'foreign-plugin',
    'enable-tools',
  ])
})

test('without any Studio the user is told how to connect it', () => {
  const snapshot = snapshots.emptySnapshot(['Not started'])
  expect(snapshot).toMatchObject({
    connected: false,
    link: 'offline',
    warnings: ['Not started'],
    readiness: { status: 'needs-setup' },
  })
  expect(stepsOf(snapshot)).toEqual([
    ['enable-mcp', 'action-needed'],
    ['provider-auth', 'ok'],
  ])
})

test('without a key the setup is not done', async () => {
  hasKey = false
  const { readiness } = await poll()
  expect(readiness.status).toBe('needs-setup')
  expect(readiness.steps.filter((step) => step.status !== 'ok').map((step) => step.id)).toEqual(['provider-auth'])
})
