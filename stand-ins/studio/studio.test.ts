import { setTimeout as sleep } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { DURATIONS_MS } from './durations.ts'
import { noFaults } from './faults.ts'
import { type Studio, startStudio } from './start-studio.ts'

let studio: Studio
const clients: Client[] = []

beforeAll(async () => {
  studio = await startStudio({ server: 'older' })
})
afterEach(() => {
  Object.assign(studio.faults, noFaults())
  for (const { place } of studio.windows.splice(1)) place.close()
})
afterAll(async () => {
  await Promise.all(clients.map((client) => client.close()))
  await studio.close()
})

/** Starts the MCP program, as an application does. */
async function connect({ program } = studio, onTools = (_names: string[]) => {}) {
  const onChanged = (_: unknown, tools: { name: string }[] | null) => onTools((tools ?? []).map(({ name }) => name))
  const client = new Client({ name: 'test', version: '1' }, { listChanged: { tools: { onChanged } } })
  await client.connect(new StdioClientTransport({ command: program }))
  clients.push(client)
  return async (name: string, input: Record<string, unknown> = {}) => {
    const reply = await client.callTool({ name, arguments: input })
    const [block] = reply.content as { text: string }[]
    return reply.isError ? `ERROR ${block?.text}` : (block?.text ?? '')
  }
}

const DOOR = 'game.Workspace.Shop.Door.OpenDoor'

test('a script is found, read and edited', async () => {
  const call = await connect()
  expect(await call('script_grep', { query: 'OPEN_SECONDS = %d' })).toBe(
    `Path: Workspace.Shop.Door.OpenDoor | Line: 3 | local OPEN_SECONDS = 4
Path: Workspace.Shop.Door.OpenDoor | Line: 4 | local STAYS_OPEN_SECONDS = 5`,
  )
  const line = {
    target_file: DOOR,
    should_read_entire_file: false,
    start_line_one_indexed: 5,
    end_line_one_indexed_inclusive: 5,
  }
  expect(await call('script_read', line)).toBe('     5→local OPEN_SECONDS = 4')
  const edits = [
    { old_string: 'OPEN_SECONDS = 4', new_string: 'OPEN_SECONDS = 2' },
    { old_string: 'OPEN_SECONDS = 2', new_string: 'OPEN_SECONDS = 1' },
  ]
  await call('multi_edit', { file_path: DOOR, edits })
  expect(await studio.source(DOOR)).toContain('local OPEN_SECONDS = 1\n')
})

test('scripts that a test writes are made where they are missing', async () => {
  await studio.setSource('ServerScriptService.Greeter', 'print(require(game.ReplicatedStorage.Words).hello)')
  await studio.setSource('game.ReplicatedStorage.Words', "return { hello = 'Hello' }")
  await studio.setSource('StarterPlayer.StarterPlayerScripts.Hint', 'print(1)')
  expect(await studio.source('game.ServerScriptService.Greeter')).toContain('Words')
  const classes = `local classes = {}
    for _, script in { game.ServerScriptService.Greeter, game.ReplicatedStorage.Words, game.StarterPlayer.StarterPlayerScripts.Hint } do
      table.insert(classes, script.ClassName)
    end
    return table.concat(classes, " ")`
  expect(await studio.run(classes)).toBe('Script ModuleScript LocalScript')
})

test.each([
  ['that is missing', 'refused', 'nowhere', 'local a = 1\nlocal b = 1'],
  ['that stands twice', 'refused', '= 1', 'local a = 1\nlocal b = 1'],
  ['that stands twice', 'first', '= 1', 'local a = 2\nlocal b = 1'],
  ['that stands twice', 'all', '= 1', 'local a = 2\nlocal b = 2'],
] as const)('an edit of a text %s, with repeated texts %s', async (_, repeatedText, old_string, expected) => {
  const call = await connect()
  const file_path = `game.ServerScriptService.${repeatedText}${old_string.length}`
  const source = 'local a = 1\nlocal b = 1'
  await call('multi_edit', { file_path, className: 'Script', edits: [{ old_string: '', new_string: source }] })
  studio.faults.repeatedText = repeatedText
  await call('multi_edit', { file_path, edits: [{ old_string, new_string: '= 2' }] })
  expect(await studio.source(file_path)).toBe(expected)
})

test('the place outlives the MCP program', async () => {
  const call = await connect()
  await call('execute_luau', { code: 'Instance.new("Model", workspace).Name = "Bakery"' })
  studio.faults.tools.inspect_instance = { exits: true, times: 1 }
  await expect(call('inspect_instance', { path: 'Workspace.Bakery' })).rejects.toThrow('Connection closed')
  await sleep(DURATIONS_MS.gap)
  const again = await connect()
  expect(await again('inspect_instance', { path: 'Workspace.Bakery' })).toContain('"className":"Model"')
})

test('with two windows the caller of an older server has to choose one', async () => {
  await studio.openPlace({ name: 'Obby', placeId: 77, build: 'workspace.Name = "Obby"' })
  const call = await connect()
  expect(await call('get_studio_state')).toBe('ERROR Unable to find an active Studio instance')
  const { studios } = JSON.parse(await call('list_roblox_studios'))
  expect(studios[1]).toEqual({ id: expect.any(String), name: 'Obby (placeId: 77)', active: false })
  await call('set_active_studio', { studio_id: studios[1].id })
  expect(await call('execute_luau', { code: 'return workspace.Name' })).toBe('Obby')
})

test('each call names its window, of which the list tells', async () => {
  const current = await startStudio({
    server: 'current',
    places: [{ name: 'Obby', placeId: 77, universeId: 7, build: 'workspace.Name = "Obby"' }],
  })
  onTestFinished(() => current.close())
  const call = await connect(current)
  const nameOf = (studio_id?: string) =>
    call('execute_luau', { code: 'return workspace.Name', datamodel_type: 'Edit', studio_id })
  expect(await nameOf()).toBe('Obby')

  const second = await current.openPlace({ name: 'Shop' })
  const startPage = current.openStartPage()
  expect(JSON.parse(await call('list_roblox_studios')).studios).toMatchObject([
    { mode: 'Edit', name: 'Obby (placeId: 77)', persistedToCloud: true, placeId: 77, universeId: 7 },
    { id: second.id, name: 'Shop', persistedToCloud: false, file: expect.stringMatching(/Shop\.rbxl$/) },
    { id: startPage, mode: 'Unavailable', name: null, state: 'Place is not open' },
  ])
  expect(await nameOf()).toMatch(/^ERROR This call is missing the required `studio_id`/)
  expect(await nameOf(second.id)).toBe('Workspace')
  expect(await nameOf(startPage)).toMatch(/^ERROR The requested `studio_id` is not connected/)
  await expect(call('set_active_studio', { studio_id: second.id })).rejects.toThrow('-32601')
  current.closeWindow(second.id)
  expect(await nameOf(second.id)).toMatch(/^ERROR The requested `studio_id` is not connected/)
})

test('tools are offered once a place is open', async () => {
  const current = await startStudio({ server: 'current', places: [] })
  onTestFinished(() => current.close())
  const offered: string[][] = []
  const call = await connect(current, (names) => offered.push(names))
  expect(await call('get_studio_state')).toMatch(/^ERROR No Roblox Studio instances are connected/)
  const { id } = await current.openPlace()
  await expect.poll(() => offered).toEqual([expect.arrayContaining(['script_read'])])
  current.closeWindow(id)
  await expect.poll(() => offered.at(-1)).toEqual([])
})

test('while the game runs, only its own data models are there', async () => {
  const current = await startStudio({ server: 'current' })
  onTestFinished(() => current.close())
  const call = await connect(current)
  const run = (datamodel_type?: string) => call('execute_luau', { code: 'return 1', datamodel_type })
  expect(await run()).toBe('ERROR datamodel_type is required')
  expect(await run('Server')).toBe('ERROR Server datamodel is not available in Edit mode')
  await current.windows[0]?.place.start()
  expect(await run('Edit')).toBe('ERROR Edit datamodel is not available in Play mode')
  expect(await run('Server')).toBe('1')
  expect(await call('get_studio_state')).toBe(`- Current Studio Mode: Play
- Available DataModels: Client, Server
- Focused DataModel in the viewport: Client`)
})

test('a game takes its time to start and to end, and Studio refuses calls meanwhile', async () => {
  const current = await startStudio({ server: 'current', places: [{ name: 'Obby' }] })
  onTestFinished(() => current.close())
  const call = await connect(current)
  const play = (is_start: boolean) => call('start_stop_play', { is_start })
  const run = (code: string, datamodel_type: string) => call('execute_luau', { code, datamodel_type })
  const hasCharacter = () => current.run('return game.Players.Player1.Character ~= nil', 'Server').catch(String)
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'] })
  const pass = (ms: number) => vi.setSystemTime(Date.now() + ms)

  expect(await play(true)).toBe('Game Started')
  expect(await call('list_roblox_studios')).toBe('{"studios":[]}')
  expect(await run('return 1', 'Server')).toMatch(/^ERROR Unable to reach Roblox Studio/)
  pass(DURATIONS_MS.absence)
  while ((await hasCharacter()) !== 'true') await sleep(1)
  expect(await play(false)).toBe("ERROR Start play hasn't finished yet")
  pass(DURATIONS_MS.start)

  expect(await play(false)).toBe('Game Stopped')
  while ((await hasCharacter()) === 'true') await sleep(1)
  expect(await play(true)).toBe("ERROR Stop play hasn't finished yet")
  expect(await call('get_studio_state')).toMatch(/^ERROR Unable to reach Roblox Studio/)
  pass(DURATIONS_MS.gap / 2 + 1)
  expect(await run('return 1', 'Edit')).toMatch(
    /^ERROR Network action ExecuteLuau.loadCode failed - Target is not reach/,
  )
  pass(DURATIONS_MS.gap)
  expect(await run('return 1', 'Edit')).toBe('1')
})

test('code that keeps Studio busy runs to its end, whatever Studio says', async () => {
  const current = await startStudio({ server: 'current', places: [{ name: 'Obby' }] })
  onTestFinished(() => current.close())
  const call = await connect(current)
  const code = 'for _ = 1, 3000000 do end workspace.Name = "Built"'
  expect(await call('execute_luau', { code, datamodel_type: 'Edit' })).toMatch(/^ERROR .*runCode.* not reachable/)
  expect(await current.run('return workspace.Name')).toBe('Built')
})

test('code can start and end a game of its own', async () => {
  const current = await startStudio({ server: 'current', places: [{ name: 'Obby' }] })
  onTestFinished(() => current.close())
  const service = 'local tests = game:GetService("StudioTestService")'
  const argsOfGame = () => current.run(`${service} return tests:GetTestArgs()`, 'Server').catch(String)
  await current.run(`${service} task.spawn(function() workspace.Name = tests:ExecutePlayModeAsync("mine") end)`)
  await expect.poll(argsOfGame).toBe('mine')
  await current.run(`${service} tests:EndTest("over")`, 'Server')
  await expect.poll(() => current.run('return workspace.Name')).toBe('over')

  await current.windows[0]?.place.start()
  expect(await argsOfGame()).toBe('nil')
  await expect(current.run(`${service} tests:ExecutePlayModeAsync("mine")`)).rejects.toThrow('already running')
})

test('Ctrl+Z brings back what a call has taken out, but nothing that it has destroyed', async () => {
  const current = await startStudio({ server: 'current', places: [{ name: 'Obby' }] })
  onTestFinished(() => current.close())
  const call = await connect(current)
  const run = (code: string) => call('execute_luau', { code, datamodel_type: 'Edit' })
  await run('for _, name in { "Kept", "Lost" } do Instance.new("Model", workspace).Name = name end')
  await run('workspace.Kept.Parent = nil workspace.Lost:Destroy()')
  await current.undo()
  expect(await run('return workspace:FindFirstChild("Kept"), workspace:FindFirstChild("Lost")')).toBe('Kept, nil')
})

test('replies are as short as those of the real server', async () => {
  const current = await startStudio({ server: 'current', places: [{ name: 'Obby' }] })
  onTestFinished(() => current.close())
  const call = await connect(current)
  const run = (code: string) => call('execute_luau', { code, datamodel_type: 'Edit' })
  expect(await run('return string.rep("x", 100001)')).toHaveLength(100_000)

  await run('for i = 1, 2000 do print("line", i) end')
  const output = await call('get_console_output')
  expect(output).toMatch(/^\[TRUNCATED DUE TO LENGTH LIMIT\]\n.*\nline 2000$/s)
  expect(output.length).toBeLessThan(10_100)
  await current.windows[0]?.place.start()
  expect(await call('get_console_output')).toBe('')
  await current.windows[0]?.place.stop()
  await expect.poll(() => call('get_studio_state')).toMatch('Mode: Edit')

  const tree = await call('search_game_tree', { datamodel_type: 'Edit', head_limit: 30 })
  expect(tree).toMatch(/^Note: Output limited to 30 nodes \(results truncated\)\n\n\[\{"fullPath":"Obby"/)
  await run('for i = 1, 2 do Instance.new("Part", workspace).Name = "Tree" end')
  expect(JSON.parse(await call('inspect_instance', { path: 'workspace.tree' }))).toMatchObject({ totalFound: 2 })
  expect(await call('inspect_instance', { path: 'game' })).toBe("Error: Could not find any instances at path 'game'")
})
