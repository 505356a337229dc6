import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { CallToolResultSchema } from '@modelcontextprotocol/sdk/types.js'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Studio, startStudio } from '../../../stand-ins/studio/start-studio.ts'
import { bareToolName, STUDIO_TOOL_NAMES } from '../../shared/tool-names.ts'
import type { AgentCore } from '../agent/core.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { openWindows } from '../studio/studio-windows.ts'
import { createTestCore } from './core-fixture.ts'
import { openExternalSession } from './session.ts'

const DOOR = 'game.ServerScriptService.Door'
const place = (name: string) => ({ name, scripts: [{ path: DOOR, className: 'Script', source: 'print("shut")' }] })
const edit = (from: string, to: string) => ({ target_file: DOOR, edits: [{ old_string: from, new_string: to }] })
/**
 * A playtest with these arguments counts as passed, which settles the check that an edit owes.
 */
const PASSING = { lint: false, server_code: 'print("PASS door") print("PLAYTEST_DONE")' }
const PENDING = 'Orvane verification pending: '
/**
 * The wording differs from the constant of the same name in session-edits.ts, so the refusals
 * compared with it come from another check.
 */
const PLAY_OWNED = 'Error: Play mode is owned by another chat or session. Stop it there, then retry.'

const data = testDataFolder()
let studio: Studio
let core: AgentCore
/**
 * The core reads this through a callback, so a test can change it after beforeEach, before it
 * connects.
 */
let isMemoryOn: boolean

beforeEach(async () => {
  isMemoryOn = true
  studio = await startStudio({ places: [place('Shop')] })
  core = data.keep(createTestCore(data.path(), studio.program, () => isMemoryOn))
})
afterEach(async () => {
  // The link goes first, while the Studio it talks to is still there.
  await core.link.close()
  await studio.close()
})

/**
 * The gate returns a refusal or undefined. Passing a function lets a test change the answer in the
 * middle of a session.
 */
async function connectAgent(gate: () => string | undefined = () => undefined) {
  const session = await openExternalSession(core, { gate })
  if (!session) throw new Error('No session')
  const [near, far] = InMemoryTransport.createLinkedPair()
  // The server's end must be connected first: client.connect waits for the answer to its
  // handshake, which nobody would give otherwise.
  await session.server.connect(far)
  const client = new Client({ name: 'outside', version: '1' })
  await client.connect(near)

  async function call(name: string, input: Record<string, unknown> = {}) {
    const result = CallToolResultSchema.parse(await client.callTool({ name, arguments: input }))
    // Blocks that are not text count as empty strings, so a picture leaves at most an empty line
    // in text.
    return { ...result, text: result.content.map((block) => (block.type === 'text' ? block.text : '')).join('\n') }
  }
  const ask = async (name: string, input?: Record<string, unknown>) => (await call(name, input)).text
  return { client, call, ask, close: session.close }
}

/**
 * Code can run on the Server side only during Play, so a rejected run is read as not playing.
 */
const isPlaying = () => studio.run('return 1', 'Server').then(Boolean, () => false)

/**
 * Makes another open place the active one, as the user would by switching windows. The returned id
 * is also the placeId that results carry.
 */
async function activate(placeName: string) {
  const client = core.state.studio
  const window = client && (await openWindows(client)).find(({ name }) => name === placeName)
  if (window) await client.pinActiveStudio(window.id)
  return window?.id
}

test.each([true, false])('with memory %s, no text names a tool that the agent lacks', async (memory) => {
  isMemoryOn = memory
  const { client, ask } = await connectAgent()
  const { tools } = await client.listTools()
  const names = tools.map(({ name }) => name)
  // These two are registered after the other tools, and the order is part of the expectation.
  expect(names.slice(-2)).toEqual(['orvane_guide', 'undo_script_edits'])
  // Derived from the list of names instead of written out, so a Studio tool that is added later
  // and not offered is covered too.
  const lacking = Object.values(STUDIO_TOOL_NAMES)
    .map(bareToolName)
    .filter((name) => !names.includes(name))
  expect(lacking).toEqual(expect.arrayContaining(['ask_question', 'cloud_write', 'blender_import', 'show_result']))
  expect(lacking.includes('memory_read')).toBe(!memory)

  const guide = await ask('orvane_guide')
  expect(guide).toContain('</verification>')
  expect(guide.includes('<memory_index>')).toBe(memory)
  const texts = [guide, client.getInstructions(), ...tools.map((tool) => tool.description)].join('\n')
  // The pattern takes up to 80 characters before a forbidden name, so a failure shows the sentence
  // it came from. With the g flag, match returns null when nothing is found.
  expect(texts.match(new RegExp(`.{0,80}\\b(?:${lacking.join('|')}|Agent tool)\\b`, 'g'))).toBeNull()
  const readOnly = tools.filter((tool) => tool.annotations?.readOnlyHint).map(({ name }) => name)
  expect([readOnly.includes('script_read'), readOnly.includes('execute_luau')]).toEqual([true, false])
})

test('the skill about Blender is unknown to an agent without its tools', async () => {
  const { ask } = await connectAgent()
  expect(await ask('activate_skill', { name: 'blender' })).toMatch(/^Error: Unknown skill "blender"/)
})

test('library docs come through the core, and the agent judges a visual check itself', async () => {
  const { ask, call } = await connectAgent()
  expect(await ask('library_docs', { library: 'Fusion', query: 'state' })).toContain('From the library.')
  // The agent asks for an independent judge, but sanitizeExternalInput sets the flag to false. The
  // result therefore carries the picture for the agent to grade.
  const checked = await call('visual_check', { question: 'Is the shop readable?', independent: true })
  expect(checked.content.map(({ type }) => type)).toContain('image')
  expect(checked.text).not.toMatch(/judge|share_ui_screenshot/i)
})

test('a prompt carries the request to its skill', async () => {
  const { client } = await connectAgent()
  // The spaces around the request are deliberate: the expected text shows it trimmed.
  const { messages } = await client.getPrompt({ name: 'networking', arguments: { request: ' add a shop ' } })
  expect(messages[0]?.content).toMatchObject({
    text: `If you have not called orvane_guide in this conversation, call it first. Then call activate_skill with name "networking" and follow it.\nThe user's request: add a shop`,
  })
})

test('an owed check is told once and stays pending until a playtest passes; an undo owes it again', async () => {
  const { call } = await connectAgent()
  const edited = await call('edit_script', edit('shut', 'open'))
  // The dot does not match a line break and $ is the end of the text, so the reminder must be one
  // line and the last one.
  expect(edited.text).toMatch(/pending: You changed the place this turn \(1 change\).* changed script behavior\.$/)
  const read = await call('script_read', { target_file: DOOR })
  // The reminder is left out of the second result, but _meta still reports the check as pending
  // for clients that read it.
  expect(read.text).not.toContain(PENDING)
  expect(read._meta).toMatchObject({ orvaneVerification: { pending: true, placeId: expect.any(String) } })

  const tested = await call('playtest', PASSING)
  expect(tested).not.toHaveProperty('structuredContent')
  expect(tested._meta).toMatchObject({
    orvane: { verification: { status: 'passed' } },
    orvaneVerification: { pending: false },
  })
  // The undo is recorded as an edit_script change, so the check that the playtest settled is owed
  // again.
  expect((await call('undo_script_edits')).text).toContain(`Reverted 1 edit: ${DOOR}.\n${PENDING}`)
})

describe('undo', () => {
  test('reverts the edits of its own session, newest first, also when two calls race', async () => {
    const [{ ask }, other] = [await connectAgent(), await connectAgent()]
    const bell = 'game.ServerScriptService.Bell'
    await ask('edit_script', edit('shut', 'ajar'))
    // An empty old_string together with a class name creates the script. Undoing that deletes it,
    // which is why its source is undefined below.
    await ask('edit_script', { ...edit('', 'print(1)'), target_file: bell, class_name: 'Script' })
    expect(await other.ask('undo_script_edits')).toBe('Error: No edit_script changes from this session to undo.')
    // Asking for three with two edits left is no error: the loop ends when history is empty and
    // reports what it reverted.
    expect(await ask('undo_script_edits', { count: 3 })).toContain(`Reverted 2 edits: ${bell}, ${DOOR}.`)
    expect([await studio.source(DOOR), await studio.source(bell)]).toEqual(['print("shut")', undefined])

    await ask('edit_script', edit('shut', 'ajar'))
    // Both calls find one edit in history when they start. The queue lets them revert in turn, so
    // the second sees an empty history instead of reverting the same edit twice.
    const answers = await Promise.all([ask('undo_script_edits'), ask('undo_script_edits')])
    expect(answers).toEqual([expect.stringContaining('Reverted 1'), expect.stringContaining('No edit_script changes')])
  })

  test('stops at a script that the user has changed since', async () => {
    const { ask } = await connectAgent()
    await ask('edit_script', edit('shut', 'ajar'))
    // Written past the session, as by the user's own hand. Undoing the second edit brings back
    // "gone", but the first edit left "ajar", which the script no longer holds, so its undo is
    // refused.
    await studio.setSource(DOOR, 'print("gone")')
    await ask('edit_script', edit('gone', 'back'))
    expect(await ask('undo_script_edits', { count: 2 })).toContain(
      `Error: Reverted 1 (${DOOR}), then stopped: could not revert ${DOOR}: `,
    )
    expect(await studio.source(DOOR)).toBe('print("gone")')
  })
})

describe('places', () => {
  test('another place has its own checks and memory, and the edits of the first are not undone there', async () => {
    const { ask, call } = await connectAgent()
    await ask('edit_script', edit('shut', 'open'))
    await ask('memory_write', { scope: 'place', name: 'door', type: 'project', description: 'Of oak', body: 'Oak.' })
    expect(await ask('orvane_guide')).toContain('- door (project, place): Of oak\n</memory_index>')

    await studio.openPlace(place('Obby'))
    const placeId = await activate('Obby')
    expect(await ask('orvane_guide')).toContain('No saved memory yet.')
    // Obby owes nothing although the edit in Shop was never checked: pending checks are kept by
    // place.
    expect((await call('get_studio_state'))._meta).toEqual({
      orvaneVerification: { pending: false, placeId },
    })
    // The refusal leaves the edit in history, so the same call succeeds once Shop is active again.
    expect(await ask('undo_script_edits')).toMatch(/^Error: The active Studio place changed/)
    await activate('Shop')
    expect(await ask('undo_script_edits')).toMatch(/^Reverted 1 edit/)
  })

  test('the session stays in the place of the user while a chat works in another', async () => {
    const { ask } = await connectAgent()
    const other = await studio.openPlace(place('Obby'))
    // Work through a link bound to the window of Obby must not move the session, whose edit still
    // has to land in Shop.
    await core.state.studio?.forWindow(other.id).getStudioState()
    await ask('edit_script', edit('shut', 'open'))
    expect(await studio.source(DOOR)).toBe('print("open")')
  })

  test('a call that began in one place changes no other that the user opens meanwhile', async () => {
    const { ask } = await connectAgent()
    const [shop] = studio.windows
    let answer = () => {}
    const until = new Promise<void>((resolve) => (answer = resolve))
    // Holds back one answer of get_studio_state, so the call is caught after it has begun and
    // before it changes anything.
    studio.faults.tools.get_studio_state = { until, times: 1 }
    // Emptied so that the wait below sees the request of this call and not one from connecting.
    studio.requests.length = 0
    const change = ask('execute_luau', { code: 'workspace.Name = "Town"' })
    await vi.waitFor(() => expect(studio.requests.map(({ tool }) => tool)).toContain('get_studio_state'))
    // With Shop away, the refresh settles on Obby. Shop returns before the held answer is
    // released, so the change could reach either place.
    studio.faults.away = [shop?.id ?? '']
    const obby = await studio.openPlace(place('Obby'))
    expect(await core.link.refresh()).toMatchObject({ connected: true, place: 'Obby' })
    studio.faults.away = []
    answer()
    await change
    // The new name must be in Shop, where the call began, while Obby keeps the default name.
    const names = [shop, obby].map((window) => window?.place.run('return workspace.Name', 'Edit'))
    expect(await Promise.all(names)).toMatchObject([{ text: 'Town' }, { text: 'Workspace' }])
  })

  test('a result for which Studio names no place stays pending', async () => {
    const { call } = await connectAgent()
    studio.faults.tools.list_roblox_studios = { refuses: 'Busy' }
    const read = await call('script_read', { target_file: DOOR })
    // The s flag lets the dot cross line breaks: the script's text still arrives, followed by the
    // reminder.
    expect(read.text).toMatch(/shut.*pending: The active Studio place could not be confirmed/s)
    expect(read._meta).toMatchObject({ orvaneVerification: { pending: true, placeId: null } })
  })

  test("the next call restarts Studio's MCP program after it died, though no window polls", async () => {
    const { ask } = await connectAgent()
    // The program exits during one call, which fails. The second call must bring it back without a
    // refresh from the test.
    studio.faults.tools.script_read = { exits: true, times: 1 }
    expect(await ask('script_read', { target_file: DOOR })).toMatch(/^Error/)
    expect(await ask('script_read', { target_file: DOOR })).toContain('shut')
  })
})

describe('Play', () => {
  test('of two sessions that start it at once one gets it, until Studio is back in Edit', async () => {
    const [one, other] = [await connectAgent(), await connectAgent()]
    const started = await Promise.all([one, other].map(({ ask }) => ask('start_stop_play', { is_start: true })))
    // Both calls are sent in the same tick, and the one sent first gets Play.
    expect(started[1]).toBe(PLAY_OWNED)
    expect(await other.ask('edit_script', edit('shut', 'open'))).toBe(PLAY_OWNED)
    // Reading stays open to the session that does not own Play.
    expect(await other.ask('get_studio_state')).toContain('Current Studio Mode: Play')

    // An edit by the owner stops Play first. That also frees it, so the other session's edit goes
    // through next, starting from "ajar".
    expect(await one.ask('edit_script', edit('shut', 'ajar'))).toContain('Play was running, so it was stopped')
    expect(await other.ask('edit_script', edit('ajar', 'open'))).toMatch(/^Applied/)
  })

  test('signing out refuses every call but the one that stops it', async () => {
    let refusal: string | undefined
    const { ask } = await connectAgent(() => refusal)
    expect(await ask('execute_luau', { code: `${DOOR}.Source = ""` })).toContain("cannot write a script's source")
    await ask('start_stop_play', { is_start: true })
    // The gate reads this variable at every call, so the session is refused from here on without
    // reconnecting.
    refusal = 'Sign in.'
    for (const name of ['game_tree', 'orvane_guide', 'undo_script_edits'])
      expect(await ask(name)).toBe('Error: Sign in.')
    // Allowed despite the gate, because otherwise Play would keep running with nobody able to stop
    // it. Once Play has ended, the same call is refused like the others.
    await ask('start_stop_play', { is_start: false })
    expect(await isPlaying()).toBe(false)
    expect(await ask('start_stop_play', { is_start: false })).toBe('Error: Sign in.')
  })

  test("Exit Play ends the session's playtest and closes the session", async () => {
    const { ask } = await connectAgent()
    // The script waits 600 seconds and the limit is 120, so a quick answer can only come from Exit
    // Play.
    const playtest = ask('playtest', { timeout_seconds: 120, lint: false, server_code: 'task.wait(600)' })
    await vi.waitFor(async () => expect(await isPlaying()).toBe(true))
    expect(await core.play.exitStudioPlay()).toEqual({ ok: true })
    expect(await playtest).toContain('Harness scripts removed.')
    expect(await ask('game_tree')).toBe('Error: This Orvane session has closed.')
  })

  test('a playtest that the client cancels ends, and the session goes on', async () => {
    const { client, ask } = await connectAgent()
    const cancel = new AbortController()
    const playtest = { name: 'playtest', arguments: { timeout_seconds: 120, server_code: 'task.wait(600)' } }
    const answer = client.callTool(playtest, undefined, { signal: cancel.signal })
    await vi.waitFor(async () => expect(await isPlaying()).toBe(true))
    cancel.abort()
    // The client rejects at once, while the server still has to end Play, hence the polling below.
    await expect(answer).rejects.toThrow()
    await vi.waitFor(async () => expect(await isPlaying()).toBe(false))
    expect(await ask('script_read', { target_file: DOOR })).toContain('shut')
  })

  test('a closed session keeps it while Studio does not return to Edit', async () => {
    const [one, other] = [await connectAgent(), await connectAgent()]
    await one.ask('start_stop_play', { is_start: true })
    // One refused state request is enough: closing cannot confirm that Studio is back in Edit, so
    // Play is not handed on until exitStudioPlay has ended it.
    studio.faults.tools.get_studio_state = { refuses: 'Busy', times: 1 }
    await one.close()
    expect(await other.ask('edit_script', edit('shut', 'open'))).toBe(PLAY_OWNED)
    await core.play.exitStudioPlay()
    expect(await other.ask('edit_script', edit('shut', 'open'))).toMatch(/^Applied/)
  })
})

test('an edit that waits in the queue is not written once its session has closed', async () => {
  const { ask, close } = await connectAgent()
  let release = () => {}
  // Occupies the queue with a promise that stays open until release is called, so the edit below
  // has to wait behind it.
  void core.state.queueEdit(() => new Promise<void>((resolve) => (release = resolve)))
  const editing = ask('edit_script', edit('shut', 'open'))
  // Once a request names the script, the call is under way. Closing earlier would test a refusal
  // at the start instead of one in the queue.
  await vi.waitFor(() => expect(JSON.stringify(studio.requests)).toContain(DOOR))
  await close()
  release()
  // The turn in the queue comes after the close, so the check made just before writing has to
  // catch it.
  expect(await editing).toContain('FAILED to apply: This Orvane session has closed.')
  expect(await studio.source(DOOR)).toBe('print("shut")')
})
