import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestPlace } from '../studio/studio-fixture.ts'
import { buildLintCode } from './geometry-lint.ts'

let place: Awaited<ReturnType<typeof openTestPlace>>
beforeAll(async () => {
  place = await openTestPlace({ isClockStopped: true })
})
afterAll(() => place.close())

const ADD = `
for _, instance in workspace:GetChildren() do
	if instance:IsA("Part") or instance.ClassName == "Model" then instance:Destroy() end
end
local function add(name, position, size, parent)
	local part = Instance.new("Part")
	part.Name = name
	part.Anchored = true
	part.Position = Vector3.new(table.unpack(position))
	part.Size = Vector3.new(table.unpack(size or { 2, 2, 2 }))
	part.Parent = parent or workspace
	return part
end
`

const output = async () => String(await place.studio.windows[0]?.place.ask('console'))

/** What the check prints in a place built so. */
async function lint(build: string): Promise<string[]> {
  await place.studio.run(ADD + build)
  const before = await output()
  await place.studio.run(buildLintCode(0.4, 'CHECKED'))
  await place.clock.sleep(900)
  expect(await output()).toBe(before)
  for (;;) {
    await place.clock.sleep(200)
    const lines = (await output()).slice(before.length).trim().split('\n')
    if (lines.at(-1) === 'CHECKED') return lines.slice(0, -1).map((line) => line.replace('[LINT] ', ''))
  }
}

const FLOOR = 'add("Floor", { 0, -1, 0 }, { 100, 2, 100 }) add("Wall", { 40, 1, 40 })\n'
const LIGHTS = expect.stringMatching(/^LIGHTS: 0 enabled, max brightness 0\.0, 0 at 8\+; Lighting\.Ambient=/)

test.each([
  ['a sound place', '', []],
  [
    'parts in one place, one of them turned by half',
    'add("B", { 1, 1, 1 }) add("A", { 1, 1, 1 }).CFrame *= CFrame.Angles(0, math.pi, 0)',
    ['OVERLAP (z-fighting) A / B x1, e.g. Workspace.A'],
  ],
  [
    'one part copied onto itself',
    'for _ = 1, 4 do add("Copy", { 1, 1, 1 }) end',
    ['OVERLAP (z-fighting) Copy / Copy x6, e.g. Workspace.Copy'],
  ],
  [
    'halves that reach into each other',
    'add("A", { 1, 1, 1 }) add("B", { 2, 1, 1 })',
    ['OVERLAP (z-fighting) B / A x1, e.g. Workspace.B'],
  ],
  ['neighbours', 'add("A", { 1, 1, 1 }) add("B", { 3, 1, 1 })', []],
  ['parts whose centres lie in different cells', 'add("A", { 7.9, 1, 1 }) add("B", { 8.1, 1, 1 })', []],
  ['a quarter turn', 'add("A", { 1, 1, 1 }) add("B", { 1, 1, 1 }).CFrame *= CFrame.Angles(0, math.pi / 2, 0)', []],
  [
    'a carpet as high as the floor',
    'add("Carpet", { 60, -1, 0 }, { 40, 2, 20 }).Material = "Fabric" add("Twig", { 0, -0.49, 0 }, { 1, 1, 1 }).Color = Color3.new()',
    [
      'COPLANAR (z-fighting, top faces at the same height) Carpet / Floor x2, e.g. Workspace.Floor: lower, raise or delete one',
      'COPLANAR (z-fighting, top faces at the same height) Floor / Twig x1, e.g. Workspace.Floor: lower, raise or delete one',
    ],
  ],
  ['a carpet like the floor', 'add("Carpet", { 0, -1, 0 }, { 20, 2, 20 })', []],
  [
    'a lamp in the air beside a character',
    `add("Lamp", { 0.4, 20, 9 }) add("Lamp", { 30, 20, 9 }) add("Ghost", { 0, 40, 0 }).Transparency = 1
    local model = Instance.new("Model", workspace) Instance.new("Humanoid", model) add("Hat", { 2, 20, 9 }, nil, Instance.new("Model", model))`,
    ['FLOATING (touches nothing) Lamp x2, e.g. Workspace.Lamp at (0, 20, 9)'],
  ],
  [
    'parts below the floor',
    'add("Post", { 0, -3, 0 }, { 1, 2.2, 1 }) add("Void", { 0, -600, 0 }).CanCollide = false',
    ['BELOW Y=-3: 1 part(s), e.g. Workspace.Post'],
  ],
  ['the Baseplate of a new place', 'add("Baseplate", { 0, -8, 300 }, { 500, 16, 500 })', []],
])('%s', async (_, build, problems) => {
  const found = await lint(FLOOR + build)
  expect(found.slice(0, -2).sort()).toEqual(problems)
  const clean = problems.length === 0 ? ': no overlap, floating or below-floor parts found' : ''
  expect(found.slice(-2)).toEqual([LIGHTS, expect.stringMatching(new RegExp(`^checked \\d+ parts${clean}$`))])
})

test('a world full of faults says no more than its first 24', async () => {
  const found = await lint(
    'for index = 1, 40 do add("Lamp" .. index, { 0, index, 0 }) add("Lamp" .. index, { 0, index, 0 }) end',
  )
  expect(found).toHaveLength(24)
})

test('a city is checked', async () => {
  const found = await lint(`
for x = 1, 100 do
	for z = 1, 50 do
		local tile = add("Tile" .. z % 2, { x * 16, 0, z * 16 }, { 16.8, 1, 16 })
		tile.Color = Color3.new(x % 2, 0, 0)
	end
end`)
  expect(found[0]).toMatch(/^COPLANAR/)
  expect(found.at(-1)).toBe('checked 5000 parts')
})
