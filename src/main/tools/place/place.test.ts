import { afterAll, beforeAll, expect, test } from 'vitest'
import { openStudioTools } from '../tool-fixture.ts'
import { collectManifest, manifestText } from './manifest.ts'

/** Names as users and imports really make them. */
const BUILD = `
local function add(class, name, parent, transparency)
	local instance = Instance.new(class)
	instance.Name = name
	if transparency then instance.Transparency = transparency end
	instance.Parent = parent
	return instance
end
local map = add("Model", "Map", workspace)
add("Part", "001", add("Part", "Cube", map, 0.1), 0.2)
add("Part", "Cube.002", map, 0.3)
add("Part", 'Say "hi" ]]', map, 0.4)
add("Part", "Line\\none", map, 0.5)
add("Part", "Größe 🎈", map, 0.6)
add("Part", "Loading...", map, 0.7)
add("Folder", "Twin", map)
add("Part", "Leaf", add("Folder", "Twin", map), 0.8)
add("Sound", "Chime", add("Folder", "C", add("Folder", "B", add("Folder", "A", workspace))))
game.StarterPlayer.StarterPlayerScripts.Name = "Scripts"
add("LocalScript", "Lost", add("Folder", "StarterPlayerScripts", game.StarterPlayer))
`

let place: Awaited<ReturnType<typeof openStudioTools>>
beforeAll(async () => {
  place = await openStudioTools({ name: 'Obby', build: BUILD })
})
afterAll(() => place.close())

test.each([
  ['Cube', 0.1],
  ['Cube.001', 0.2],
  ['Cube.002', 0.3],
  ['Say "hi" ]]', 0.4],
  ['Line\none', 0.5],
  ['Größe 🎈', 0.6],
  ['Loading...', 0.7],
  ['Twin.Leaf', 0.8],
])('the instance %j is found by its path', async (name, transparency) => {
  const path = `game.Workspace.Map.${name}`
  const read = await place.ask('read_instance', { path, properties: ['Transparency', 'not a name', 'Missing'] })
  expect(read.split('properties (read directly):\n')[1]).toBe(
    `Transparency = ${transparency}\nMissing = <unreadable: Missing is not a valid member of Part "Workspace.Map.${name}">`,
  )
})

test('properties are read by a path in any letter case, as the summary is', async () => {
  const read = await place.ask('read_instance', { path: 'workspace.map.twin.leaf', properties: ['Transparency'] })
  expect(read).toMatch(/directly\):\nTransparency = 0\.8/)
})

test('the properties of Lighting are read without being asked for', async () => {
  expect(await place.ask('read_instance', { path: 'Lighting' })).toMatch(
    /directly\):\nAmbient = .*\n(?:.*\n){9}EnvironmentSpecularScale = \d+$/,
  )
})

test.each([
  [{}, /^game\.Workspace \(Workspace\)\n/],
  [{ head_limit: 1 }, /^game\.Workspace \(Workspace\)\nResults truncated: /],
  [
    { path: 'game.Workspace.Map', max_depth: 1, head_limit: 2 },
    /^game\.Workspace\.Map \(Model\)\n.*\nResults truncated: /,
  ],
  [{ path: 'Workspace.Map', max_depth: 99 }, /^game\.Workspace\.Map \(Model\)\n/],
  [{ keywords: 'chime' }, /^game\.Workspace\.A\.B\.C\.Chime \(Sound\)/],
  [{ instance_type: 'Sound' }, /^game\.Workspace\.A\.B\.C\.Chime \(Sound\)/],
  [{ keywords: 'chime', max_depth: 2 }, /^No instances matched/],
  [{ path: 'Workspace.Nowhere' }, /^Error \(isError\): /],
])('the tree with %j', async (input, expected) => {
  expect(await place.ask('game_tree', input)).toMatch(expected)
})

test.each([
  ['Workspace/M*', 'game.Workspace.Map (Model)'],
  ['workspace/map/Tw*/*', 'game.Workspace.Map.Twin.Leaf (Part)'],
  ['game.Work*.Map.S*', 'game.Workspace.Map.Say "hi" ]] (Part)'],
  ['**/Leaf', 'game.Workspace.Map.Twin.Leaf (Part)'],
  ['Workspace/Map/Cube*', 'game.Workspace.Map.Cube (Part)\ngame.Workspace.Map.Cube.002 (Part)'],
  ['Workspace/Map/*.002', 'game.Workspace.Map.Cube.002 (Part)'],
  [
    'Wart*',
    'No matches for "Wart*". Segments are separated by / or ., * is one segment, ** is any depth; check the parent with game_tree.',
  ],
  [
    'Workspace/Nowhere/*',
    'No matches for "Workspace/Nowhere/*". Segments are separated by / or ., * is one segment, ** is any depth; check the parent with game_tree.',
  ],
])('glob %s', async (pattern, expected) => {
  expect(await place.ask('glob', { pattern })).toBe(expected)
})

test('what stands deeper than Studio looks does not pass for missing', async () => {
  await place.studio.run(`
    local parent = Instance.new("Folder", workspace)
    parent.Name = "Deep"
    for _ = 1, 10 do parent = Instance.new("Folder", parent) end
    Instance.new("Part", parent).Name = "Bottom"`)
  const found = [
    await place.ask('glob', { pattern: 'Workspace/**/Bottom' }),
    await place.ask('game_tree', { keywords: 'Bottom' }),
    await place.ask('game_tree', { keywords: 'Bottom', path: 'Workspace.Deep.Folder.Folder' }),
  ]
  await place.studio.run('workspace.Deep:Destroy()')
  expect(found).toEqual([
    expect.stringMatching(/^No matches .*\nOnly the first \d+ instances under Workspace were scanned/),
    'No instances matched down to a depth of 10; pass a deeper path to look further.',
    expect.stringMatching(/\.Bottom \(Part\)$/),
  ])
})

test('an instance is described in the game that runs, and the result says so', async () => {
  await place.studio.run('Instance.new("Folder", game.ServerStorage).Name = "Vault"')
  const play = (is_start: boolean) => place.client.call('start_stop_play', { is_start, studio_id: place.studioId })
  await play(true)
  const text = await place.ask('read_instance', { path: 'ServerStorage.Vault' })
  await play(false)
  await place.studio.run('game.ServerStorage:ClearAllChildren()')
  expect(text).toMatch(/Could not find any instances.*\n\(The game is running, so this call worked in its Client/)
})

test('glob keeps to its limit and its class', async () => {
  expect(await place.ask('glob', { pattern: 'Workspace/Map/**', class_filter: 'Fold', max_results: 1 })).toBe(
    'game.Workspace.Map.Twin (Folder)\n… 1 more matches — narrow the pattern or raise max_results.',
  )
})

async function readManifest() {
  const read = await collectManifest(place.client)
  if (!read.ok) throw new Error(read.error)
  return read.manifest
}

test('a place whose tree Studio refuses to read does not pass for an empty one', async () => {
  place.studio.faults.tools.search_game_tree = { refuses: 'Busy', times: 1 }
  expect(await place.ask('project_manifest')).toBe('Error: The place could not be read: Busy')
})

test('the manifest names services, scripts and what keeps a script from running', async () => {
  const { warnings, truncated, scripts, ...shown } = await readManifest()
  expect(shown).toEqual({
    place: 'Obby',
    studioMode: 'Edit',
    availableDataModels: ['Edit'],
    datamodelType: 'Edit',
    containers: [
      { path: 'Workspace', className: 'Workspace', children: expect.stringContaining('1 Model') },
      { path: 'StarterPlayer', className: 'StarterPlayer', children: expect.stringContaining('1 Folder') },
    ],
    notes: [],
  })
  expect(truncated).toBe(false)
  expect(scripts).toEqual([{ path: 'game.StarterPlayer.StarterPlayerScripts.Lost', className: 'LocalScript' }])
  expect(warnings).toEqual([
    'game.StarterPlayer.StarterPlayerScripts is a Folder, not the real StarterPlayerScripts container, so scripts placed in it never run. The real one is named "Scripts" (game.StarterPlayer.Scripts): put those scripts there.',
  ])
  expect(JSON.parse(await place.ask('project_manifest'))).toEqual({ ...shown, scripts: { count: 1, items: scripts } })
})

test('a manifest with too many scripts for the model names as many as fit', async () => {
  const scripts = Array.from({ length: 2000 }, (_, index) => ({
    path: `game.Workspace.${'🎈'.repeat(30)}${index}`,
    className: 'Script',
  }))
  const text = manifestText({ ...(await readManifest()), notes: ['first'], scripts })
  const shown = JSON.parse(text)
  const count = shown.scripts.items.length
  expect(text.length).toBeLessThanOrEqual(90_000)
  expect(text.length).toBeGreaterThan(85_000)
  expect(shown.scripts).toEqual({ count: 2000, items: scripts.slice(0, count) })
  expect(shown.notes).toEqual(['first', `script list trimmed to ${count}/2000 to stay under the ~100 KB return cap`])
})

test('the manifest warns of scripts that share a path', async () => {
  await place.studio.run('for i = 1, 2 do Instance.new("Script", game.ServerScriptService).Name = "Shop" end')
  const { notes, warnings } = await readManifest()
  await place.studio.run('game.ServerScriptService:ClearAllChildren()')
  const warning = expect.stringContaining('game.ServerScriptService.Shop (2 scripts)')
  expect([notes, warnings]).toEqual([[warning], [expect.any(String), warning]])
})
