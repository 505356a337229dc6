/*
 * Runs tools that need the user or leave something to see: picking assets, playing a sound,
 * uploading a picture, recording a clip and changing a live game. The tests share one application,
 * and the recorded events and Studio requests are emptied after each. Here say only sends the
 * message, so that a test can choose, approve or stop while the run is under way. Then told waits
 * for the end and returns the messages of the last request to the model.
 */
import sharp from 'sharp'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { Turn } from '../stand-ins/model/model.ts'
import { launchOrvane, type Orvane } from './launch.ts'
import { isPlaying } from './test-steps.ts'

/** A red ball that rolls past the camera. */
const ROLL = {
  label: 'Rolling ball',
  timeout_seconds: 30,
  camera_position: [200, 60, 215],
  look_at_position: [200, 60, 200],
  client_code: `local ball = Instance.new("Part", workspace)
ball.Anchored, ball.Shape, ball.Size, ball.Color = true, "Ball", Vector3.one * 4, Color3.new(1, 0, 0)
game.ReplicatedStorage.__PlaytestCaptureSignal__:Fire("start")
while task.wait() do ball.Position = Vector3.new(200 + math.sin(os.clock()) * 8, 60, 200) end`,
}

let orvane: Orvane

beforeAll(async () => {
  orvane = await launchOrvane()
  // The page gets its thumbnails from orvane.web instead of the address it asks for.
  await orvane.page.route('https://tr.rbxcdn.com/**', async (route) => {
    const picture = await orvane.web.fetch(route.request().url())
    await route.fulfill({ body: Buffer.from(await picture.arrayBuffer()) })
  })
  await orvane.bridge('connect')
})
// Empties the arrays in place, since others hold and fill the same ones. Otherwise told and sentTo
// would find what an earlier test left behind.
afterEach(() => {
  orvane.events.length = 0
  orvane.studio.requests.length = 0
})
afterAll(() => orvane?.kill())

/**
 * Playwright heeds exact for a string only and ignores it for a regular expression.
 */
const button = (name: string | RegExp) => orvane.page.getByRole('button', { name, exact: true })
const approve = () =>
  button(/^(Approve|Allow|Run)\b/)
    .first()
    .click()
const call = (tool: string, input: Record<string, unknown>): Turn => ({
  calls: [{ name: `mcp__orvane__${tool}`, input }],
})
const sentTo = (name: string) => orvane.studio.requests.filter(({ tool }) => tool === name)
/**
 * At least this many, because the capturing goes on between two looks.
 */
const framesTaken = (count: number) =>
  expect.poll(() => sentTo('screen_capture').length, { timeout: 30_000 }).toBeGreaterThanOrEqual(count)

async function say(text: string, script: Turn[]) {
  orvane.model.script(script)
  await button('Send').waitFor()
  await orvane.page.getByRole('textbox', { name: 'Message' }).fill(text)
  await orvane.page.keyboard.press('Enter')
}

/** Waits for the end of the run, and gives what the model was told in it. */
async function told(): Promise<string> {
  await orvane.events.until(({ type }) => type === 'done')
  // A run can reach done even after a tool has failed, so failures are looked for separately.
  expect(orvane.events.filter((event) => event.type === 'tool-result' && event.isError)).toEqual([])
  return JSON.stringify(orvane.model.requests.at(-1)?.messages)
}

/**
 * The first asset is the recommended one. The tests choose the other, so the answer must come from
 * the user's choice.
 */
const pick = (...ids: number[]) =>
  call('pick_asset', { candidates: ids.map((asset_id) => ({ asset_id })), recommended_asset_id: ids[0] })

test('the user picks an asset from the store, and the agent learns of the scripts in it', async () => {
  await say('Add something to the square', [
    call('search_asset', { query: 'tree', asset_type: 'Model' }),
    call('view_assets', { asset_ids: [401001, 401003] }),
    pick(401001, 401003),
    call('insert_asset', { asset_id: '401003' }),
  ])
  await orvane.page.getByRole('radio', { name: 'Stone Fountain' }).click()
  await button('Use selected').click()
  await orvane.page.getByText('embedded scripts are not removed').waitFor()
  // Choosing an asset is not yet leave to insert it: nothing may reach Studio before the approval.
  expect(sentTo('insert_asset')).toEqual([])
  await approve()

  // In JSON a line break is written as an escape, so the text is a single line and the dots can
  // span several messages. The pattern also fixes the order of the results.
  expect(await told()).toMatch(
    /Pine Tree.*Thumbnail of 401003:.*"type":"image".*The user chose: asset 401003.*contains 2 scripts/,
  )
  expect(await orvane.studio.run('return game.ReplicatedStorage["Stone Fountain"].ClassName')).toBe('Model')
})

test('a sound plays on its card', async () => {
  await say('Find a sound', [pick(403001, 403003)])
  await orvane.page.getByRole('radio', { name: 'Forest Birds' }).click()
  const seek = orvane.page.getByRole('slider', { name: 'Seek' })
  // The position leaves 0 only when the sound is really playing.
  await expect.poll(async () => Number(await seek.inputValue()), { timeout: 30_000 }).toBeGreaterThan(0)
  expect(await seek.getAttribute('max')).toBe('4')
  await button('Use selected').click()
  expect(await told()).toContain('The user chose: asset 403003')
})

test('Studio fetches an attached picture from a server that has nothing else', async () => {
  const buffer = await sharp({ create: { width: 32, height: 32, channels: 3, background: 'gold' } })
    .png()
    .toBuffer()
  await orvane.page.locator('input[type=file]').setInputFiles({ name: 'logo.png', mimeType: 'image/png', buffer })
  // The button to remove the picture shows that the composer has taken it, so the message cannot
  // go out without it.
  await button(/^Remove/).waitFor()
  await say('Use my logo', [call('upload_image', { attachment_indexes: [1] })])
  await approve()
  expect(await told()).toMatch(/attachment 1 → rbxassetid:\/\/\d+/)

  // String gives the same address whether it comes alone or as a list of one.
  const address = String(sentTo('upload_image')[0]?.arguments.imagePaths)
  expect(Buffer.from(await (await fetch(address)).arrayBuffer())).toEqual(buffer)
  expect((await fetch(new URL('/', address))).status).toBe(404)
})

test('a motion clip is an animated GIF in the chat', async () => {
  await say('Show me the ball', [call('share_play_motion', ROLL)])
  await approve()
  await framesTaken(3)
  // The client code fires "start" itself and then rolls the ball without end, so the end of the
  // clip has to come from here, after enough frames.
  await orvane.studio.run('game.ReplicatedStorage.__PlaytestCaptureSignal__:Fire("stop")', 'Client')
  expect(await told()).toContain('Motion shared with the user')

  const clip = orvane.page.getByRole('img', { name: 'Rolling ball' })
  const gif = Buffer.from((await clip.getAttribute('src'))?.replace('data:image/gif;base64,', '') ?? '', 'base64')
  expect((await sharp(gif).metadata()).pages).toBeGreaterThan(2)
  const shown = await clip.screenshot()
  // Two pictures of a moving clip differ sooner or later. Polling covers a pair that happens to
  // show the same frame.
  await expect.poll(async () => shown.equals(await clip.screenshot())).toBe(false)
})

test('Stop in the middle of a clip ends Play and leaves no script behind', async () => {
  await say('Once more', [call('share_play_motion', ROLL)])
  await approve()
  // One frame is proof that Play runs and the clip has begun, so Stop really comes in the middle.
  await framesTaken(1)
  await button('Stop').click()
  const scriptsLeft = () => orvane.studio.run('return #game.StarterPlayer.StarterPlayerScripts:GetChildren()')
  await expect.poll(scriptsLeft, { timeout: 30_000 }).toBe('0')
  await expect.poll(() => isPlaying(orvane.studio)).toBe(false)
  await orvane.events.until(({ type }) => type === 'tool-result')
  await orvane.events.until(({ type }) => type === 'stopped')
  // Checked only after both events above, when the run is over and no clip can still be on its
  // way.
  expect(orvane.events.map(({ type }) => type)).not.toContain('ui-motion')
})

test('a change of the live game asks every time, even when the chat may run everything', async () => {
  await orvane.page.keyboard.press('ControlOrMeta+Shift+M')
  const endpoint = '/cloud/v2/universes/70'
  const switchOff = (field: string) => call('cloud_write', { method: 'PATCH', endpoint, body: { [field]: false } })
  const fields = ['mobileEnabled', 'voiceChatEnabled']
  await say('No phones and no voice chat in my game', [
    call('execute_luau', { description: 'Look', code: 'return 1' }),
    ...fields.map(switchOff),
    call('cloud_read', { endpoint }),
  ])
  // Only the two writes get a click. The Luau call before them and the read after them must pass
  // without one, or the run would never end.
  for (const [done, name] of fields.entries()) {
    await orvane.events.until((event) => event.type === 'review-requested' && JSON.stringify(event).includes(name))
    await orvane.page.getByText(`"${name}": false`).waitFor()
    // The index equals the number of writes already approved: 0 at the first card and 1 at the
    // second. A write sent ahead of its approval would make it one more.
    expect(sentTo('open_cloud_invoke')).toHaveLength(done)
    await approve()
  }
  await told()
  expect(sentTo('open_cloud_invoke').map(({ arguments: { method } }) => method)).toEqual(['PATCH', 'PATCH', 'GET'])
})
