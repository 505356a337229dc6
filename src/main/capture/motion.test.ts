import sharp from 'sharp'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { type Faults, noFaults } from '../../../stand-ins/studio/faults.ts'
import type { StudioLink } from '../studio/client.ts'
import { failedResult } from '../studio/result.ts'
import { openTestPlace } from '../studio/studio-fixture.ts'
import { capturePlayMotion, type MotionCaptureOptions } from './motion.ts'

const SIGNAL = 'local signal = game.ReplicatedStorage.__PlaytestCaptureSignal__\n'

let place: Awaited<ReturnType<typeof openTestPlace>>
let saved: Uint8Array | undefined

beforeAll(async () => {
  place = await openTestPlace({ isClockStopped: true })
})
afterEach(async () => {
  Object.assign(place.studio.faults, noFaults())
  expect((await place.client.getStudioState()).state?.mode).toBe('Edit')
  await place.studio.run(
    'game.ReplicatedStorage:ClearAllChildren() game.StarterPlayer.StarterPlayerScripts:ClearAllChildren()',
  )
  place.studio.requests.length = 0
})
afterAll(() => place.close())

const leftInPlace = () =>
  place.studio.run(
    'return #game.ReplicatedStorage:GetChildren() + #game.StarterPlayer.StarterPlayerScripts:GetChildren()',
  )
const attempts = () => place.studio.requests.filter(({ tool }) => tool === 'screen_capture').length

const film = (options: Partial<MotionCaptureOptions> = {}, client: StudioLink = place.client) =>
  capturePlayMotion(client, place.studioId, {
    ...place.clock,
    async saveMotionGif(bytes, frameCount) {
      saved = bytes
      return { id: 'clip', frameCount }
    },
    ...options,
  })

test.each([false, true])('the game says when to film (strings quoted: %s)', async (quotedStrings) => {
  place.studio.faults.quotedStrings = quotedStrings
  const client_code = `${SIGNAL}task.wait(3) signal:Fire("start") task.wait(1.3) signal:Fire("stop")`
  // Stopping Play takes long, which must not slow the clip down.
  const now = () =>
    place.clock.now() + (place.studio.requests.some(({ arguments: a }) => a.is_start === false) ? 9000 : 0)
  expect(await film({ client_code, now })).toEqual({ ok: true, motionId: 'clip', frameCount: 6 })
  expect(await sharp(saved, { animated: true }).metadata()).toMatchObject({ width: 400, delay: Array(6).fill(80) })
  expect(await leftInPlace()).toBe('0')
})

test('a game that already runs is left alone', async () => {
  const play = (is_start: boolean) => place.client.call('start_stop_play', { is_start, studio_id: place.studioId })
  await play(true)
  expect(await film()).toMatchObject({ ok: false })
  expect((await place.client.getStudioState()).state?.mode).toBe('Play')
  await play(false)
  expect(await leftInPlace()).toBe('0')
})

test.each<[string, Partial<MotionCaptureOptions>, Faults['tools'], object, number]>([
  ['no code and the least budget', { timeout_seconds: 2 }, {}, { frameCount: 7 }, 7],
  ['no code: failed attempts count', {}, { screen_capture: { answers: 'blank', times: 17 } }, { frameCount: 3 }, 20],
  [
    'code that never fires',
    { client_code: 'error("no character")' },
    {},
    {
      error: 'No frames captured from screen_capture.',
      hint: expect.stringMatching(/did not fire "start" .* get_console_output/),
    },
    0,
  ],
  [
    'a start of Play that takes all of the time',
    { now: () => (place.studio.requests.some(({ tool }) => tool === 'start_stop_play') ? 12_000 : 0) },
    {},
    {
      error: 'No frames captured from screen_capture.',
      hint: 'Play started too late for this clip: it needs a larger timeout_seconds.',
    },
    0,
  ],
  [
    'a picture that fails',
    { timeout_seconds: 4, client_code: `${SIGNAL}task.wait(3.7) signal:Fire("start")` },
    { screen_capture: { refuses: 'The window is covered', times: 1 } },
    { error: 'No frames captured from screen_capture.', hint: 'The window is covered' },
    1,
  ],
  [
    '"stop" before "start"',
    { client_code: `${SIGNAL}task.wait(1) signal:Fire("stop")` },
    {},
    { error: 'Too few frames captured to make a clip.' },
    1,
  ],
  [
    'a script that cannot be made',
    {},
    { multi_edit: { refuses: 'no' } },
    { error: 'Could not install capture signal: no' },
    0,
  ],
  [
    'a Play that does not start',
    {},
    { start_stop_play: { refuses: 'no' } },
    { error: expect.stringMatching(/^Could not enter Play: no\. Studio did not accept/) },
    0,
  ],
])('with %s the place ends as it was', async (_, options, faults, result, attemptCount) => {
  place.studio.faults.tools = faults
  expect(await film(options)).toMatchObject(result)
  expect(attempts()).toBe(attemptCount)
  expect(await leftInPlace()).toBe('0')
})

test('a stopped run ends the capture at once', async () => {
  const run = new AbortController()
  async function sleep(ms: number) {
    if (attempts() === 3) run.abort()
    await place.clock.sleep(ms)
  }
  expect(await film({ signal: run.signal, sleep })).toMatchObject({
    error: 'The run was stopped, so no clip was made.',
  })
  expect([attempts(), await leftInPlace()]).toEqual([3, '0'])
})

test('a clip ends with its game, also when the user plays next, and its code does not play on in his game', async () => {
  const game = place.studio.windows[0]?.place
  async function sleep(ms: number) {
    if (attempts() === 3) {
      await game?.stop()
      await game?.start()
    }
    await place.clock.sleep(ms)
  }
  const client_code = `${SIGNAL}signal:Fire("start") while task.wait(0.1) do workspace:SetAttribute("At", os.clock()) end`
  expect(await film({ client_code, sleep })).toMatchObject({ error: expect.stringMatching(/Leave it running/) })
  expect(attempts()).toBe(3)
  const at = () => place.studio.run('return workspace:GetAttribute("At")', 'Client')
  const before = await at()
  await place.studio.advance(3000)
  expect(await at()).toBe(before)
  await game?.stop()
})

test.each([
  [1, undefined, '0'],
  [
    2,
    'Capture scripts could not be removed: busy. Delete Tesselyn_PlaytestCapture_* and __PlaytestCaptureSignal__ in the place.',
    '2',
  ],
])('a clean-up that fails %i times', async (times, warning, left) => {
  const link = place.client.forWindow(place.studioId)
  let failures = 0
  const call: StudioLink['call'] = async (name, input, options) => {
    const isCleanup = String(input.code).includes(':Destroy()')
    return isCleanup && failures-- > 0 ? failedResult('isError', 'busy') : link.call(name, input, options)
  }
  async function sleep(ms: number) {
    failures = times
    await place.clock.sleep(ms * 1.2)
  }
  const filmed = await film({ timeout_seconds: 4, sleep }, { ...link, forWindow: () => ({ ...link, call }) })
  expect(filmed).toEqual({ ok: true, motionId: 'clip', frameCount: 5, warning })
  expect(await leftInPlace()).toBe(left)
})
