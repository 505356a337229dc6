import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { noFaults } from '../../../../stand-ins/studio/faults.ts'
import { scriptedStudio } from '../../studio/scripted-studio-fixture.ts'
import { createToolServices } from '../services.ts'
import { connectTools, openStudioTools } from '../tool-fixture.ts'

/**
 * These four bytes open every PNG file, which is enough for a picture that is judged by how it
 * begins.
 */
const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47]).toString('base64')
/**
 * The tools count attachments from 1. Numbers 1 and 2 can be uploaded, the second in spite of its
 * capitals and the parameter after its type. Number 3 is turned down for its type although its
 * bytes are PNG, number 4 claims PNG but holds text, and number 5 has 6,000,000 bytes where
 * 5,242,880 are allowed.
 */
const ATTACHMENTS = [
  { mimeType: 'image/png', data: PNG },
  { mimeType: 'image/JPG; charset=x', data: Buffer.from([0xff, 0xd8, 0xff]).toString('base64') },
  { mimeType: 'image/webp', data: PNG },
  { mimeType: 'image/png', data: Buffer.from('no picture').toString('base64') },
  { mimeType: 'image/png', data: Buffer.alloc(6_000_000).toString('base64') },
]

/**
 * Made here and not left to the fixture, because the scripted upload test below connects with the
 * same services and afterAll needs them to close the image server.
 */
const services = createToolServices()
let place: Awaited<ReturnType<typeof openStudioTools>>

beforeAll(async () => {
  place = await openStudioTools({}, { services, context: { getRunAttachments: () => ATTACHMENTS } })
})
beforeEach(() => {
  Object.assign(place.studio.faults, noFaults())
  place.studio.requests.length = 0
})
afterAll(async () => {
  services.imageServer.close()
  await place.close()
})

/**
 * Gives the arguments of the calls to one Studio tool, in the order they arrived. The studio_id is
 * taken out so that expectations need not know the id of the window.
 */
const sentTo = (name: string) =>
  place.studio.requests.filter(({ tool }) => tool === name).map(({ arguments: { studio_id, ...input } }) => input)

// Roblox throws away what is added to a running game when it stops. The number of instances can
// therefore be higher after Stop only if the tool left play mode before it added anything.
test.each([
  ['insert_asset', { asset_id: '401001' }],
  ['generate_model', { prompt: 'oak crate' }],
])('what %s adds while the game runs is still there after Stop', async (tool, input) => {
  const count = async () => Number(await place.studio.run('return #game:GetDescendants()'))
  const before = await count()
  await place.client.call('start_stop_play', { is_start: true, studio_id: place.studio.windows[0]?.id })
  await place.ask(tool, input)
  await place.studio.windows[0]?.place.stop()
  expect(await count()).toBeGreaterThan(before)
})

test('an asset is not inserted into a game that does not stop, with which it would be lost', async () => {
  const play = (is_start: boolean) =>
    place.client.call('start_stop_play', { is_start, studio_id: place.studio.windows[0]?.id })
  await play(true)
  // Planned after play(true), or starting the game would use up the single refusal. It then meets
  // the tool's own attempt to stop the game.
  place.studio.faults.tools.start_stop_play = { refuses: 'Studio is busy', times: 1 }
  expect(await place.call('insert_asset', { asset_id: '401001' })).toMatchObject({
    isError: true,
    content: [{ text: expect.stringContaining('Nothing was changed: the game is running') }],
  })
  expect(sentTo('insert_asset')).toEqual([])
  // The refusal is spent by now, so this stops the game; otherwise the tests that follow would
  // begin with it running.
  await play(false)
})

// Each row pairs the tool's input with what Studio receives. The free filter is the default, but
// "all" and the user scope send no filter. Empty tags and a false flag are left out, the audio
// duration goes along only when the type is Audio, and 50 results are cut to 20.
test.each([
  [{}, { scope: 'auto', priceFilter: 'free' }],
  [{ price_filter: 'all', tags: [], verified_creators_only: false }, { scope: 'auto' }],
  [
    { scope: 'user', asset_type: 'Model', audio_max_duration: 2 },
    { scope: 'user', assetType: 'Model' },
  ],
  [
    { asset_type: 'Audio', audio_max_duration: 2, max_results: 50, facets: ['short'], price_filter: 'paid' },
    { scope: 'auto', priceFilter: 'paid', assetType: 'Audio', audioMaxDuration: 2, maxResults: 20, facets: ['short'] },
  ],
])('a search with %j asks Studio for %j', async (input, sent) => {
  await place.ask('search_asset', { query: 'tree', ...input })
  expect(sentTo('search_asset')).toEqual([{ query: 'tree', ...sent }])
})

test('a search drops paid hits and keeps only what a choice needs', async () => {
  // Hit 1 counts as free despite the capitals and the trailing space, and hit 2 because nothing
  // says it costs money. The price of 25, the isFree of false and the entry that is no object make
  // up the 3 removed. The description of hit 2 has its white space tidied and is cut at 120
  // characters: "tall " is 5, so 115 x remain before the ellipsis.
  const results = [
    { assetId: 1, name: 'A', creatorName: 'Ann', assetType: 'Model', source: 'creator_store', price: 'FREE ', rank: 1 },
    { assetId: 2, name: 'B', creator: 'Bob', source: 'inventory', description: ` tall\n ${'x'.repeat(120)}` },
    { assetId: 3, price: 25 },
    { assetId: 4, isFree: false },
    'broken',
  ]
  place.studio.faults.tools.search_asset = { answers: JSON.stringify({ results, availableFacets: ['oak'], page: 1 }) }
  expect(await place.ask('search_asset', { query: 'tree' })).toBe(
    JSON.stringify({
      facets: ['oak'],
      notes: ['3 paid hit(s) removed (free only); price_filter "all" if the user accepts paid assets.'],
      results: [
        { id: 1, name: 'A', by: 'Ann', type: 'Model' },
        { id: 2, name: 'B', by: 'Bob', from: 'inventory', about: `tall ${'x'.repeat(115)}…` },
      ],
    }),
  )
  // The planned answer has no "times", so it serves this second search too. With "all" nothing is
  // removed, and even the entry that is no object passes through unchanged.
  expect(await place.ask('search_asset', { query: 'tree', price_filter: 'all' })).toContain(
    '{"id":3},{"id":4},"broken"]',
  )
})

test('a search that Studio refuses is repeated only to drop its quotes', async () => {
  // The first search uses one refusal and is not repeated, as it has no quotes to drop. The quoted
  // search uses the other, and its repeat without quotes succeeds, which makes three requests.
  place.studio.faults.tools.search_asset = { refuses: 'bad query', times: 2 }
  expect(await place.ask('search_asset', { query: 'oak' })).toBe('Error (isError): bad query')
  expect(await place.ask('search_asset', { query: '"oak"' })).toContain('"name":"Oak Tree"')
  expect(sentTo('search_asset').map(({ query }) => query)).toEqual(['oak', '"oak"', 'oak'])
})

test('an inserted asset waits outside the world, and its scripts and wrapper are reported', async () => {
  // The s flag lets a dot match line breaks, so one pattern can check the script count, a listed
  // path and the end of the text.
  expect(await place.ask('insert_asset', { asset_id: '401003' })).toMatch(
    /contains 2 scripts\..*\n- game\.ReplicatedStorage\.Stone Fountain\.Update \(.*requires an asset id\)$/s,
  )
  const sound = { asset_id: '403001', asset_name: 'Chime', asset_type: 'Audio', parent_path: 'game.SoundService' }
  expect(await place.ask('insert_asset', sound)).toMatch(
    /The actual Audio is at SoundService\.Chime\.Sound .*no scripts\.$/s,
  )
})

// Runs with both ways in which Studio may return a string from Luau, since the ids must be read
// correctly with or without quotes around it.
test.each([false, true])('decal ids become image ids (strings quoted: %s)', async (quotedStrings) => {
  place.studio.faults.quotedStrings = quotedStrings
  // An id may carry a prefix, as 402001 does here, and is reported by its digits. Those not
  // resolved are repeated as they were typed, so "id 500" keeps its word; 401001 is a model and
  // has no image.
  expect(
    await place.ask('resolve_image_ids', { asset_ids: ['rbxassetid://402001', 'id 500', '402005', '401001'] }),
  ).toBe('402001 → rbxassetid://402002\n402005 → rbxassetid://402006\n\nCould not resolve: id 500, 401001')
  expect(await place.ask('resolve_image_ids', { asset_ids: ['500'] })).toMatch(
    /^No ids resolved\.\n\nCould not resolve: 500\nThe asset may be private/,
  )
  // Text without a digit holds no id, so a list of nothing else is an error. The number 500 above
  // is a proper id that merely leads nowhere, and gets an ordinary answer.
  expect(await place.ask('resolve_image_ids', { asset_ids: ['"} error() --'] })).toBe(
    'Error: Provide at least one numeric asset id (max 20).',
  )
})

// Depends on the order of its calls: the refused and the empty answer come first, and had either
// been kept, the third call could not succeed.
test('icons are resolved once, and a failure is not remembered', async () => {
  const find = () => place.ask('find_icons', { query: 'gold coin' })
  place.studio.faults.tools.execute_luau = { refuses: 'busy', times: 1 }
  expect(await find()).toBe('Error: Could not resolve icon image ids: busy')
  place.studio.faults.tools.execute_luau = { answers: '', times: 1 }
  expect(await find()).toMatch(/^Error: Icons matched but their image ids could not be resolved/)

  const found =
    'currency/coin/golden_coin_1st | Golden Coin 1st | rbxassetid://124740317515085\n\nUse the last column directly as ImageLabel.Image / ImageButton.Image.'
  expect([await find(), await find()]).toEqual([found, found])
  expect(await place.ask('find_icons', { query: 'Sword!' })).toMatch(/^NO MATCH for "Sword!" in the Orvane icon pack\./)
  // One request was refused, one came back empty and one succeeded. The second successful call was
  // answered from memory, and the search without a match asked Studio nothing.
  expect(sentTo('execute_luau')).toHaveLength(3)
})

test('every look can be applied, one after another', async () => {
  // No look is called "star", so the answer lists the ids there are, and a look added later is
  // tried without a change here.
  const [, ids = ''] = (await place.ask('find_look', { query: 'star' })).match(/Available looks: (.*?)\./) ?? []
  // Night is applied again at the end so that the values read below belong to a known look,
  // whatever the order of the list.
  for (const id of [...ids.split(', '), 'night']) {
    const [, snippet = ''] = (await place.ask('find_look', { query: id })).split('screenshot:\n\n')
    await place.studio.run(snippet)
  }
  // Four children after so many looks show that each snippet replaces the effects of the one
  // before; if they piled up, the count would grow with every look.
  expect(
    await place.studio.run(
      'local L = game.Lighting return `{#L:GetChildren()} {L.ClockTime} {L.Atmosphere.Color:ToHex()} {L.Sky.SkyboxUp}`',
    ),
  ).toBe('4 12 1a2140 rbxassetid://124205635873750')
  expect(await place.ask('find_look', { query: 'cold dark' })).toMatch(
    /^night: Moonlit.* \(also close: spooky, snow\)\n/,
  )
})

// The ids are compared in order, because the best match has to come first. "castle constructor"
// shows that a word without a match does not spoil the other, and "?" leaves no word to look for.
test.each([
  ['wood floor', ['wood/planks', 'wood/dark_planks', 'wood/logs']],
  ['wall', ['stone/castle', 'built/brick_red']],
  ['grass', ['ground/grass', 'ground/leaves']],
  ['castle constructor', ['stone/castle']],
  ['?', []],
])('the surfaces for "%s"', async (query, ids) => {
  const text = await place.ask('find_textures', { query })
  // The lookahead accepts an id only where a recipe follows it, so ids mentioned elsewhere in the
  // text do not count. Without a match the result is null, hence the empty list.
  expect(text.match(/^\w+\/\w+(?= \| Material=Enum)/gm) ?? []).toEqual(ids)
  expect(text.startsWith('NO MATCH')).toBe(ids.length === 0)
})

// The steps build on each other: the first call creates Old Door, which is then textured and
// split.
test('a generated model is found, textured and split', async () => {
  const size = { x: 4, y: 7, z: 1 }
  expect(await place.ask('generate_model', { prompt: 'old door', part_names: 'frame, leaf', size })).toMatch(
    /\n\nPath: Workspace\.Old Door/,
  )
  await place.ask('generate_model', { prompt: 'box', kind: 'procedural', single_piece: true, size, max_triangles: 99 })
  // sentTo filters by tool, so the mesh request comes first here whatever the order of the calls.
  // The procedural request has neither size nor triangle budget, although both were given.
  expect([...sentTo('generate_mesh'), ...sentTo('generate_procedural_model')]).toEqual([
    { textPrompt: 'old door', segmentation: 'explicit', partNames: 'frame, leaf', size },
    { prompt: 'box', segmentation: 'none' },
  ])

  const instance_path = 'game.Workspace.Old Door'
  expect(await place.ask('generate_texture', { instance_path, text_prompt: 'mossy' })).toContain('success')
  expect(await place.ask('segment_mesh', { instance_path, parts: ['top'] })).toContain('Workspace.Old DoorSegmented')
  // Studio gets the path without the leading "game." that the tools ask for.
  expect(sentTo('segment_mesh')).toEqual([{ instance_path: 'Workspace.Old Door', parts: ['top'] }])
})

// Names are compared with their capitals but without outer spaces, so "metal" is refused and "
// Metal " accepted. The single request at the end shows that the refused one never reached Studio.
test('a material is generated only on a base that Roblox keeps', async () => {
  const generate = (base_material: string) =>
    place.ask('generate_material', { material_id: 'Rust', description: 'rusty', base_material })
  expect(await generate('metal')).toMatch(/^Error: base_material "metal" is not supported .* Plaster, Rubber$/)
  expect(await generate(' Metal ')).toContain('"Name":"Rust"')
  expect(sentTo('generate_material')).toEqual([
    { materialId: 'Rust', materialDescription: 'rusty', baseMaterial: 'Metal', materialPattern: 'Regular' },
  ])
})

test('Studio fetches each attachment once, and each fails on its own', async () => {
  // Number 2 is asked for twice and reported once. Number 3 is dropped before the upload, number 4
  // fails in Studio, and the call still counts as a success because two pictures got through.
  const { content, isError } = await place.call('upload_image', { attachment_indexes: [2, 2, 4, 3, 1] })
  expect(isError).toBeFalsy()
  expect(content[0]).toMatchObject({
    text: expect.stringMatching(
      /^attachment 2 → rbxassetid:\/\/\d+\nattachment 4 → failed: The file is neither a PNG nor a JPEG\nattachment 1 → rbxassetid:\/\/\d+\n\nUse these ids .*\n\nSkipped\/failed prep:\nattachment 3: image\/webp is not uploadable — re-attach as PNG or JPEG$/,
    ),
  })
  // With nothing fit to upload the call is an error that gives the reasons alone. Numbering starts
  // at 1, so 0 is out of range.
  expect(await place.ask('upload_image', { attachment_indexes: [0, 5] })).toBe(
    'Error: attachment 0: out of range (1–5)\nattachment 5: image too large (max 5242880 bytes)',
  )
  place.studio.faults.tools.upload_image = { refuses: 'signed out' }
  expect(await place.ask('upload_image', { attachment_indexes: [1, 6] })).toBe(
    'Error: Studio upload_image failed: signed out\n\nAlso: attachment 6: out of range (1–5)',
  )
  // The number in this answer is not taken for an asset id, because the answer is not the JSON
  // object, keyed by picture, that an upload returns.
  place.studio.faults.tools.upload_image = { answers: 'Uploaded 1234567' }
  expect(await place.ask('upload_image', { attachment_indexes: [1] })).toBe(
    'Error: unexpected upload_image response: Uploaded 1234567',
  )
})

// A bare number is an id, but digits inside an error text are not. An object yields its own error
// message, and status code -1 is replaced by a sentence the reader can act on.
test.each([
  [1234567, 'rbxassetid://1234567'],
  ['Error: upload rejected 1234567', 'failed: Error: upload rejected 1234567'],
  ['Failed, request 1234567', 'failed: Failed, request 1234567'],
  [{ requestId: 1234567, simpleErrorMessage: 'Not "allowed"' }, 'failed: Not "allowed"'],
  ['Error StatusCode: -1', 'failed: Studio PublishService could not reach Roblox asset upload'],
])('an upload that Studio answers with %j', async (value, outcome) => {
  // Answers with an object keyed by the path it was sent. One picture is uploaded, so turning the
  // paths into a string gives exactly that path.
  const studio = await scriptedStudio((_, { imagePaths }) => JSON.stringify({ [String(imagePaths)]: value }))
  const { call } = await connectTools(studio, {
    services,
    context: { windowId: 'a', getRunAttachments: () => ATTACHMENTS },
  })
  expect(await call('upload_image', { attachment_indexes: [1] })).toMatchObject({
    content: [{ text: expect.stringContaining(`attachment 1 → ${outcome}`) }],
    isError: outcome.startsWith('failed'),
  })
})

// Studio reports no open place and no context supplies attachments, so each tool has to stop with
// a message of its own. The texts are compared by inclusion, which is why one may end in the
// middle of a word.
test.each([
  ['insert_asset', { asset_id: '1' }, 'Error: No active Studio place — open a place and reconnect before inserting.'],
  [
    'generate_model',
    { prompt: 'a' },
    'Error (isError): No active Studio place — open a place and reconnect before gen',
  ],
  ['upload_image', { attachment_indexes: [1] }, 'Error: No images were attached on this turn.'],
])('%s without a place or an attachment', async (tool, input, text) => {
  const { ask } = await connectTools(await scriptedStudio(() => '{"studios":[]}'))
  expect(await ask(tool, input)).toContain(text)
})
