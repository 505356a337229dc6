import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { noFaults } from '../../../stand-ins/studio/faults.ts'
import { type Studio, startStudio } from '../../../stand-ins/studio/start-studio.ts'
import { createStudioClient, type StudioLink } from './client.ts'
import { MAY_HAVE_RUN } from './result.ts'
import { QUICK_TRIES } from './studio-fixture.ts'

let studio: Studio
let client: ReturnType<typeof createStudioClient>
let link: StudioLink
let run: AbortController

beforeAll(async () => {
  studio = await startStudio({ places: [{ name: 'Shop' }, { name: 'Lobby' }] })
})
async function connect(timing = {}) {
  client = createStudioClient({ command: studio.program, timing: { ...QUICK_TRIES, ...timing } })
  await client.connect()
  const [shop] = JSON.parse(String(await listed()))
  run = new AbortController()
  link = client.forWindow(shop.id, run.signal)
  studio.requests.length = 0
}
beforeEach(() => connect())
afterEach(async () => {
  await client.close()
  Object.assign(studio.faults, noFaults())
})
afterAll(() => studio.close())

async function listed() {
  const reply = await client.call('list_roblox_studios', {})
  return reply.ok && JSON.stringify((reply.json as { studios: unknown[] }).studios)
}

const change = () => link.call('execute_luau', { code: 'workspace.Name = "Town"', datamodel_type: 'Edit' })
const clear = () =>
  link.call('execute_luau', { code: 'workspace.Name = "A"', datamodel_type: 'Edit' }, { isRepeatable: true })
const read = () => link.call('script_grep', { query: 'x' })

const UNREACHED = 'Unable to reach Roblox Studio right now. Ask the user to confirm Studio is open.'
const NOT_LOADED = 'Network action ExecuteLuau.loadCode failed - Target is not reachable. No OnInvoke handler responded'
const BUSY = 'Network action ExecuteLuau.runCode failed - Target is not reachable'

const DONE = { ok: true }
const [TWICE, ONCE] = [2, 1]
test.each([
  ['a change that Studio cannot reach', change, UNREACHED, DONE, TWICE],
  ['a change whose code was not loaded', change, NOT_LOADED, DONE, TWICE],
  ['a change that keeps Studio busy', change, BUSY, { ok: false, error: `${BUSY}. ${MAY_HAVE_RUN}` }, ONCE],
  ['a harmless change that keeps Studio busy', clear, BUSY, DONE, TWICE],
  ['a reading call that was not reached', read, BUSY, DONE, TWICE],
  ['a change that Studio refuses', change, 'attempt to index nil', { error: 'attempt to index nil' }, ONCE],
])('%s', async (_, call, refuses, expected, times) => {
  for (const tool of ['execute_luau', 'script_grep']) studio.faults.tools[tool] = { refuses, times: 1 }
  expect(await call()).toMatchObject(expected)
  expect(studio.requests.filter(({ tool }) => tool !== 'list_roblox_studios')).toHaveLength(times)
})

test('once calls were repeated in vain the next ones fail at once, until Studio takes one', async () => {
  await client.close()
  await connect({ untakenMs: 300 })
  studio.faults.tools.execute_luau = { refuses: NOT_LOADED }
  expect(await change()).toMatchObject({ error: NOT_LOADED })
  expect(studio.requests.length).toBeGreaterThan(1)
  studio.requests.length = 0
  // Whoever polls Studio chooses the window again and again. Studio itself does not answer that.
  await client.pinActiveStudio((await link.getActiveStudioId()) ?? '')
  expect(await change()).toMatchObject({ error: NOT_LOADED })
  expect(studio.requests).toHaveLength(1)

  studio.faults.tools.execute_luau = undefined
  expect(await change()).toMatchObject(DONE)
  studio.faults.tools.execute_luau = { refuses: NOT_LOADED, times: 1 }
  expect(await change()).toMatchObject(DONE)
})

test('a run that was stopped changes nothing any more, but still cleans up', async () => {
  studio.faults.tools.execute_luau = { refuses: NOT_LOADED }
  const changing = change()
  await expect.poll(() => studio.requests.length, { interval: 1 }).toBeGreaterThan(1)
  run.abort()
  expect(await changing).toMatchObject({ error: NOT_LOADED })
  studio.faults.tools.execute_luau = { refuses: NOT_LOADED, times: 2 }
  expect(await clear()).toMatchObject(DONE)
})

test('a change reaches its window once that is listed again', async () => {
  const [shop] = studio.windows
  studio.faults.away = [shop?.id ?? '']
  setTimeout(() => Object.assign(studio.faults, noFaults()), 50)
  expect(await change()).toMatchObject(DONE)
  expect(await shop?.place.ask('inspect', { side: 'Edit', path: 'Town' })).toBeTruthy()
})
