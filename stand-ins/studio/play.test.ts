/*
 * Plays the starter place and checks the effects in the game. A fresh place is opened and started
 * before each test and closed after it, so no test sees another's changes. Most tests act through
 * Luau or pressed keys, pass time with "advance", then read values back as text or look at the
 * console. Tests that need other content from the start stop the game, change the place in Edit
 * and start it again.
 */
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { noFaults } from './faults.ts'
import { openPlace, type Place } from './place.ts'
import { starterPlace } from './starter-place.ts'
import { captureTools } from './tools/capture.ts'

let place: Place
beforeEach(async () => {
  // The option comes after the spread, so it wins over whatever the starter place sets. Time in
  // these tests is then moved by their own "advance" requests, which makes waits exact instead of
  // dependent on the machine.
  place = await openPlace({ ...starterPlace(), isClockStopped: true })
  await place.start()
})
afterEach(() => place.close())

/**
 * Turns a failed run into a thrown error, so that a test ends at the Luau that broke and not at a
 * later, misleading comparison. Several returned values arrive as one text, joined as in "Shop,
 * nil".
 */
const on = (side: 'Edit' | 'Server' | 'Client') => async (code: string) => {
  const result = await place.run(code, side)
  if (!result.ok) throw new Error(result.error)
  return result.text
}
const edit = on('Edit')
const server = on('Server')
const client = on('Client')
const press = (input: object) => place.ask('input', input)
/**
 * The order matters: the button requests carry no path, so the element has to be named before the
 * press and the release.
 */
const click = async (path: string) => {
  await press({ path })
  await press({ button: 'MouseButton1', isDown: true })
  await press({ button: 'MouseButton1', isDown: false })
}

test('a click buys what the shop sells, and the server keeps the purse', async () => {
  await click('PlayerGui.ShopGui.OpenButton')
  await click('PlayerGui.ShopGui.Menu.Items.Apple')
  expect(await client('return game.Players.LocalPlayer.PlayerGui.ShopGui.Menu.Title.Text')).toBe('You bought: Apple')
  // The purse holds 25 at the start, as the test of a leaving player shows, so 20 means that 5
  // were taken. It is read on the server because the click happened on the client.
  expect(await server('return game.Players.Player1.leaderstats.Coins.Value')).toBe('20')
})

test('the door swings open for whoever stands before it, and players see it', async () => {
  const isOpen = 'return workspace.Shop.Door.Orientation.Y < -90'
  await server('workspace.Player1:PivotTo(CFrame.new(0, 4, 14))')
  // The key is not released, so it counts as held through both waits. The door must still be shut
  // after 2 seconds and open after 2 + 2.5 = 4.5 seconds.
  await press({ key: 'E', isDown: true })
  await place.ask('advance', { seconds: 2 })
  expect(await client(isOpen)).toBe('false')
  await place.ask('advance', { seconds: 2.5 })
  expect(await client(isOpen)).toBe('true')
})

test('a character walks, and a coin that it touches is its own', async () => {
  await client(`
    local humanoid = game.Players.LocalPlayer.Character.Humanoid
    humanoid:MoveTo(Vector3.new(16, 0, 20))`)
  await place.ask('advance', { seconds: 2 })
  // The walk was ordered on the client, but purse and coin are read on the server: 25 + 5 = 30,
  // and a transparency of 1 means that the coin is no longer visible.
  expect(await server('return game.Players.Player1.leaderstats.Coins.Value, workspace.Coins.Coin2.Transparency')).toBe(
    '30, 1',
  )
})

test('a respawn takes the screens that scripts have built, except those that stay', async () => {
  // ResetOnSpawn becomes true for "Goes" alone. The expected count of 2 leaves room for "Stays"
  // and one more child, so a screen that a respawn copies twice fails the test as well.
  await client(`
    for _, name in { "Stays", "Goes" } do
      local screen = Instance.new("ScreenGui")
      screen.Name, screen.ResetOnSpawn = name, name == "Goes"
      screen.Parent = game.Players.LocalPlayer.PlayerGui
    end`)
  await server('game.Players.Player1:LoadCharacterAsync()')
  await place.ask('advance', { seconds: 1 })
  expect(
    await client(`
      local screens = game.Players.LocalPlayer.PlayerGui
      return screens:FindFirstChild("Stays") ~= nil, screens:FindFirstChild("Goes") ~= nil, #screens:GetChildren()`),
  ).toBe('true, false, 2')
})

test('a sword comes to hand, follows it, and strikes on both sides', async () => {
  // The game already runs here. The sword has to be in StarterPack before the player joins, hence
  // the stop, the change in Edit and the new start.
  await place.stop()
  // Both scripts get the same source and print their own class name, so the console tells which
  // side heard each event.
  await edit(`
    local sword = Instance.new("Tool")
    sword.Name = "Sword"
    local handle = Instance.new("Part")
    handle.Name, handle.Parent = "Handle", sword
    for _, className in { "Script", "LocalScript" } do
      local listener = Instance.new(className)
      listener.Source = [[
        local sword = script.Parent
        sword.Equipped:Connect(function() print(script.ClassName, "holds", sword.Parent) end)
        sword.Activated:Connect(function() print(script.ClassName, "strikes") end)]]
      listener.Parent = sword
    end
    sword.Parent = game.StarterPack`)
  await place.start()
  await press({ key: 'One', isDown: true })
  await press({ key: 'One', isDown: false })
  await press({ button: 'MouseButton1', isDown: true })
  // W stays down during the second that follows, so the hand moves and the sword has to keep up
  // with it.
  await press({ key: 'W', isDown: true })
  await place.ask('advance', { seconds: 1 })
  // Sorted, because the order between server and client is not what is tested. The comparison is
  // with the whole list, so an event that fires twice on one side fails too.
  expect(
    String(await place.ask('console'))
      .split('\n')
      .sort(),
  ).toEqual(['LocalScript holds Player1', 'LocalScript strikes', 'Script holds Player1', 'Script strikes'])
  const reach =
    'local figure = workspace.Player1 return (figure.Sword.Handle.Position - figure.RightHand.Position).Magnitude < 1'
  expect([await server(reach), await client(reach)]).toEqual(['true', 'true'])
})

test('a loose ball falls onto the pad that waits for it, and an explosion spares nobody near', async () => {
  // The listener is connected before pad and ball enter the world, so the first contact can't be
  // missed. Only the pad is anchored, which lets the ball fall. The explosion is set at the
  // character and not at the pad, which lies hundreds of studs away.
  await server(`
    local pad, ball = Instance.new("Part"), Instance.new("Part")
    pad.Name, pad.Anchored, pad.CFrame = "Pad", true, CFrame.new(300, 0, 300)
    ball.Name, ball.Shape, ball.CFrame = "Ball", Enum.PartType.Ball, CFrame.new(300, 8, 300)
    pad.Touched:Connect(function(hit)
      print(hit, "landed")
      local explosion = Instance.new("Explosion")
      explosion.Position = workspace.Player1:GetPivot().Position
      explosion.Parent = workspace
    end)
    pad.Parent, ball.Parent = workspace, workspace`)
  await place.ask('advance', { seconds: 2 })
  expect(await place.ask('console')).toBe('Ball landed')
  expect(await client('return game.Players.LocalPlayer.Character.Humanoid.Health')).toBe('0')
})

test('whoever falls out of the world comes back', async () => {
  await place.ask('advance', { seconds: 0.1 })
  // By default Roblox removes what falls below -500, so the character has 20 studs left to fall
  // and dies well within 2 seconds. The default respawn time of 5 seconds then fits into the
  // second wait.
  await server('workspace.Player1:PivotTo(CFrame.new(0, -480, 0))')
  await place.ask('advance', { seconds: 2 })
  expect(await server('return workspace.Player1.Humanoid.Health')).toBe('0')
  await place.ask('advance', { seconds: 5 })
  expect(
    await client('local figure = workspace.Player1 return figure.Humanoid.Health, figure.Head.Position.Y > 0'),
  ).toBe('100, true')
})

test('a player joins the team that takes everybody, and may change', async () => {
  await place.stop()
  // Only Red is AutoAssignable, so the team of a player who joins is certain, whatever order the
  // loop takes.
  await edit(`
    for name, color in { Red = "Bright red", Blue = "Bright blue" } do
      local team = Instance.new("Team")
      team.Name, team.TeamColor, team.AutoAssignable, team.Parent = name, BrickColor.new(color), name == "Red", game.Teams
    end`)
  await place.start()
  expect(await client('return game.Players.LocalPlayer.Team')).toBe('Red')
  // Only the colour is set. The team has to follow from it, on the server and on the client.
  await server('game.Players.Player1.TeamColor = BrickColor.new("Bright blue")')
  expect(await server('return #game.Teams.Red:GetPlayers(), #game.Teams.Blue:GetPlayers()')).toBe('0, 1')
  expect(await client('return game.Players.LocalPlayer.Team')).toBe('Blue')
})

test('a map that is taken out of storage begins to run', async () => {
  await server(`
    local map = Instance.new("Model")
    local trap = Instance.new("Script")
    trap.Source, trap.Parent = 'print("The trap is set")', map
    map.Name, map.Parent = "Map", game.ServerStorage`)
  // The empty console proves that the script stayed idle in storage. Without this check, one that
  // ran too early would pass as well.
  expect(await place.ask('console')).toBe('')
  await server('game.ServerStorage.Map.Parent = workspace')
  expect(await place.ask('console')).toBe('The trap is set')
})

test('what the server tells a player who joins waits for the script that listens', async () => {
  await place.stop()
  await edit('Instance.new("RemoteEvent", game.ReplicatedStorage).Name = "Greet"')
  const write = (path: string, className: string, source: string) =>
    place.ask('writeScript', { side: 'Edit', path, className, source })
  await write(
    'ServerScriptService.Greeter',
    'Script',
    'game.Players.PlayerAdded:Connect(function(player) game.ReplicatedStorage.Greet:FireClient(player, workspace.Shop) end)',
  )
  // The server fires as the player joins, but this script connects a second later. The event must
  // be kept until then, and the shop must arrive as an instance that the client can print by name.
  await write(
    'StarterPlayer.StarterPlayerScripts.Guest',
    'LocalScript',
    'task.wait(1) game.ReplicatedStorage.Greet.OnClientEvent:Connect(function(shop) print("Welcome to", shop) end)',
  )
  await place.start()
  await place.ask('advance', { seconds: 2 })
  expect(await place.ask('console')).toContain('Welcome to Shop')
})

test('a script can save what a player has who leaves', async () => {
  // The listener outlives the run that connected it. Stop has to fire PlayerRemoving while the
  // player's leaderstats are still there to be read.
  await server(`game.Players.PlayerRemoving:Connect(function(player)
    print("Saves", player.leaderstats.Coins.Value)
  end)`)
  await place.stop()
  expect(await place.ask('console')).toBe('Saves 25')
})

test('nothing of the game is left after Stop', async () => {
  await server('workspace.Shop:Destroy() shared.kept = true')
  expect(await client('return workspace:FindFirstChild("Shop")')).toBe('nil')
  await place.stop()
  expect(await edit('return workspace.Shop.Name, shared.kept')).toBe('Shop, nil')
  // Uses place.run itself, because the helper for the client would throw and hide the result that
  // is compared here.
  expect(await place.run('return 1', 'Client')).toMatchObject({ ok: false, error: expect.stringContaining('Client') })
})

test('what fails in a script stands in the Output window', async () => {
  await server(`
    game:GetService("ScriptContext").Error:Connect(function(problem) shared.heard = problem end)
    local broken = Instance.new("Script")
    broken.Name = "Broken"
    broken.Source = "print('here')\\nlocal function open(door)\\n  door.Size = 1\\nend\\nopen()"
    broken.Parent = game.ServerScriptService`)
  expect(await server('return shared.heard')).toBe("ServerScriptService.Broken:3: attempt to index nil with 'Size'")
  expect(await place.ask('console')).toBe(`here
ServerScriptService.Broken:3: attempt to index nil with 'Size'
Stack Begin
Script 'ServerScriptService.Broken', Line 3 - function open
Script 'ServerScriptService.Broken', Line 5
Stack End`)
})

test('code that still runs ends with the game', async () => {
  // Not awaited yet, since nobody by that name ever comes. Stop must settle the promise, with a
  // failed result and not a rejection.
  const waiting = place.run('workspace:WaitForChild("Nobody")', 'Server')
  await place.stop()
  expect(await waiting).toEqual({ ok: false, error: 'The game was stopped before the code had ended' })
})

test('a picture shows the world with the screens over it, also on a large terrain', async () => {
  // The blocks lie in rows of 60, so 3100 of them fill 51 rows and part of another. The wall is
  // placed relative to the camera, which keeps it in view wherever the character stands, and Neon
  // keeps its red free of shading.
  await client(`
    for index = 1, 3100 do
      workspace.Terrain:FillBlock(CFrame.new(index % 60 * 4, -4, index // 60 * -4), Vector3.one * 4, Enum.Material.Grass)
    end
    local wall = Instance.new("Part")
    wall.Size, wall.CFrame = Vector3.new(3, 3, 1), workspace.CurrentCamera.CFrame * CFrame.new(0, 5, -10)
    wall.Color, wall.Material, wall.Anchored = Color3.new(1, 0, 0), "Neon", true
    wall.Parent = workspace
    local square = Instance.new("Frame")
    square.Size, square.BackgroundColor3 = UDim2.fromOffset(100, 100), Color3.new(0, 0, 1)
    square.Parent = game.Players.LocalPlayer.PlayerGui.ShopGui`)
  const [block] = await captureTools.screen_capture.run(
    { capture_id: 'test' },
    { place, form: 'current', faults: noFaults() },
  )
  // A picture has more pixels than the view.
  const view = await sharp(Buffer.from((block as { data: string }).data, 'base64'))
    .resize(1280)
    .png()
    .toBuffer()
  // Rounding to steps of 5 absorbs the loss: 253 becomes 255 and 2 becomes 0, while 252 becomes
  // 250 and fails.
  const colorAt = async (left: number, top: number) => {
    const color = await sharp(view).extract({ left, top, width: 1, height: 1 }).removeAlpha().raw().toBuffer()
    // A JPEG keeps colours only roughly.
    return [...color].map((channel) => Math.round(channel / 5) * 5)
  }
  expect(await colorAt(640, 100)).toEqual([255, 0, 0])
  expect(await colorAt(50, 100)).toEqual([0, 0, 255])
})
