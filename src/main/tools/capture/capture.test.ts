import sharp from 'sharp'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type StandInModel, startModel } from '../../../../stand-ins/model/model.ts'
import { noFaults } from '../../../../stand-ins/studio/faults.ts'
import type { ChatSurface } from '../tool-context.ts'
import { connectTools, openStudioTools } from '../tool-fixture.ts'
import { combinedUiLayoutStatus } from './capture-ui.ts'

/** A red wall far from where anybody looks by default, and a menu with a fault. */
const BUILD = `
local wall = Instance.new("Part")
wall.Anchored = true
wall.Color = Color3.new(1, 0, 0)
wall.Material = "Neon"
wall.Size = Vector3.new(40, 40, 1)
wall.Position = Vector3.new(500, 50, 500)
wall.Parent = workspace
for _, name in { "Shop", "Broken" } do
	local gui = Instance.new("ScreenGui")
	gui.Name = name
	local label = Instance.new("TextLabel")
	label.Text = name
	label.TextSize = 24
	label.Position = UDim2.fromOffset(if name == "Shop" then 900 else -50, 300)
	label.Size = UDim2.fromOffset(200, 60)
	label.Parent = gui
	gui.Parent = game.StarterGui
end`
const FRAME = { camera_position: [500, 50, 520], look_at_position: [500, 50, 500] }

let place: Awaited<ReturnType<typeof openStudioTools>>
let findings: unknown[]
let shown: unknown[]
let isFull = false
let model: StandInModel
const provider = { baseUrl: '', authToken: '' }

const chat = {
  hasSharedUiScreenshotThisRun: () => shown.length > 0,
  markSharedUiScreenshotThisRun: () => shown.push('marked'),
  async showScreenshot({ label }) {
    if (isFull) throw new Error('disk full')
    shown.push(label)
  },
} as Partial<ChatSurface> as ChatSurface

beforeAll(async () => {
  model = await startModel()
  provider.baseUrl = model.url
  place = await openStudioTools(
    { build: BUILD },
    { context: { chat, provider, model: 'judge/eyes', onFindings: (_, found) => void findings.push(found) } },
  )
})
beforeEach(() => {
  findings = []
  shown = []
  place.studio.requests.length = 0
})
afterEach(() => {
  Object.assign(place.studio.faults, noFaults())
})
afterAll(async () => {
  model.stop()
  await place.close()
})

const play = (is_start: boolean) => place.ask('start_stop_play', { is_start })

/** The colour in the middle of the picture, and the words beside it. */
async function look(input: object) {
  const { content } = await place.call('screen_capture', { ...input })
  const [image, text] = content
  if (image?.type !== 'image') throw new Error(JSON.stringify(content))
  const picture = sharp(Buffer.from(image.data, 'base64'))
  const { width, height } = await picture.metadata()
  const middle = { left: width >> 1, top: height >> 1, width: 1, height: 1 }
  const [red = 0, green = 0, blue = 0] = await picture.extract(middle).raw().toBuffer()
  return { isRed: red > 2 * green && red > 2 * blue, text: text?.type === 'text' && text.text }
}

const SIZE = expect.stringMatching(
  /^Viewport capture 1920x1080 \(1\.78:1\), set by the size of the Studio window; close to/,
)

test.each([false, true])('a picture frames what the agent wants to see, in Play: %s', async (isPlaying) => {
  await play(isPlaying)
  expect(await look({})).toEqual({ isRed: false, text: SIZE })
  expect(await look(FRAME)).toEqual({ isRed: true, text: SIZE })

  // The same holds for the second try, and the player's own view comes back.
  place.studio.faults.tools.screen_capture = { refuses: 'The Studio window is not active', times: 1 }
  expect(await look(FRAME)).toEqual({ isRed: true, text: SIZE })
  expect(await look({})).toEqual({ isRed: false, text: SIZE })
})

test('pictures taken at once in Play show each what it was asked for', async () => {
  await play(true)
  const sky = { ...FRAME, look_at_position: [500, 500, 520.1] }
  const views = await Promise.all([FRAME, sky, FRAME].map(look))
  expect(views.map(({ isRed }) => isRed)).toEqual([true, false, true])
})

test("a picture without a frame never shows another agent's view", async () => {
  await play(true)
  place.studio.faults.tools.screen_capture = { delayMs: 300, times: 1 }
  const framed = look(FRAME)
  const view = () => place.studio.run('return tostring(workspace:GetAttribute("__OrvaneView"))', 'Client')
  await vi.waitFor(async () => expect(await view()).not.toBe('nil'))
  expect(await look({})).toMatchObject({ isRed: false })
  expect(await framed).toMatchObject({ isRed: true })
})

test("during another agent's test only a framed picture waits, and it is not taken after a stop", async () => {
  const stop = new AbortController()
  const context = { windowId: place.studioId, signal: stop.signal }
  const stopped = await connectTools(place.client, { context })
  let endTest = () => {}
  const tested = place.client.forWindow(place.studioId).nextPlayUse(
    () =>
      new Promise<void>((done) => {
        endTest = done
      }),
  )
  const framed = stopped.ask('screen_capture', FRAME)
  expect(await stopped.ask('screen_capture')).toMatch('<image>')
  stop.abort()
  endTest()
  await tested
  expect(await framed).toBe('Error: The run was stopped, so Play was not started.')
})

test('a place far from the player is there when its picture is taken', async () => {
  await play(false)
  await place.studio.run('workspace.Part.Position += Vector3.new(2000, 0, 0)')
  await play(true)
  const far = { camera_position: [2500, 50, 520], look_at_position: [2500, 50, 500] }
  expect(await look(far)).toEqual({ isRed: true, text: SIZE })

  await play(false)
  await place.studio.run('workspace.Part.Position -= Vector3.new(2000, 0, 0)')
})

test('a picture that cannot show the asked view says so', async () => {
  await play(false)
  await play(true)
  const hold = `local camera = workspace.CurrentCamera
camera:GetPropertyChangedSignal("CFrame"):Connect(function() camera.CFrame = CFrame.new(0, 50, 0) end)`
  await place.studio.run(hold, 'Client')
  expect(await place.ask('screen_capture', FRAME)).toMatch(
    /^<image>\nThis picture shows the player's own view, not the one you asked for: .*\nViewport capture/,
  )
})

test.each([false, true])('a picture of a single colour is none, in Play: %s', async (isPlaying) => {
  await play(isPlaying)
  const cover = (isCovered: boolean) => place.studio.windows[0]?.place.ask('backend', { isCovered })
  await cover(true)
  for (const [tool, input] of [
    ['screen_capture', {}],
    ['screen_capture', FRAME],
    ['visual_check', look_at],
  ] as const) {
    expect(await place.ask(tool, input)).toMatch(/^Error: .*The picture has a single colour: .*covered.*loading screen/)
  }
  await cover(false)
  expect(await place.ask('screen_capture')).toMatch('<image>')
})

test.each([
  [
    { look_at_position: [0, 0, 0] },
    {},
    'look_at_position needs camera_position: pass both as [x, y, z] world coordinates (where to shoot from and the point to face), or omit both to use the current camera.',
  ],
  [{}, { refuses: 'no' }, 'Error (isError): no'],
  [
    FRAME,
    { refuses: 'ScreenCaptureTool: gone' },
    'The viewport capture did not complete. Do not retry it in a loop. Try once from Edit mode (stop Play first), or verify with playtest / execute_luau readings instead. (ScreenCaptureTool: gone)',
  ],
])('a capture with %j that cannot be taken', async (input, fault, complaint) => {
  await play(false)
  place.studio.faults.tools.screen_capture = { ...fault, times: 1 }
  expect(await place.ask('screen_capture', input)).toBe(`Error: ${complaint}`)
  expect(await place.ask('screen_capture')).toMatch('<image>')
})

const GRADE =
  /visual_check: grade this frame against "Does it fit\?"\.\nAlso check: .*\nReply PASS or FAIL with concrete issues\./
const look_at = { question: 'Does it fit?', wait_seconds: 0 }

test('the agent grades the game itself, or has it graded', async () => {
  await play(true)
  expect(await place.ask('visual_check', look_at)).toMatch(new RegExp(`^<image>\n${GRADE.source}`))

  const judge = () => place.ask('visual_check', { ...look_at, independent: true })
  expect(await judge()).toMatch(
    /^<image>\n\(The judge model failed: No API key configured; cannot run visual_check judge\. Grade it yourself\.\)\nvisual_check: grade/,
  )
  provider.authToken = 'key'
  model.script([{ text: 'FAIL\n- The title is cut off.' }])
  expect(await judge()).toMatch(
    /^visual_check \(judge model: judge\/eyes\):\n\nFAIL\n- The title is cut off\.\n\nIf FAIL: fix only the listed issues/,
  )

  const setup_code = 'error("no menu", 0)'
  expect(await place.ask('visual_check', { ...look_at, setup_code })).toBe(
    'Error: visual_check: setup_code failed: no menu',
  )
})

test.each([
  ['Shop', [], 'passed', /\n\nNo measured layout problems in this visible state\./],
  ['Broken', ['phone'], 'issues', /simulated phone 390x844(?:.|\n)*\n\nInspect the reported state and warnings\./],
  ['Missing', [], 'not-tested', /\n\nInspect the reported state and warnings\./],
])('the layout of %s is measured', async (name, viewports, status, expected) => {
  await play(true)
  const { isError, content } = await place.call('ui_layout_check', {
    wait_seconds: 0,
    screen_gui_names: [name],
    viewports,
  })
  expect(isError).toBeFalsy()
  expect(content).toEqual([{ type: 'text', text: expect.stringMatching(expected) }])
  expect(findings).toEqual([{ uiLayout: { status } }])
})

test.each([
  [['UI_CHECK: PASS (no problems)', 'x\r\nUI_CHECK: 2 issue(s)\n'], 'issues'],
  [['UI_CHECK: no PlayerGui', 'UI_CHECK: NOT-TESTED (empty)'], 'not-tested'],
  [['UI_CHECK: PASS', 'UI_CHECK: PASSED'], 'unknown'],
  [['UI_CHECK: PASS'], 'passed'],
])('layout reports %j are %s together', (reports, status) => {
  expect(combinedUiLayoutStatus(reports)).toBe(status)
})

test('the user is shown one picture a run', async () => {
  await play(true)
  const share = (label: string) =>
    place.ask('share_ui_screenshot', { label, wait_seconds: 0, builder_script_path: ' game.StarterGui.Menu ' })
  isFull = true
  expect(await share('Shop')).toBe('Error: share_ui_screenshot: disk full')
  isFull = false
  expect(await share(' ')).toBe(
    'Screenshot shared with the user: "UI" (builder: game.StarterGui.Menu). Do not call share_ui_screenshot again this turn.',
  )
  expect(shown).toEqual(['UI', 'marked'])
  expect(await share('Shop')).toBe(
    'Error: share_ui_screenshot already succeeded once this turn — do not call it again. The user already has the screenshot in chat.',
  )
})
