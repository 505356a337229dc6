import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { noFaults } from '../../../../stand-ins/studio/faults.ts'
import { readSkillTexts } from '../../skills/skill-library.ts'
import { CLOUD_PERMISSION_HINT, CLOUD_UNAVAILABLE_MESSAGE } from '../../studio/open-cloud.ts'
import { scriptedStudio } from '../../studio/scripted-studio-fixture.ts'
import { connectTools, openStudioTools } from '../tool-fixture.ts'

const GAME = '/cloud/v2/universes/{universe}'

let place: Awaited<ReturnType<typeof openStudioTools>>

beforeAll(async () => {
  place = await openStudioTools({ name: 'Obby', placeId: 7, universeId: 70 })
})
beforeEach(() => {
  Object.assign(place.studio.faults, noFaults())
  place.studio.requests.length = 0
})
afterAll(() => place.close())

const cloudCalls = () => place.studio.requests.filter(({ tool }) => tool === 'open_cloud_invoke')

test('the live game is changed and read', async () => {
  const body = { mobileEnabled: false, desktopEnabled: false }
  await place.ask('cloud_write', { method: 'PATCH', endpoint: `${GAME}?updateMask=mobileEnabled`, body })
  expect(JSON.parse(await place.ask('cloud_read', { endpoint: GAME }))).toMatchObject({
    path: 'universes/70',
    mobileEnabled: false,
    desktopEnabled: true,
  })
})

describe('forms', () => {
  const icon = [{ name: 'imageFile', path: '/approved/icon.png' }]

  test('an upload as the skill spells it is accepted', async () => {
    const skill = readSkillTexts().skill('live-game')
    const [, file = '', body = ''] =
      skill.match(/POST \/assets\/v1\/assets [\s\S]*?(\{ "name".*?\})[\s\S]*?^(\{.*\})$/m) ?? []
    const upload = { method: 'POST', endpoint: '/assets/v1/assets', body: JSON.parse(body) }
    const files = [{ ...JSON.parse(file), path: '/approved/tune.ogg' }]
    expect(await place.ask('cloud_write', { ...upload, files })).toContain('operations/1')
  })

  test('a product is changed only together with an icon', async () => {
    const change = { method: 'PATCH', endpoint: '/developer-products/v2/universes/{universe}/developer-products/41' }
    expect(await place.ask('cloud_write', { ...change, body: { price: 9 } })).toContain('415')
    expect(await place.ask('cloud_write', { ...change, body: { price: 9 }, files: icon })).toBe('{}')
  })
})

test.each([
  ['cloud_read', 'POST', `${GAME}:restartServers`, 'POST on this endpoint changes the live game, so it is not a read.'],
  ['cloud_write', 'POST', '/toolbox-service/v2/assets:search', 'This call only reads. Use cloud_read.'],
  ['cloud_read', 'GET', 'https://evil.example/', 'endpoint must be a path under'],
])('%s refuses %s %s without a call to Studio', async (tool, method, endpoint, error) => {
  expect(await place.ask(tool, { method, endpoint })).toContain(`Error: ${error}`)
  expect(cloudCalls()).toEqual([])
})

test('a failure is cut and says who can allow the call', async () => {
  const query = { method: 'POST', endpoint: '/analytics-query-api/v1/universes/{universe}/metrics' }
  place.studio.faults.tools.open_cloud_invoke = { refuses: 'x'.repeat(10_000) }
  const [first, ...rest] = (await place.ask('cloud_read', query)).split('\n')
  expect(first).toBe(`Error: Open Cloud POST /analytics-query-api/v1/universes/70/metrics failed: ${'x'.repeat(2800)}`)
  expect(rest.slice(-2)).toEqual(['x'.repeat(1200), CLOUD_PERMISSION_HINT])
  place.studio.faults.tools.open_cloud_invoke = { isOff: true }
  expect(await place.ask('cloud_read', query)).toBe(`Error: ${CLOUD_UNAVAILABLE_MESSAGE}`)
})

test("the game's ids are read until it is published, and then no more", async () => {
  const ids = ['{"universeId":0,"placeId":0}', '{"universeId":70,"placeId":7}']
  const studio = await scriptedStudio((tool, { endpoint }) => String(tool === 'execute_luau' ? ids.shift() : endpoint))
  const { ask } = await connectTools(studio, { context: { windowId: 'a' } })
  const read = () => ask('cloud_read', { endpoint: `${GAME}/places/{place}` })
  expect(await read()).toMatch(/^Error: This place is not part of a published game yet/)
  expect([await read(), await read()]).toEqual(Array(2).fill('/cloud/v2/universes/70/places/7'))
})

test('an agent without a window of its own reads the game that is open now', async () => {
  const games = [70, 80]
  const studio = await scriptedStudio((tool, { endpoint }) => {
    if (tool === 'list_roblox_studios') return JSON.stringify({ studios: [{ id: 'a', name: 'Obby', active: true }] })
    return tool === 'execute_luau' ? `{"universeId":${games.shift()},"placeId":7}` : String(endpoint)
  })
  const { ask } = await connectTools(studio)
  const read = () => ask('cloud_read', { endpoint: GAME })
  expect([await read(), await read()]).toEqual(['/cloud/v2/universes/70', '/cloud/v2/universes/80'])
})
