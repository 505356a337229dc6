import { afterAll, beforeAll, expect, test } from 'vitest'
import { openPlace, type Place } from './place.ts'

let place: Place
beforeAll(async () => {
  place = await openPlace({})
})
afterAll(() => place.close())

const run = async (code: string) => {
  const result = await place.run(code)
  return result.ok ? result.text : `ERROR ${result.error}`
}

test.each([
  ['return workspace.Door', 'ERROR Door is not a valid member of Workspace "Workspace"'],
  ['Instance.new("Bark")', 'ERROR Unable to create an Instance of type "Bark"'],
  ['Instance.new("Part").Size = 5', 'ERROR Unable to assign property Size. Vector3 expected, got number'],
  ['Instance.new("Frame").AbsoluteSize = 5', 'ERROR Unable to assign property AbsoluteSize. Property is read only'],
  [
    'Instance.new("Part").Transparency = "high"',
    'ERROR Unable to assign property Transparency. number expected, got string',
  ],
  ['Instance.new("Part").Material = "Cheese"', 'ERROR Invalid value "Cheese" for enum Material'],
  [
    'return pcall(function()\nfor _ in pairs(nil) do end end)',
    "false, code:2: invalid argument #1 to 'pairs' (table expected, got nil)",
  ],
  ['return workspace + 1', 'ERROR code:1: attempt to perform arithmetic (add) on Instance and number'],
  ['Instance.new("Part").Position.X = 1', 'ERROR code:1: X cannot be assigned to'],
  ['return Enum.Material.Cheese', 'ERROR Cheese is not a valid member of "Enum.Material"'],
  ['game:GetService("Cheese")', "ERROR 'Cheese' is not a valid Service name"],
  ['local part\nreturn part.Size', "ERROR code:2: attempt to index nil with 'Size'"],
  ['local part = Instance.new("Part") part.Material = "Neon" return part.Material', 'Enum.Material.Neon'],
  ['return CFrame.new(1, 2, 3) * CFrame.Angles(0, math.pi / 2, 0) * Vector3.new(0, 0, -1)', '0, 2, 3'],
  [
    'return typeof(workspace), type(workspace), typeof(Vector3.one), type(CFrame.identity)',
    'Instance, userdata, Vector3, userdata',
  ],
  [
    'return Color3.fromRGB(255, 128, 0), UDim2.new(0.5, 0, 1, -8), BrickColor.new("Bright red")',
    '1, 0.501961, 0, {0.5, 0}, {1, -8}, Bright red',
  ],
  [
    'local model = Instance.new("Model") Instance.new("Part", model).Position = Vector3.one model.WorldPivot = CFrame.identity return model:Clone():GetPivot().Position',
    '0, 0, 0',
  ],
])('%s', async (code, expected) => {
  expect(await run(code)).toBe(expected)
})

test.each([
  ['Position', 'Vector3.new(0, 9, 0)', 'on top of another part, without what is welded to it', '10, 5'],
  ['CFrame', 'CFrame.new(0, 9, 0)', 'exactly there, with what is welded to it', '9, 14'],
])('%s = %s puts a part %s', async (property, value, _, heights) => {
  const code = `
    local function partAt(height)
      local part = Instance.new("Part")
      part.CFrame = CFrame.new(0, height, 0)
      part.Parent = workspace
      return part
    end
    local moved, welded, other, weld = partAt(0), partAt(5), partAt(9), Instance.new("WeldConstraint", workspace)
    weld.Part0, weld.Part1 = moved, welded
    moved.${property} = ${value}
    local heights = \`{moved.Position.Y}, {welded.Position.Y}\`
    for _, part in { moved, welded, other } do part:Destroy() end
    return heights`
  expect(await run(code)).toBe(heights)
})

test('waiting code goes on at its time, in order', async () => {
  const code = `
    local heard = {}
    task.delay(0.03, table.insert, heard, "late")
    task.defer(table.insert, heard, "deferred")
    task.spawn(table.insert, heard, "now")
    task.wait(0.06)
    return table.concat(heard, " ")`
  expect(await run(code)).toBe('now deferred late')
})

test('a module runs once for all who ask for it', async () => {
  const code = `
    local module = Instance.new("ModuleScript")
    module.Source = "local calls = 0 return function() calls += 1 return calls end"
    return require(module)() + require(module)()`
  expect(await run(code)).toBe('3')
})

test('a module may take its time', async () => {
  const code = `
    local module = Instance.new("ModuleScript")
    module.Source = "task.wait(0.02) return 'ready'"
    return require(module)`
  expect(await run(code)).toBe('ready')
})

test('two modules that need each other fail', async () => {
  const code = `
    for name, other in { First = "Second", Second = "First" } do
      local module = Instance.new("ModuleScript")
      module.Name, module.Source, module.Parent = name, "return require(script.Parent." .. other .. ")", workspace
    end
    return require(workspace.First)`
  expect(await run(code)).toBe('ERROR Requested module experienced an error while loading')
})

test('a landscape is made of thousands of fills, and air takes away what it covers', async () => {
  const made = `
    for x = 1, 100 do
      for z = 1, 100 do
        workspace.Terrain:FillBlock(CFrame.new(x * 4, 0, z * 4), Vector3.new(4, x, 4), Enum.Material.Grass)
      end
    end
    workspace.Terrain:FillBall(Vector3.new(200, 0, 200), 60, Enum.Material.Air)
    local function ground(x)
      local hit = workspace:Raycast(Vector3.new(x, 100, 200), Vector3.new(0, -200, 0))
      return hit and hit.Material
    end
    return ground(20), ground(200)`
  expect(await run(made)).toBe('Enum.Material.Grass, nil')
})

test('a large place is made and searched quickly', async () => {
  const before = process.cpuUsage()
  const made = `
    for index = 1, 20000 do
      local part = Instance.new("Part")
      part.Size = Vector3.new(1, index % 5, 1)
      part.Parent = workspace
    end`
  expect(await run(made)).toBe('')
  const count = `
    local count = 0
    for _, part in workspace:GetDescendants() do
      if part:IsA("BasePart") and part.Size.Y > 2 then count += 1 end
    end
    return count`
  expect(await run(count)).toBe('8000')
  const { user, system } = process.cpuUsage(before)
  expect((user + system) / 1_000_000).toBeLessThan(5)
})
