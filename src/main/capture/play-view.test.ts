import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { StudioLink } from '../studio/client.ts'
import { openTestPlace } from '../studio/studio-fixture.ts'
import { capturePlayMotion } from './motion.ts'
import { inPlayView } from './play-view.ts'

const VIEW = { camera_position: [500, 50, 520], look_at_position: [500, 50, 500] }

/** How games move the camera in each frame. */
const CAMERAS = {
  'of its own': '',
  'that is bound to the frame': 'RunService:BindToRenderStep("Camera", 201, move)',
  'that moves in an event': 'RunService.RenderStepped:Connect(move)',
}
/** The player's controls follow the camera, so they must never find the other view. */
const gameCode = (camera: string) => `
local RunService, camera = game:GetService("RunService"), workspace.CurrentCamera
local function move() camera.CFrame = CFrame.new(7, 90, 7) end
${camera}
RunService:BindToRenderStep("Controls", 100, function()
	if camera.CFrame.X > 400 then workspace:SetAttribute("Turned", true) end
end)`

const GROUND = `
local ground = Instance.new("Part")
ground.Size, ground.Anchored = Vector3.new(200, 2, 200), true
ground.Parent = workspace`

let place: Awaited<ReturnType<typeof openTestPlace>>
const inClient = (code: string) => place.studio.run(code, 'Client')
const seen = () => inClient('return tostring(workspace.CurrentCamera.CFrame.Position)')
const setPlay = (is_start: boolean) => place.client.call('start_stop_play', { is_start, studio_id: place.studioId })
const backend = (settings: object) => place.studio.windows[0]?.place.ask('backend', settings)

beforeAll(async () => {
  place = await openTestPlace({ build: GROUND })
})
beforeEach(async () => {
  await setPlay(false)
  await setPlay(true)
  // The new character falls on its spawn.
  await place.studio.advance(5000)
})
afterAll(() => place.close())

test.each(Object.entries(CAMERAS))(
  'a game with a camera %s is shown from elsewhere and notices nothing',
  async (_, start) => {
    await inClient(gameCode(start))
    await place.studio.advance(100)
    const before = await seen()
    const look = () => inPlayView(place.client, VIEW, seen)
    expect(await look()).toEqual({ ok: true, result: '500, 50, 520', isShown: true })
    expect(await look()).toMatchObject({ result: '500, 50, 520', isShown: true })
    await place.studio.advance(100)
    expect(await seen()).toBe(before)
    expect(await inClient('return tostring(workspace:GetAttribute("Turned"))')).toBe('nil')
  },
)

test("when Studio is covered, no call waits for a frame, and the view is told to be the player's", async () => {
  await backend({ isCovered: true })
  const areAnswered: boolean[] = []
  const call: StudioLink['call'] = async (...ask) => {
    const result = await place.client.call(...ask)
    areAnswered.push(result.ok)
    return result
  }
  expect(await inPlayView({ ...place.client, call }, VIEW, seen)).toMatchObject({ ok: true, isShown: false })
  expect(areAnswered).toEqual([true, true, true])
  await backend({ isCovered: false })
  await place.studio.advance(100)
  expect(await inPlayView(place.client, VIEW, seen)).toMatchObject({ isShown: true })
})

test('a view that nobody ends, as after a crash, ends by itself after a minute', async () => {
  const before = await seen()
  let stop = () => {}
  await new Promise<void>((isShown) => {
    void inPlayView(place.client, VIEW, () => {
      isShown()
      return new Promise<void>((done) => {
        stop = done
      })
    })
  })
  // The longest clip. Real time passes as well, and a busy machine takes long for each step.
  await place.studio.advance(30_000)
  expect(await seen()).toBe('500, 50, 520')
  await place.studio.advance(31_000)
  expect(await seen()).toBe(before)
  stop()
})

test('the view ends also when its run was stopped and Studio takes no call for a moment', async () => {
  const before = await seen()
  const stop = new AbortController()
  await inPlayView(place.client.forWindow(place.studioId, stop.signal), VIEW, async () => {
    stop.abort()
    const refuses = 'Network action ExecuteLuau.loadCode failed - Target is not reachable'
    place.studio.faults.tools.execute_luau = { refuses, times: 2 }
  })
  await place.studio.advance(100)
  expect(await seen()).toBe(before)
})

test.each([
  ['', undefined],
  [
    'local camera = workspace.CurrentCamera camera:GetPropertyChangedSignal("CFrame"):Connect(function() camera.CFrame = CFrame.identity end)',
    expect.stringMatching(/^The clip shows the player's own view, not the one you asked for/),
  ],
])('a clip is filmed from elsewhere, or its maker hears that it was not', async (client_code, warning) => {
  await setPlay(false)
  const filmed = await capturePlayMotion(place.client, place.studioId, {
    client_code: `${client_code} game.ReplicatedStorage.__PlaytestCaptureSignal__:Fire("start")`,
    timeout_seconds: 4,
    ...VIEW,
    ...place.clock,
    saveMotionGif: async (_, frameCount) => ({ id: 'clip', frameCount }),
  })
  expect(filmed).toMatchObject({ ok: true, warning })
})
