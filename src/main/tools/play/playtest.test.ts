import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { PLAYER_IN_TEST } from '../../prompts/agent-sections.ts'
import { connectTools, openStudioTools } from '../tool-fixture.ts'

let place: Awaited<ReturnType<typeof openStudioTools>>
let findings: unknown[] = []
/** How often Play was left to the user. */
let left = 0
const context = {
  leavePlayToUser() {
    left += 1
  },
  onFindings: (toolUseId: string, found: object) => void findings.push([toolUseId, found]),
  unchangedSinceLastRun: (tool: string) => tool === 'playtest',
}

beforeAll(async () => {
  place = await openStudioTools({}, { context })
})
afterEach(() => {
  findings = []
})
afterAll(() => place.close())

const verdictOf = (code: string) => `print("PLAYTEST_SHOT") print("${code} coins") print("PLAYTEST_DONE")`
const ask = { lint: false, screenshot_on_marker: true, timeout_seconds: 60 }

test.each([
  ['PASS', 'passed', false],
  ['FAIL', 'failed', true],
])('the model reads the report, sees the pictures, and the core learns of a %s', async (word, status, isError) => {
  const result = await place.call('playtest', { ...ask, client_code: verdictOf(word) })
  expect(result).toEqual({
    isError,
    content: [
      { type: 'text', text: expect.stringMatching(`^Verification: ${status.toUpperCase()} `) },
      { type: 'image', mimeType: 'image/jpeg', data: expect.any(String) },
      { type: 'text', text: expect.stringMatching('^Note: nothing in the place has changed since the last playtest ') },
    ],
  })
  expect(findings).toEqual([['use-playtest', { verification: expect.objectContaining({ status, missing: [] }) }]])
})

test('tests that are started at once have the game one after the other', async () => {
  const results = await Promise.all(
    ['PASS', 'FAIL'].map((word) => place.call('playtest', { ...ask, client_code: verdictOf(word) })),
  )
  expect(results.map(({ isError }) => isError)).toEqual([false, true])
  expect(findings).toMatchObject([{ 1: { verification: { passed: 1 } } }, { 1: { verification: { failed: 1 } } }])

  const starts = [
    place.call('playtest', { ...ask, client_code: verdictOf('PASS') }),
    place.call('start_stop_play', { is_start: true }),
  ]
  expect((await Promise.all(starts)).map(({ isError }) => Boolean(isError))).toEqual([false, false])
  expect(await place.ask('start_stop_play', { is_start: false })).toBe('Game Stopped')
})

test('an edit waits for the end of a test instead of ending it', async () => {
  const client_code = `task.wait(0.5) ${verdictOf('PASS')}`
  const tested = place.call('playtest', { ...ask, client_code })
  await expect.poll(async () => (await place.client.getStudioState()).state?.mode).toBe('Play')
  const target_file = 'ServerStorage.Notes'
  const edits = [{ old_string: '', new_string: 'return 1' }]
  expect(await place.ask('edit_script', { target_file, class_name: 'ModuleScript', edits })).not.toContain(
    'Play was running',
  )
  expect((await tested).isError).toBe(false)
})

test("a test stops the agent's own game first, and leaves that of the user alone", async () => {
  const test = { ...ask, client_code: verdictOf('PASS') }
  await place.ask('start_stop_play', { is_start: true })
  expect(await place.ask('playtest', test)).toMatch(
    /^Verification: PASSED .*\(Play was running, so it was stopped first/s,
  )

  const [window] = place.studio.windows
  await window?.place.start()
  left = 0
  expect(await place.ask('playtest', test)).toMatch(/^Error: playtest did not run: a game is already running in Studio/)
  expect(left).toBe(1)
  expect((await place.client.getStudioState()).state?.mode).toBe('Play')
  await window?.place.stop()
})

test('a test that begins as the prompt says keeps the character where it puts it', async () => {
  const opening = [...PLAYER_IN_TEST.matchAll(/"([^"]+)"/g)].map(([, line]) => line)
  const server_code = `${opening.join('\n')}
    character:PivotTo(CFrame.new(60, 10, 0))
    task.wait(0.5)
    print(if character:GetPivot().X > 50 then "PASS it stays" else "FAIL it stays")
    print("PLAYTEST_DONE")`
  expect(await place.ask('playtest', { lint: false, server_code })).toContain('PASS it stays')
})

test('a model that cannot see gets no pictures', async () => {
  const tools = await connectTools(place.client, { caps: { vision: false }, context: { windowId: place.studioId } })
  const { content } = await tools.call('playtest', { ...ask, client_code: verdictOf('PASS') })
  expect(content).toEqual([{ type: 'text', text: expect.not.stringContaining('screenshot') }])
})

test('a test that cannot be installed is an error', async () => {
  place.studio.faults.tools.multi_edit = { refuses: 'The place is locked', times: 1 }
  expect(await place.ask('playtest')).toMatch(/^Error: Could not install playtest harness: The place is locked$/m)
})

test('code that Luau cannot parse is refused before the game starts', async () => {
  vi.stubEnv('TESSELYN_LUAU_LSP_DIR', join(import.meta.dirname, '../../../../stand-ins/luau-lsp'))
  const broken = 'print("PASS coins")\nlocal coins = = 5'
  place.studio.requests.length = 0
  expect(await place.ask('playtest', { ...ask, server_code: verdictOf('PASS'), client_code: broken })).toMatch(
    /^Error: Not run: client_code has SYNTAX errors\. Fix and re-call:\n {2}L2:\d+ SyntaxError: /,
  )
  expect(place.studio.requests.map(({ tool }) => tool)).not.toContain('start_stop_play')
  vi.unstubAllEnvs()
})
