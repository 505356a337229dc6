import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Studio, startStudio } from '../../../stand-ins/studio/start-studio.ts'
import { CONTENT_FOLDER } from '../content.ts'
import { createStudioClient, type StudioClient } from '../studio/client.ts'
import { runUiLayoutCheck, UI_VIEWPORTS, type UiLayoutCheck } from './ui-layout-check.ts'

const PASS =
  'UI_CHECK: PASS (no measured layout problems in this visible state). Check other menu states separately. Visual fit and interaction still need review.'

/** Makes a screen; `add` puts a solid element into its middle, where it breaks no rule by itself. */
const screen = (name: string, code: string) => `
do
	local gui = Instance.new("ScreenGui")
	gui.Name = "${name}"
	gui.IgnoreGuiInset = true
	gui.Parent = game:GetService("Players").LocalPlayer.PlayerGui
	local function add(class, name, properties, parent)
		local element = Instance.new(class)
		element.Name = name
		element.Size = UDim2.fromOffset(200, 100)
		element.Position = UDim2.fromOffset(500, 300)
		element.BackgroundColor3 = Color3.new(1, 1, 1)
		if string.find(class, "Text") then
			element.Text = ""
			element.TextSize = 14
			element.TextColor3 = Color3.new(0, 0, 0)
		end
		for property, value in properties or {} do element[property] = value end
		element.Parent = parent or gui
		return element
	end
	${code}
end`

let studio: Studio
let client: StudioClient
let check: UiLayoutCheck

beforeAll(async () => {
  studio = await startStudio({ places: [{ name: 'Empty' }] })
  client = createStudioClient({ command: studio.program, timing: { probePauseMs: 20 } })
  await client.connect()
  const studioId = studio.windows[0]?.id ?? ''
  check = { studioId, screenGuiNames: ['Menu'], waitSeconds: 0, sleep: async () => {} }
})
beforeEach(async () => {
  await client.call('start_stop_play', { is_start: true, studio_id: check.studioId })
})
afterAll(async () => {
  await client.close()
  await studio.close()
})
afterEach(async () => {
  await studio.run('game:GetService("Players").LocalPlayer.PlayerGui:ClearAllChildren()', 'Client').catch(() => {})
})

/** The lines of each report below its head. */
async function findingsIn(code: string, options: Partial<UiLayoutCheck> = {}) {
  await studio.run(code, 'Client')
  const result = await runUiLayoutCheck(client, { ...check, ...options })
  return result.ok ? result.reports.map((report) => report.split('\n').slice(1)) : []
}

const SCREENS: [name: string, code: string, findings: unknown][] = [
  ['Fine', 'add("Frame", "Panel")', []],
  ['NoSize', 'add("Frame", "Panel", { Size = UDim2.new() })', ['[ZERO] Menu_NoSize.Panel is 0x0 (invisible)']],
  [
    'EmptyBars',
    `local flat = { Position = UDim2.new(), Size = UDim2.fromScale(0, 1) }
    local track = add("Frame", "Track")
    add("Frame", "Fill", flat, track)
    add("ImageLabel", "Shine", { Image = "rbxassetid://7", Position = UDim2.fromOffset(4, 0), Size = flat.Size }, track)
    add("Frame", "Divider", { Position = UDim2.fromOffset(0, 40), Size = UDim2.fromScale(1, 0) }, track)
    add("Frame", "Lost", flat, add("Frame", "Group", { BackgroundTransparency = 1, Position = UDim2.fromOffset(500, 500) }))`,
    [
      '[ZERO] Menu_EmptyBars.Track.Divider is 200x0 (invisible)',
      '[ZERO] Menu_EmptyBars.Group.Lost is 0x100 (invisible)',
    ],
  ],
  [
    'OverTheEdge',
    'add("Frame", "Panel", { Position = UDim2.fromScale(0.9, 0.5) })',
    [
      '[OUT] Menu_OverTheEdge.Panel extends 72px outside the screen (Position.X scale 0.9 with AnchorPoint.X 0: set AnchorPoint to match)',
    ],
  ],
  [
    'Clipped',
    'add("Frame", "Row", { Position = UDim2.fromOffset(0, 50) }, add("Frame", "Panel", { ClipsDescendants = true }))',
    ['[OUT] Menu_Clipped.Panel.Row extends 50px outside Panel and is CLIPPED'],
  ],
  ['Scrolling', 'add("Frame", "Row", { Position = UDim2.fromOffset(0, 90) }, add("ScrollingFrame", "List"))', []],
  [
    'LongText',
    'add("TextLabel", "Title", { Text = "Welcome to the garden of trees", Size = UDim2.fromOffset(60, 20), TextSize = 10 })',
    [
      expect.stringMatching(/Title "Welcome to the garden of" does not fit its 60x20 box \(text needs \d+x\d+\)$/),
      '[TEXT] Menu_LongText.Title TextSize 10 is under 12',
    ],
  ],
  [
    'ScaledText',
    `for index, size in { Vector2.new(200, 9), Vector2.new(40, 24), Vector2.new(40, 60) } do
      add("TextLabel", "Title" .. index, { Text = "Win three rounds", TextScaled = true, Size = UDim2.fromOffset(size.X, size.Y), Position = UDim2.fromOffset(500, 100 * index) })
    end`,
    ['~9px', 'lines under 11px'].map(
      (size, index) =>
        `[TEXT] Menu_ScaledText.Title${index + 1} "Win three rounds" scaled down to ${size} (unreadable; enlarge the box or shorten the text)`,
    ),
  ],
  [
    'PaleText',
    'add("TextLabel", "Title", { Text = "Hi", BackgroundTransparency = 0.6, TextColor3 = Color3.new(1, 1, 0), Position = UDim2.new() }, add("Frame", "Panel"))',
    ['[CONTRAST] Menu_PaleText.Panel.Title text vs background is 1.1:1 (need 3:1+)'],
  ],
  [
    'TextUnderGradient',
    `local panel = add("Frame", "Panel")
    local gradient = Instance.new("UIGradient", panel)
    gradient.Color = ColorSequence.new(Color3.new(), Color3.new(1, 1, 1))
    for name, x in { Left = 0, Right = 100 } do
      add("TextLabel", name, { Text = "Hi", BackgroundTransparency = 1, Size = UDim2.fromOffset(60, 40), Position = UDim2.fromOffset(x, 0) }, panel)
    end`,
    ['[CONTRAST] Menu_TextUnderGradient.Panel.Left text vs background is 1.4:1 (need 3:1+)'],
  ],
  [
    'OutlinedText',
    `for mode, y in { Contextual = 100, Border = 300 } do
      local label = add("TextLabel", mode, { Text = "Hi", TextColor3 = Color3.new(1, 1, 1), Position = UDim2.fromOffset(500, y) })
      Instance.new("UIStroke", label).ApplyStrokeMode = Enum.ApplyStrokeMode[mode]
    end`,
    ['[CONTRAST] Menu_OutlinedText.Border text vs background is 1.0:1 (need 3:1+)'],
  ],
  [
    'SmallButton',
    'add("TextButton", "Close", { Size = UDim2.fromOffset(40, 10) })',
    ['[TAP] Menu_SmallButton.Close button is 40x10 (under 32px)'],
  ],
  [
    'Corner',
    'add("Frame", "Row", { Position = UDim2.new() }, add("Frame", "Coins", { Position = UDim2.fromOffset(10, 10) }))',
    ['[KEEPOUT] Menu_Corner.Coins sits in the top-left core-UI zone (x<350, y<70)'],
  ],
  [
    'CornerBelowRobloxBar',
    'gui.IgnoreGuiInset = false add("TextButton", "Coins", { Position = UDim2.fromOffset(10, 0) })',
    [],
  ],
  [
    'Crowded',
    'add("TextButton", "A") add("TextButton", "B", { Position = UDim2.fromOffset(600, 300) })',
    ['[OVERLAP] Menu_Crowded.A overlaps B by 50% of the smaller one'],
  ],
  [
    'AcrossTheEdge',
    `local panel = add("Frame", "Panel")
    add("Frame", "Shadow", { Position = UDim2.fromOffset(0, 6) }, panel)
    add("TextLabel", "Content", { Text = "Hi", Position = UDim2.new() }, panel)
    for name, isMeant in { Title = true, Lost = false } do
      add("TextButton", name, { Position = UDim2.fromOffset(0, -50) }, panel):SetAttribute("CrossesEdge", isMeant)
    end`,
    [
      '[OUT] Menu_AcrossTheEdge.Panel.Lost extends 50px outside Panel',
      '[OVERLAP] Menu_AcrossTheEdge.Panel.Content overlaps Lost by 50% of the smaller one',
    ],
  ],
  ['Backdrop', 'add("Frame", "Shade", { Position = UDim2.new(), Size = UDim2.fromScale(1, 1) }) add("Frame", "A")', []],
  ['Hidden', 'add("Frame", "A", { Size = UDim2.new(), Visible = false })', []],
  ['Turned', 'add("Frame", "A", { Size = UDim2.new(), Rotation = 5 })', []],
]

test('the report has one line for each defect of a screen, and nothing else', async () => {
  const [lines = []] = await findingsIn(SCREENS.map(([name, code]) => screen(`Menu_${name}`, code)).join('\n'))
  for (const [name, , findings] of SCREENS) {
    expect(lines.filter((line) => line.includes(` Menu_${name}.`))).toEqual(findings)
  }
  expect(lines.at(-1)).toBe(`UI_CHECK: ${lines.length - 1} issue(s)`)
})

test('a phone lays the same screen out anew, without its scripts', async () => {
  const panel = 'add("Frame", "Panel", { Size = UDim2.fromOffset(500, 100), Position = UDim2.fromOffset(100, 300) })'
  const code = screen('Menu', `${panel} Instance.new("LocalScript", gui)`) + screen('MenuMusic', 'add("Frame", "A")')
  const viewports = [UI_VIEWPORTS.phone]
  expect(await findingsIn(code, { viewports })).toEqual([
    [PASS],
    ['[OUT] Menu.Panel extends 210px outside the screen', 'UI_CHECK: 1 issue(s)'],
  ])
  expect(await runUiLayoutCheck(client, { ...check, viewports })).toMatchObject({
    report: expect.stringMatching(
      /^UI_CHECK: viewport 1280x720, 1 element.*\n\nUI_CHECK: viewport 390x844 \(simulated phone 390x844\), 1 element/s,
    ),
  })
  expect(await studio.run('return #game:GetService("Players").LocalPlayer.PlayerGui:GetChildren()', 'Client')).toBe('2')
})

test('of many findings the first are shown', async () => {
  const [lines = []] = await findingsIn(
    screen('Menu', 'for index = 1, 45 do add("Frame", "Dot" .. index, { Size = UDim2.new() }) end'),
  )
  expect([lines.length, lines.at(-1)]).toEqual([41, 'UI_CHECK: 45 issue(s) (5 more not shown)'])
})

test('a check opens the menu itself, and stops only the game that it started', async () => {
  const mode = async () => (await client.getStudioState()).state?.mode
  const setupCode = screen('Menu', 'add("Frame", "Panel")')
  expect(await runUiLayoutCheck(client, { ...check, setupCode })).toMatchObject({
    report: expect.stringContaining(PASS),
  })
  expect(await mode()).toBe('Play')

  // The user pressed Play only a moment ago.
  const reported = 'Current Studio Mode: Edit\nAvailable DataModels: Edit'
  studio.faults.tools.get_studio_state = { answers: reported, times: 1 }
  expect(await runUiLayoutCheck(client, check)).toMatchObject({ ok: true })
  expect(await mode()).toBe('Play')
  await client.call('start_stop_play', { is_start: false, studio_id: check.studioId })

  expect(await runUiLayoutCheck(client, { ...check, setupCode: 'error("no menu")' })).toMatchObject({
    error: expect.stringMatching(/^setup_code failed: .*no menu/),
  })
  expect(await mode()).toBe('Edit')

  const stop = new AbortController()
  const stopDuringStart = { signal: stop.signal, sleep: async () => stop.abort() }
  expect(await runUiLayoutCheck(client, { ...check, ...stopDuringStart })).toEqual({
    ok: false,
    error: 'The run was stopped, so layout measurement was not continued.',
  })
  expect(await mode()).toBe('Edit')
})

// Buttons built as the two theme skills say.
const THEME_BUTTONS = screen(
  'Menu',
  `local white = Color3.new(1, 1, 1)
  local function label(button)
    local text = add("TextLabel", "Label", { Text = "Buy", TextColor3 = white, BackgroundTransparency = 1, Position = UDim2.new() }, button)
    Instance.new("UIStroke", text).Thickness = 2
  end
  local rounded = add("TextButton", "Rounded", { BackgroundColor3 = white })
  Instance.new("UIStroke", rounded).ApplyStrokeMode = Enum.ApplyStrokeMode.Border
  local gradient = Instance.new("UIGradient", rounded)
  gradient.Rotation = 90
  gradient.Color = ColorSequence.new(Color3.fromRGB(163, 253, 28), Color3.fromRGB(92, 239, 0))
  label(rounded)
  local green = Color3.fromRGB(75, 190, 75)
  local studded = add("TextButton", "Studded", { BackgroundColor3 = green:Lerp(Color3.new(), 0.35), Position = UDim2.fromOffset(500, 500) })
  add("Frame", "Face", { BackgroundColor3 = green, Position = UDim2.new(), Size = UDim2.new(1, 0, 1, -4) }, studded)
  label(studded)`,
)

const template = (name: string) => readFileSync(join(CONTENT_FOLDER, `templates/${name}.luau`), 'utf8')

test.each([
  [
    'a dialog of the kit with cards',
    `local UI = (function()
${template('ui-kit')}
end)()
local screen = UI.gui(game:GetService("Players").LocalPlayer.PlayerGui, "Menu")
local _, scroll = UI.dialog(screen, { Title = "Shop", Icon = "rbxassetid://1" })
UI.grid(scroll, 3)
for index, color in { "green", "red", "blue", "grey", "gold" } do
	local card = UI.card(scroll, index)
	UI.text(card, { Text = "Sword", Plain = true, Size = UDim2.new(1, -16, 0, 30), Position = UDim2.fromOffset(8, 8) })
	UI.buy(card, { Text = "50", Icon = "rbxassetid://1", color = color })
end`,
  ],
  ['the reel', template('vertical-reel-roll')],
  ['the wheel', template('wheel-spin')],
])('%s passes on every screen', async (_name, code) => {
  const options = { screenGuiNames: [], viewports: Object.values(UI_VIEWPORTS) }
  expect(await findingsIn(code, options)).toEqual([[PASS], [PASS], [PASS]])
})

test('buttons in the look of both themes pass', async () => {
  expect(await findingsIn(THEME_BUTTONS)).toEqual([[PASS]])
})
