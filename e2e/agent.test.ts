import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { AgentEvent } from '../src/shared/agent-events.ts'
import type { ReviewEvent } from '../src/shared/reviews.ts'
import type { AgentSnapshot } from '../src/shared/studio.ts'
import type { Turn } from '../stand-ins/model/model.ts'
import { launchOrvane, type Orvane } from './launch.ts'
import { isPlaying } from './test-steps.ts'

const COINS = 'ServerScriptService.CoinPickup'

let orvane: Orvane
let model: string

beforeAll(async () => {
  orvane = await launchOrvane()
  const snapshot = (await orvane.bridge('connect')) as AgentSnapshot
  expect(snapshot).toMatchObject({ link: 'live', place: 'Corner Shop' })
  model = snapshot.defaultModel
})
afterAll(() => orvane?.kill())
beforeEach(() => {
  orvane.events.length = 0
  orvane.model.requests.length = 0
})

type Event = AgentEvent | ReviewEvent
type EventOf<Type extends Event['type']> = Extract<Event, { type: Type }>

const until = async <Type extends Event['type']>(type: Type, fits: (event: EventOf<Type>) => boolean = () => true) =>
  (await orvane.events.until((event) => event.type === type && fits(event as EventOf<Type>))) as EventOf<Type>

/** The next card: each is told once. */
async function card() {
  const event = await until('review-requested')
  orvane.events.splice(orvane.events.indexOf(event), 1)
  return event
}

/** Sends a message in a chat, to which the model answers as the script says. */
async function say(chatId: string, script: Turn[]): Promise<string> {
  orvane.model.script(script)
  const { runId } = (await orvane.bridge('run', 'Go on', model, 'agent', undefined, chatId)) as { runId: string }
  return runId
}

/** All that the model has been told since the test began. */
const told = () => JSON.stringify(orvane.model.requests.map(({ messages }) => messages))

const call = (tool: string, input: Record<string, unknown> = {}, server = 'orvane'): Turn => ({
  calls: [{ name: `mcp__${server}__${tool}`, input }],
})
const pay = (from: number, to: number) =>
  call('edit_script', {
    target_file: `game.${COINS}`,
    edits: [{ old_string: `COIN_VALUE = ${from}\n`, new_string: `COIN_VALUE = ${to}\n` }],
  })
const coinValue = async () => Number((await orvane.studio.source(COINS))?.match(/COIN_VALUE = (\d+)/)?.[1])

test('an edit waits for the user, is applied, and can be taken back', async () => {
  const runId = await say('edit', [pay(5, 50), { text: 'Coins are worth 50.' }])
  const { toolUseID, review } = await card()
  expect(review).toMatchObject({ kind: 'edit', targetFile: `game.${COINS}`, isCreate: false })
  expect(await coinValue()).toBe(5)

  expect(await orvane.bridge('approveReview', toolUseID)).toEqual({ ok: true })
  expect(await until('done')).toMatchObject({ usedTools: true, meter: { tokens: { total: expect.any(Number) } } })
  expect(await until('tool-result')).toMatchObject({ diffStat: { added: 1, removed: 1 } })
  expect(await coinValue()).toBe(50)

  expect(await orvane.bridge('rollbackToRuns', [runId])).toEqual({ ok: true, rolledBack: 1 })
  expect(await coinValue()).toBe(5)
})

test('a rejected edit leaves the script alone, and the agent learns why', async () => {
  await say('reject', [pay(5, 50)])
  await orvane.bridge('rejectReview', (await card()).toolUseID, 'Too much')
  await until('done')
  expect(told()).toContain('Rejected by user: Too much')
  expect(await coinValue()).toBe(5)
})

test('what is always allowed is asked once', async () => {
  await say('always', [pay(5, 6), pay(6, 7), call('create_instance', { class_name: 'Part', parent_path: 'Workspace' })])
  await orvane.bridge('approveReview', (await card()).toolUseID, { alwaysAllow: true })
  const next = await card()
  expect(next.review).toMatchObject({ kind: 'action', title: 'Create Part' })
  expect(await coinValue()).toBe(7)
  await orvane.bridge('rejectReview', next.toolUseID)
  await until('done')
  await orvane.bridge('rollbackLastEdit')
  await orvane.bridge('rollbackLastEdit')
  expect(await coinValue()).toBe(5)
})

test('the agent plays what it built, and shows it', async () => {
  const client_code = 'print("PASS shop opens") print("PLAYTEST_DONE")'
  await say('playtest', [
    call('screen_capture'),
    call('playtest', { client_code, lint: false }),
    call('share_ui_screenshot', { label: 'Shop', wait_seconds: 0 }),
  ])
  await orvane.bridge('approveReview', (await card()).toolUseID, { alwaysAllow: true })
  const { screenshotId } = await until('ui-screenshot', ({ label }) => label === 'Shop')
  expect(await orvane.bridge('getUiScreenshotDataUrl', screenshotId)).toMatch(/^data:image\/jpeg;base64,/)
  await until('done')
  expect(told()).toContain('Verification: PASSED (1 passed, 0 failed).')
  expect(await until('tool-result')).toMatchObject({ seenImages: [{ mimeType: 'image/jpeg' }] })
  expect(JSON.stringify(orvane.events)).not.toContain(orvane.dataFolder)
})

test('the agent loads a reference mechanic, and the scripts that it was given run in the place', async () => {
  await say('mechanic', [call('mechanic_reference', { query: 'weather-cycle' })])
  await until('done')
  const blocks = told().matchAll(/### (\w+) \((\w+) in ([\w.]+)\)\\n```lua\\n(.*?)```/g)
  const writes = [...blocks].map(([, name, class_name, location, source]) =>
    call('edit_script', {
      target_file: `game.${location}.${name}`,
      class_name,
      edits: [{ old_string: '', new_string: JSON.parse(`"${source}"`) }],
    }),
  )
  expect(writes).toHaveLength(3)

  const client_code = `
    workspace:WaitForChild("RainEmitter")
    print(if game.Lighting:GetAttribute("Weather") then "PASS weather" else "FAIL weather")
    print("PLAYTEST_DONE")`
  orvane.events.length = 0
  await say('mechanic', [...writes, call('playtest', { client_code, lint: false })])
  await orvane.bridge('approveReview', (await card()).toolUseID, { alwaysAllow: true })
  await orvane.bridge('approveReview', (await card()).toolUseID)
  await until('done')
  expect(told()).toContain('Verification: PASSED (1 passed, 0 failed).')
})

test('a run that ends with the game running returns Studio to Edit', async () => {
  await say('left in play', [call('start_stop_play', { is_start: true }), { text: 'It runs.' }])
  await orvane.bridge('approveReview', (await card()).toolUseID)
  await until('done')
  expect((await until('tool-result')).isError).toBeFalsy()
  await expect.poll(() => isPlaying(orvane.studio)).toBe(false)
})

test('a question gets its answer', async () => {
  const options = [
    { id: 'sword', label: 'Sword' },
    { id: 'bow', label: 'Bow' },
  ]
  await say('question', [call('ask_question', { questions: [{ id: 'weapon', prompt: 'Which?', options }] })])
  const answers = [{ questionId: 'weapon', selectedOptionIds: ['bow'] }]
  await orvane.bridge('approveReview', (await card()).toolUseID, { answers })
  await until('done')
  expect(told()).toContain('Question weapon: Selected option(s) bow')
})

test('a plan is revised until the user builds it', async () => {
  const plan = { plan_summary: 'Bank', plan_description: 'A bank', plan_body: '# Bank', plan_steps: ['Safe', 'Door'] }
  await say('plan', [
    call('enter_plan_mode', { reason: 'A bank' }),
    call('create_instance', { class_name: 'Part', parent_path: 'Workspace' }),
    call('propose_plan', plan, 'orvane_plan'),
    call('update_plan', { patches: [{ op: 'remove_step', index: 2 }] }, 'orvane_plan'),
  ])
  const mode = await card()
  expect(mode.review.kind).toBe('plan-mode')
  await orvane.bridge('approveReview', mode.toolUseID)
  await orvane.bridge('approveReview', (await card()).toolUseID, { planFeedback: 'No door' })
  await until('done')
  expect(told()).toContain('Plan mode: place changes are blocked')
  expect(await until('plan-needs-build')).toMatchObject({ planSummary: 'Bank', planSteps: ['Safe'] })

  expect(await orvane.bridge('approvePlanDraft', 'plan')).toEqual({ ok: true })
  expect(await until('plan-approved')).toMatchObject({ planSteps: ['Safe'] })
  expect(await orvane.bridge('getPlanMode', 'plan')).toBe(false)
})

test('two chats work side by side, and each is asked for itself', async () => {
  await say('left', [pay(5, 8)])
  const left = await card()
  await say('right', [call('execute_luau', { description: 'Mark', code: 'workspace:SetAttribute("Right", true)' })])
  const right = await card()
  await orvane.bridge('approveReview', right.toolUseID)
  await until('done')
  expect(await orvane.studio.run('return workspace:GetAttribute("Right")')).toBe('true')

  orvane.events.length = 0
  expect(await orvane.bridge('getPendingReview', 'left')).toMatchObject({ toolUseID: left.toolUseID })
  await orvane.bridge('rejectReview', left.toolUseID)
  await until('done')
})

test('a window that is loaded anew finds its card again, and the run goes on', async () => {
  await say('reload', [pay(5, 9)])
  const { toolUseID } = await card()
  await orvane.page.reload()
  expect(await orvane.bridge('getPendingReview', 'reload')).toMatchObject({ toolUseID })
  await orvane.bridge('rejectReview', toolUseID)
  await until('done')
})

test('a stop takes the waiting card away, and the next message works', async () => {
  const runId = await say('stop', [pay(5, 9)])
  const { toolUseID } = await card()
  expect(await orvane.bridge('stop', runId)).toEqual({ stopped: true })
  await until('stopped')
  const ends = orvane.events.filter(({ type }) => type === 'review-resolved' || type === 'stopped')
  expect(ends).toEqual([
    { type: 'review-resolved', toolUseID, outcome: 'cancelled' },
    { type: 'stopped', chainUuid: expect.any(String) },
  ])
  expect(await orvane.bridge('getPendingReview', 'stop')).toBeUndefined()

  await say('stop', [{ text: 'Here I am.' }])
  expect(await until('done')).toMatchObject({ finalText: 'Here I am.' })
  expect(await coinValue()).toBe(5)
})

test('an agent that repeats a failing step is stopped, and the user reads why', async () => {
  await say('stuck', Array(9).fill(call('script_read', { target_file: 'game.Nowhere' })))
  expect(await until('error')).toMatchObject({ message: expect.stringContaining('script_read was repeated') })
  await until('done')
  orvane.model.script([])
})

test('a key that the model’s endpoint refuses is reported within seconds', async () => {
  await say('key', Array(9).fill({ status: 401 }))
  expect(await until('error')).toMatchObject({ message: expect.stringContaining('API Error: 401') })
  expect(orvane.model.requests.length).toBeLessThan(9)
  await until('done')
  orvane.model.script([])
})

test('a Studio that breaks off in the middle of a call ends the run, and serves the next one', async () => {
  await say('lost', [call('execute_luau', { description: 'Mark', code: 'return 1' }), { pieceMs: 60_000 }])
  const { toolUseID } = await card()
  orvane.studio.faults.tools.execute_luau = { exits: true, times: 1 }
  await orvane.bridge('approveReview', toolUseID)
  expect(await until('error')).toMatchObject({ reason: 'disconnect' })

  await expect.poll(() => orvane.bridge('connect')).toMatchObject({ link: 'live' })
  await say('lost', [call('script_read', { target_file: COINS }), { text: 'Here it is.' }])
  expect(await until('done')).toMatchObject({ finalText: 'Here it is.' })
  expect(told()).toContain('COIN_VALUE = 5')
})

test('a quit in the middle of two runs is quick and in order, and leaves no game running', async () => {
  await say('play', [call('start_stop_play', { is_start: true }), { pieceMs: 60_000 }])
  await orvane.bridge('approveReview', (await card()).toolUseID)
  await expect.poll(() => orvane.model.requests.length).toBe(2)
  await say('quit', [call('enter_plan_mode')])
  await card()
  const asked = Date.now()
  expect(await orvane.quit()).toBe(0)
  // The model would go on for a minute.
  expect(Date.now() - asked).toBeLessThan(20_000)
  expect(orvane.log.filter((line) => line.startsWith('[end]'))).toEqual([])
  const changes = orvane.studio.requests.filter(({ tool }) => tool === 'start_stop_play')
  expect(changes.at(-1)?.arguments).toMatchObject({ is_start: false })
})
