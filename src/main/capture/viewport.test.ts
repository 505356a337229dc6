import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { noFaults } from '../../../stand-ins/studio/faults.ts'
import { RUN_STOPPED_NO_PLAY } from '../studio/play-change.ts'
import { openTestPlace } from '../studio/studio-fixture.ts'
import { capturePlayViewport, type ViewportCaptureOptions } from './viewport.ts'
import { buildFocusScreenGuisCode, RESTORE_SCREEN_GUIS_CODE } from './viewport-luau.ts'

const SCREENS = `
for _, name in { "Shop", "Shop_Main", "ShopKeeper", 'Say "hi"\\n]]', "FreecamHud" } do
	local gui = Instance.new("ScreenGui")
	gui.Name = name
	gui.Enabled = name ~= "Shop_Main"
	gui.Parent = game.StarterGui
end`

const ENABLED = `
local names = {}
for _, gui in game.Players.LocalPlayer.PlayerGui:GetChildren() do
	if gui.Enabled then table.insert(names, gui.Name) end
end
return table.concat(names, ", ")`
const AS_BUILT = 'Shop, ShopKeeper, Say "hi"\n]], FreecamHud'

let place: Awaited<ReturnType<typeof openTestPlace>>
/** The screens that could be seen when the picture was taken. */
let seen: string | undefined
let waits: number[]

beforeAll(async () => {
  place = await openTestPlace({ build: SCREENS })
})
afterEach(async () => {
  Object.assign(place.studio.faults, noFaults())
  await setPlay(false)
})
afterAll(() => place.close())

const setPlay = (is_start: boolean) => place.client.call('start_stop_play', { is_start, studio_id: place.studioId })

const isPlaying = async () => ((await place.client.getStudioState()).state?.availableDataModels.length ?? 0) > 1

async function capture(options: Partial<ViewportCaptureOptions> = {}): Promise<string> {
  waits = []
  const sleep = async (ms: number) => {
    waits.push(ms)
    seen = await place.studio.run(ENABLED, 'Client')
  }
  const { studioId } = place
  const captured = await capturePlayViewport(place.client, { studioId, captureId: 'shot', sleep, ...options })
  return captured.ok ? captured.image.mimeType : captured.error
}

test.each([
  [{}, 'Shop, ShopKeeper, Say "hi"\n]]'],
  [{ screenGuiNames: [' ', ''] }, 'Shop, ShopKeeper, Say "hi"\n]]'],
  [{ screenGuiNames: [' Shop '] }, 'Shop, Shop_Main'],
  [{ screenGuiNames: ['Say "hi"\n]]'] }, 'Say "hi"\n]]'],
  [{ screenGuiNames: ['Menu'], setupCode: `${openScreen('Menu')} ${openScreen('Freecam')}` }, 'Menu'],
])('in a running game, %j shows only what it should, for the picture alone', async (options, expected) => {
  await setPlay(true)
  expect(await capture(options)).toBe('image/jpeg')
  expect(seen).toBe(expected)
  expect(waits).toEqual([1500])
  const added = 'setupCode' in options ? ', Menu, Freecam' : ''
  expect(await place.studio.run(ENABLED, 'Client')).toBe(AS_BUILT + added)
})

test('when no screen has the given name there is no picture, and the answer names the screens', async () => {
  await setPlay(true)
  expect(await capture({ screenGuiNames: ['Stall'] })).toBe(
    `PlayerGui has no ScreenGui named Stall, so the picture would show no UI. It has: Shop, Shop_Main, ShopKeeper, Say "hi"\n]], FreecamHud.`,
  )
  expect(await place.studio.run(ENABLED, 'Client')).toBe(AS_BUILT)
})

function openScreen(name: string) {
  return `Instance.new("ScreenGui", game.Players.LocalPlayer.PlayerGui).Name = "${name}"`
}

test.each([
  [{ waitSeconds: -1 }, 'image/jpeg', [2000, 0]],
  [{ waitSeconds: 25 }, 'image/jpeg', [2000, 10_000]],
  [{ setupCode: 'error("no menu", 0)' }, 'setup_code failed: no menu', [2000]],
  [{ signal: AbortSignal.abort() }, RUN_STOPPED_NO_PLAY, []],
])('a game that does not run is started and stopped for %j', async (options, expected, expectedWaits) => {
  expect(await capture(options)).toBe(expected)
  expect(waits).toEqual(expectedWaits)
  expect(await isPlaying()).toBe(false)
})

test('a stop during the wait takes no picture and still puts the screens back', async () => {
  await setPlay(true)
  const stop = new AbortController()
  const studio = place.client.forWindow(place.studioId, stop.signal)
  const sleep = async () => {
    stop.abort()
    // Studio does so for a moment when another program of its own ends.
    const refuses = 'Network action ExecuteLuau.loadCode failed - Target is not reachable'
    place.studio.faults.tools.execute_luau = { refuses, times: 2 }
  }
  const options = { studioId: place.studioId, captureId: 'shot', screenGuiNames: ['Shop'], signal: stop.signal, sleep }
  expect(await capturePlayViewport(studio, options)).toEqual({
    ok: false,
    error: 'The run was stopped, so no picture was taken.',
  })
  expect(await place.studio.run(ENABLED, 'Client')).toBe(AS_BUILT)
})

test('a game that somebody else started goes on, also when Studio did not report it', async () => {
  await setPlay(true)
  place.studio.faults.tools.get_studio_state = { refuses: 'busy', times: 1 }
  expect(await capture()).toBe('image/jpeg')
  expect(waits).toEqual([1500])
  expect(await isPlaying()).toBe(true)
})

test.each([
  ['The viewport is not shown', 'image/jpeg', 2],
  ['Studio is busy', 'capture failed: Studio is busy', 1],
])('a capture that fails with "%s"', async (refuses, expected, attempts) => {
  await setPlay(true)
  place.studio.requests.length = 0
  place.studio.faults.tools.screen_capture = { refuses, times: 1 }
  expect(await capture()).toBe(expected)
  const captures = place.studio.requests.filter(({ tool }) => tool === 'screen_capture')
  expect(captures.map((request) => request.arguments.capture_id)).toEqual(Array(attempts).fill('shot'))
})

test('a game prepared twice is put back to how it was at first', async () => {
  await setPlay(true)
  const inClient = (code: string) => place.studio.run(code, 'Client')
  for (const name of ['Shop', 'ShopKeeper']) expect(await inClient(buildFocusScreenGuisCode([name]))).toBe('focused')
  expect(await inClient(RESTORE_SCREEN_GUIS_CODE)).toBe('restored')
  expect(await inClient(RESTORE_SCREEN_GUIS_CODE)).toBe('nothing')
  expect(await inClient(ENABLED)).toBe(AS_BUILT)
})
