import { expect, test } from 'vitest'
import { onlyReads } from './reading-luau.ts'

test.each([
  'return #workspace:GetDescendants()',
  'local n = 0 for _, part in workspace:GetDescendants() do if part:IsA("BasePart") then n += 1 end end return n',
  'local names = {} for _, p in game.Players:GetPlayers() do table.insert(names, p.Name) end return table.concat(names, ", ")',
  'return game:GetService("Selection"):Get()[1].Name',
  'return { name = workspace.Door.Name, size = workspace.Door.Size, [1] = 2 }',
  'local a, b = workspace.A, 1 a, b = b, a return a == b',
  'return string.format("%d parts", #workspace:GetChildren()), (workspace.Name):lower()',
  'return `{#workspace:GetChildren()} parts (of {workspace:GetAttribute("Most")}), \\{part:Destroy()\\}`',
  '-- part:Destroy()\n--[[ part.Name = "x" ]] return "part:Destroy()", [==[ part.Name = "x"]] ]==]',
  'local function depth(part) if part.Parent then return 1 + depth(part.Parent) end return 0 end return depth(workspace.Door)',
  'local ok, size = pcall(function() return workspace.Door.Size end) return ok and size.X <= 4',
  'return #workspace:GetPartBoundsInBox(CFrame.new(0, 5, 0), Vector3.new(9, 9, 9))',
])('only reads: %s', (code) => {
  expect(onlyReads(code)).toBe(true)
})

test.each([
  'game.Workspace.Door.Name = "Gate"',
  'workspace["Door"].Size *= 2',
  'workspace.Door["Name"] = "Gate"',
  'local n = 0 workspace.Door.Name, n = "Gate", 1',
  'local list = { function() local n = 0 workspace.Door.Name, n = "Gate", 1 end }',
  'function workspace.Door.OnInvoke() end',
  'workspace.Door:Destroy()',
  'workspace.Door:Clone()',
  'workspace.Door:Issue()',
  'workspace.Door["Destroy"](workspace.Door)',
  'workspace.Door.Destroy(workspace.Door)',
  'local destroy = workspace.Door.Destroy destroy(workspace.Door)',
  'local print = workspace.Door.Destroy print(workspace.Door)',
  'local table = workspace.Door table.Destroy(table)',
  'local function run(call) call(workspace.Door) end run(workspace.Door.Destroy)',
  'pcall(workspace.Door.Destroy, workspace.Door)',
  '(workspace.Door.Destroy)(workspace.Door)',
  'workspace.Door.Touched:Connect(print)',
  'Instance.new("Part", workspace)',
  'require(game.ServerScriptService.Shop)',
  'require "Shop"',
  'loadstring("x()")()',
  'rawset(shared, "open", true)',
  'return "--" .. tostring(workspace.Door:Destroy())',
  'return `{workspace.Door:Destroy()}`',
  'return `{ "}" .. tostring(workspace.Door:Destroy()) .. "{" }`',
  'return `a{tostring(`{workspace.Door:Destroy()}`)}`',
])('may change the place: %s', (code) => {
  expect(onlyReads(code)).toBe(false)
})
