import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { noFaults } from '../../../stand-ins/studio/faults.ts'
import { type Studio, startStudio } from '../../../stand-ins/studio/start-studio.ts'
import { createStudioClient, type StudioClient, type StudioClientOptions } from './client.ts'

let studio: Studio
let client: StudioClient

async function connect(timing: StudioClientOptions['timing'] = {}) {
  client = createStudioClient({
    command: studio.program,
    timing: {
      recoveryMs: 400,
      probeTimeoutMs: 100,
      probePauseMs: 20,
      playSettleMs: 5000,
      coldStartPauseMs: 20,
      ...timing,
    },
  })
  await client.connect()
  studio.requests.length = 0
}

const asked = (tool: string) => studio.requests.filter((request) => request.tool === tool)

beforeAll(async () => {
  studio = await startStudio()
})
beforeEach(() => connect())
afterEach(async () => {
  await client.close()
  Object.assign(studio.faults, noFaults())
  for (const { place } of studio.windows.splice(1)) place.close()
  await studio.windows[0]?.place.stop()
})
afterAll(() => studio.close())

const QUICK = { timeout: 250 }
const read = (options = {}) => client.call('script_grep', { query: 'OPEN_SECONDS' }, options)
const change = (options = {}) => client.call('execute_luau', { code: 'workspace.Name = "Town"' }, options)

test('a reading call that Studio lost is asked again; a changing one is not', async () => {
  studio.faults.tools.script_grep = { hangs: true, times: 1 }
  expect(await read(QUICK)).toMatchObject({ ok: true, text: expect.stringContaining('OPEN_SECONDS = 4') })
  studio.faults.tools.execute_luau = { hangs: true, times: 1 }
  expect(await change(QUICK)).toMatchObject({
    channel: 'transport',
    error: expect.stringMatching(
      /timed out\. Studio was unresponsive and is answering again\. This call may or may not/,
    ),
  })
  expect(asked('execute_luau')).toHaveLength(1)
})

test('a Studio that stays silent is given up', async () => {
  studio.faults.tools.get_studio_state = { hangs: true }
  studio.faults.tools.script_grep = { hangs: true }
  expect(await read(QUICK)).toMatchObject({ error: expect.stringContaining('Studio still did not answer 0.4s later') })
  expect(await client.call('get_studio_state', {}, QUICK)).toMatchObject({ error: expect.stringMatching(/timed out$/) })
})

test('a long call goes on for as long as Studio reports progress', async () => {
  studio.faults.tools.execute_luau = { delayMs: 600, progressMs: 50 }
  expect(await change({ timeout: 300, resetTimeoutOnProgress: true })).toMatchObject({ ok: true })
  expect(await change({ timeout: 300, resetTimeoutOnProgress: true, maxTotalTimeout: 400 })).toMatchObject({
    ok: false,
  })
})

test('a program that dies in the middle of a call is gone at once', async () => {
  studio.faults.tools.execute_luau = { exits: true }
  expect(await change()).toMatchObject({ channel: 'transport', error: expect.stringContaining('Connection closed') })
  expect(client.hasExited()).toBe(true)
  expect(await read()).toMatchObject({ channel: 'transport' })
  expect(await client.call('start_stop_play', { is_start: true })).toMatchObject({ channel: 'transport' })
})

test.each([
  ['is switched off', { isOff: true }, 'absent', 'tool not exposed calling execute_luau: '],
  ['fails', { refuses: 'SABuiltin.Run:4: no' }, 'isError', /^no$/],
  [
    'is answered by another plugin',
    { answers: "Studio's built-in MCP server connects to Rival." },
    'foreign_plugin',
    'Disable other AI assistant plugins',
  ],
])('a tool that %s', async (_, fault, channel, error) => {
  studio.faults.tools.execute_luau = fault
  expect(await change()).toMatchObject({ ok: false, channel, error: expect.stringMatching(error) })
})

test('a game that prints an error does not make its console unreadable', async () => {
  studio.faults.tools.get_console_output = { answers: 'Error: no coins' }
  expect(await client.call('get_console_output', {})).toMatchObject({ ok: true, text: 'Error: no coins' })
})

test('a client that comes before Studio has found its window tries again', async () => {
  await client.close()
  studio.faults.tools.get_studio_state = { refuses: 'Unable to find an active Studio instance', times: 1 }
  await connect()
  expect(client.listTools().map(({ name }) => name)).toContain('execute_luau')
  await client.close()
  expect(await read()).toMatchObject({ error: 'StudioClient not connected' })
  await expect(createStudioClient({ command: `${studio.program}.missing` }).connect()).rejects.toThrow('ENOENT')
})

test('with two places open, every call reaches the window that it names', async () => {
  const towns = await Promise.all(
    ['Oakton', 'Fir Hill'].map((name) => studio.openPlace({ name, build: `workspace.Name = "${name}"` })),
  )
  const links = towns.map(({ id }) => client.forWindow(id))
  const calls = Array.from({ length: 10 }, async (_, index) => {
    const reply = await links[index % 2]?.call('execute_luau', { code: 'return workspace.Name' })
    return reply?.ok && reply.text
  })
  expect(await Promise.all(calls)).toEqual(Array(5).fill(['Oakton', 'Fir Hill']).flat())
  expect(await client.forWindow('closed').call('execute_luau', { code: 'game:ClearAllChildren()' })).toMatchObject({
    ok: false,
    error: expect.stringContaining('closed'),
  })
})

const play = (isStart: boolean) =>
  client.call('start_stop_play', { is_start: isStart, studio_id: studio.windows[0]?.id })
const mode = async () => (await client.getStudioState()).state?.mode

test('Play is reported once it runs, however late that is', async () => {
  studio.faults.playLagMs = 100
  const [first, second] = await Promise.all([play(true), play(true)])
  expect(await mode()).toBe('Play')
  expect([first, second]).toMatchObject([{ text: 'Game Started' }, { text: 'Already in Play mode.' }])
  expect(asked('start_stop_play')).toHaveLength(1)

  await client.close()
  await connect({ playSettleMs: 200 })
  studio.faults.tools.start_stop_play = { answers: 'Game Stopped' }
  expect(await play(false)).toMatchObject({
    error: 'Stop was sent, but Studio is still in Play after 0.2s. Check get_studio_state before trying again.',
  })
})

test('a start that Studio never answered counts when the game runs', async () => {
  await client.close()
  await connect({ playTimeoutMs: 100 })
  studio.faults.tools.start_stop_play = { hangs: true }
  setTimeout(() => studio.windows[0]?.place.start(), 200)
  expect(await play(true)).toMatchObject({ ok: true, text: 'Game Started' })
})

test('an edit stops the running game and says so once', async () => {
  expect(await client.ensureEditMode()).toBe(false)
  await play(true)
  expect(await client.ensureEditMode()).toBe(true)
  expect(await mode()).toBe('Edit')
  expect([client.takePlayStoppedNote(), client.takePlayStoppedNote()]).toEqual([
    expect.stringMatching(/^\n\(Play was running, so it was stopped first/),
    '',
  ])
})

test('captures that keep failing are left alone for a while', async () => {
  await client.close()
  await connect({ captureCooldownMs: 200 })
  const capture = async () => (await client.callWithContent('screen_capture', { capture_id: 'a' })).result
  studio.faults.tools.screen_capture = { refuses: 'The window is covered', times: 2 }
  await capture()
  await capture()
  expect(await capture()).toMatchObject({
    error: expect.stringContaining('it failed 2 times in a row; last: The window is covered)'),
  })
  expect(asked('screen_capture')).toHaveLength(2)
  await new Promise((done) => setTimeout(done, 250))
  const { result, content } = await client.callWithContent('screen_capture', { capture_id: 'a' })
  expect([result.ok, content]).toEqual([true, [expect.objectContaining({ type: 'image', mimeType: 'image/png' })]])
})
