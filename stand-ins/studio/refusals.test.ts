/*
 * Checks which calls are refused, on which side and with what message, along with some behaviour
 * of stores, prompts and touches. One place is built and started for all tests, so stored keys,
 * shared values and moved characters last from one test to the next. Each piece of Luau gets the
 * same helper names put before it and comes back as text, with a failure marked by "ERROR", so
 * that tables of code and expected text can drive most tests.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openPlace, type Place } from './place.ts'

/**
 * The remotes keep their class names as names, and the helpers find them by these. The anchored
 * spawn is a wide floor and also serves as the anchored part in the refusals below.
 */
const BUILD = `
  Instance.new("RemoteEvent", game.ReplicatedStorage)
  Instance.new("RemoteFunction", game.ReplicatedStorage)
  local spawn = Instance.new("SpawnLocation", workspace)
  spawn.Anchored, spawn.Size = true, Vector3.new(200, 1, 200)`

/**
 * Runs before every piece of code, on the client too, so it may use only what both sides can
 * reach. A store without arguments is called "Saves"; a second argument is passed on as the scope,
 * even when empty. A part without a parent stays outside the world, which one refusal relies on.
 */
const NAMES = `
  local event, invoke = game.ReplicatedStorage.RemoteEvent, game.ReplicatedStorage.RemoteFunction
  local player, figure = game.Players.Player1, workspace.Player1
  local function service(name) return game:GetService(name) end
  local function store(...) return service("DataStoreService"):GetDataStore(... or "Saves", select(2, ...)) end
  local function ordered() return service("DataStoreService"):GetOrderedDataStore("Saves") end
  local function part(parent, position)
    local made = Instance.new("Part")
    made.Position, made.Parent = position or Vector3.new(50, 1, 50), parent
    return made
  end`

let place: Place
beforeAll(async () => {
  place = await openPlace({ build: BUILD, isClockStopped: true })
  await place.start()
})
afterAll(() => place.close())

/**
 * Returns a failure as text instead of throwing it, since most tests here expect one.
 */
async function run(code: string, side: 'Server' | 'Client' = 'Server') {
  const result = await place.run(`${NAMES}\n${code}`, side)
  return result.ok ? result.text : `ERROR ${result.error}`
}

test.each([
  ['Server', 'store()'],
  ['Server', 'service("MemoryStoreService"):GetHashMap("Lobby")'],
  ['Server', 'service("MessagingService"):PublishAsync("News", 1)'],
  ['Server', 'service("PhysicsService"):RegisterCollisionGroup("Ghosts")'],
  ['Server', 'service("MarketplaceService").ProcessReceipt = print'],
  ['Server', 'event.OnServerEvent:Connect(print)'],
  ['Server', 'invoke.OnServerInvoke = print'],
  ['Server', 'game:BindToClose(print)'],
  ['Server', 'player:LoadCharacter()'],
  ['Server', 'figure.HumanoidRootPart:SetNetworkOwner(nil)'],
  ['Server', 'figure.Humanoid:ApplyDescription(Instance.new("HumanoidDescription"))'],
  ['Client', 'event.OnClientEvent:Once(print)'],
  ['Client', 'invoke.OnClientInvoke = print'],
  ['Client', 'service("RunService").RenderStepped:Connect(print):Disconnect()'],
  ['Client', 'service("ContextActionService"):BindAction("Use", print, false, Enum.KeyCode.Q)'],
  ['Client', 'game.StarterGui:SetCore("ResetButtonCallback", false)'],
  ['Client', 'assert(player:GetMouse(), "no mouse on the server")'],
] as const)('only the %s may run %s', async (side, code) => {
  // Empty text means that the code neither failed nor returned a value. The second run proves that
  // the refusal comes from the side and not from the code, as its message must name a side.
  expect(await run(code, side)).toBe('')
  expect(await run(code, side === 'Server' ? 'Client' : 'Server')).toMatch(/^ERROR .*(server|client|local script)/i)
})

test("CoreGui is open to Studio's tools and closed to the game's scripts", async () => {
  const code = 'Instance.new("ScreenGui").Parent = game.CoreGui'
  expect(await run(code, 'Client')).toBe('')
  for (const source of [code, 'game:GetService("CoreGui"):GetChildren()']) {
    // The console lasts across tests, so it is cleared first; otherwise the message of the first
    // source would also satisfy the second. The sources use double quotes only, because they are
    // put between single ones.
    await run(
      `service("LogService"):ClearOutput()
      local script = Instance.new("LocalScript")
      script.Source, script.Parent = '${source}', player.PlayerGui`,
      'Client',
    )
    expect(await place.ask('console')).toContain("cannot access 'CoreGui'")
  }
})

// Limits are tried one step beyond: 51 characters, where a later test stores a key of 50, and page
// sizes of 0 and 101, where Roblox allows 1 to 100.
test.each([
  ['store(string.rep("n", 51))', 'name is too long'],
  ['store("Saves", "")', "scope can't be empty"],
  ['store():GetAsync("")', '101:'],
  ['store():SetAsync(string.rep("k", 51), 1)', '102:'],
  ['store():SetAsync("k", Vector3.one)', '104: Cannot store Vector3'],
  ['store():SetAsync("k", { pets = { { color = Color3.new() } } })', '104: Cannot store Color3'],
  ['store():UpdateAsync("k", function() return { home = workspace } end)', '104: Cannot store Instance'],
  ['store():SetAsync("k", { 1, 2, name = "mixed" })', '104:'],
  ['store():SetAsync("k", { [1234] = true })', '104:'],
  ['store():SetAsync("k", { 1, nil, 3 })', '104:'],
  ['store():SetAsync("k", { "\\255" })', '104:'],
  ['store():SetAsync("k", { 0 / 0 })', '104:'],
  ['local loop = {} loop.self = loop store():SetAsync("k", loop)', '104:'],
  ['store():SetAsync("k", string.rep("x", 4194304))', '105:'],
  ['store():UpdateAsync("k", function() task.wait() return 1 end)', 'cannot yield'],
  ['store():IncrementAsync("k", 0.5)', '103:'],
  ['ordered():SetAsync("k", 1.5)', '103: double'],
  ['ordered():UpdateAsync("k", function() return "first" end)', '103: string'],
  ['ordered():GetSortedAsync(false, 101)', '106:'],
  ['ordered():GetSortedAsync(false, 0)', '106:'],
  ['ordered():GetSortedAsync(false, 10):AdvanceToNextPageAsync()', 'No pages'],
  ['part():SetNetworkOwner(nil)', 'descendent of Workspace'],
  ['workspace.SpawnLocation:SetNetworkOwner(nil)', 'Anchored'],
  [
    'local weld = Instance.new("WeldConstraint", workspace) weld.Part0, weld.Part1 = part(workspace), workspace.SpawnLocation weld.Part0:GetNetworkOwner()',
    'welded to Anchored',
  ],
  ['part(workspace):SetNetworkOwner(figure)', 'only takes player'],
  ['event:FireClient(figure)', 'must be a Player'],
  ['workspace:SetAttribute("Max Speed", 1)', 'is invalid'],
  ['workspace:SetAttribute("RBXSpeed", 1)', 'reserved'],
])('Roblox refuses %s', async (code, refusal) => {
  // The refusal is used as a pattern, so characters such as brackets or dots in a new row have to
  // be escaped.
  expect(await run(code)).toMatch(new RegExp(`^ERROR .*${refusal}`))
})

test('a store keeps a copy of what fits, apart from the ordered store of the same name', async () => {
  // The table is changed after saving, and so is the table that was read back, yet "Fox" must
  // remain. Having the same list under two keys is no loop, and the metatable doesn't stop the
  // save.
  const code = `
    local key, pets = string.rep("k", 50), { "Fox" }
    store():SetAsync(key, setmetatable({ pets = pets, again = pets }, { __index = print }))
    pets[1] = "Dog"
    store():GetAsync(key).pets[1] = "Cat"
    return store():GetAsync(key).pets, ordered():GetAsync(key)`
  expect(await run(code)).toBe('["Fox"], nil')
})

test.each([
  ['is shown', '', '1'],
  ['is switched off', 'prompt.Enabled = false', '0'],
  ['is out of reach', 'prompt.MaxActivationDistance = 1', '0'],
])('holding a prompt that %s', async (_, change, triggers) => {
  // The character is put 3.5 studs above the middle of the spawn, within reach of a prompt by
  // default but beyond a distance of 1.
  await run(`
    figure:PivotTo(workspace.SpawnLocation.CFrame + Vector3.new(0, 3.5, 0))
    local prompt = Instance.new("ProximityPrompt", workspace.SpawnLocation)
    ${change}
    shared.triggers = 0
    prompt.Triggered:Connect(function() shared.triggers += 1 end)`)
  await run('workspace.SpawnLocation.ProximityPrompt:InputHoldBegin()', 'Client')
  // The prompt is destroyed so that the next row finds its own by the same name and not this one.
  expect(await run('workspace.SpawnLocation.ProximityPrompt:Destroy() return shared.triggers')).toBe(triggers)
})

test('a part that was added to a character touches things, once each', async () => {
  await place.ask('addGuest')
  // The characters stand apart from each other and from the target, so only the added parts can
  // make these contacts. They are connected before time moves on, and a second report of one
  // contact would lengthen the list.
  await run(`
    figure:PivotTo(CFrame.new(-40, 3.5, 0))
    workspace.Player2:PivotTo(CFrame.new(-60, 3.5, 0))
    local target = part(workspace, Vector3.new(-50, 20, 0))
    target.Name, target.Anchored = "Target", true
    shared.touched = {}
    for _, aim in { target, workspace.Player2.Head } do
      local hitbox = part(figure, aim.Position + Vector3.new(0, 0.8, 0))
      hitbox.Touched:Connect(function(hit) table.insert(shared.touched, hit.Name) end)
    end`)
  await place.ask('advance', { seconds: 0.1 })
  expect(await run('table.sort(shared.touched) return shared.touched')).toBe('["Head","Target"]')
})
