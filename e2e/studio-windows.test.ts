/*
 * Checks that edits, undo and waiting messages keep to the place they belong to while Studio
 * windows open and close, and that the tools work with both forms of the server. Each test
 * launches its own application and scripts the turns of the model. In the first two tests the
 * price in the shop script is the marker: its value afterwards tells which place an edit has
 * reached. Waiting for the title bar makes sure that the application has noticed a change of
 * windows before the test goes on.
 */
import { expect, test } from 'vitest'
import type { Turn } from '../stand-ins/model/model.ts'
import type { ServerForm } from '../stand-ins/studio/server-form.ts'
import type { Orvane } from './launch.ts'
import { button, launchForTest, runToEnd, startRun } from './test-steps.ts'

const SHOP = 'ServerScriptService.Shop'
/**
 * The price lets a place be opened again with the source that an earlier edit left in it.
 */
const place = (name: string, placeId: number, price = 5) => ({
  name,
  placeId,
  universeId: placeId,
  scripts: [{ path: SHOP, className: 'Script', source: `local price = ${price}` }],
})

/**
 * The old text must match what the script holds at that moment. An edit from 5 to 9 finds nothing
 * to replace in a script that already says 7, so it cannot succeed in the wrong place unnoticed.
 */
const setPrice = (from: number, to: number): Turn => ({
  calls: [
    {
      name: 'mcp__orvane__edit_script',
      input: { target_file: SHOP, edits: [{ old_string: `price = ${from}`, new_string: `price = ${to}` }] },
    },
  ],
})

const titleBarShows = ({ page }: Orvane, text: string) =>
  page.getByRole('banner').getByText(text).first().waitFor({ timeout: 60_000 })

const FORMS: ServerForm[] = ['strict', 'older']

test.each(FORMS)('a published place stays the same when Studio opens it again (%s server)', async (server) => {
  const orvane = await launchForTest({ studio: { server, places: [] } })
  const { studio, model } = orvane
  await titleBarShows(orvane, 'Looking for Studio')
  const { id } = await studio.openPlace(place('Obby', 77))
  await titleBarShows(orvane, 'Obby')
  model.script([setPrice(5, 6), { text: 'Six.' }])
  expect(await runToEnd(orvane)).toBe('done')
  expect(await studio.source(SHOP)).toBe('local price = 6')

  studio.closeWindow(id)
  await titleBarShows(orvane, 'Looking for Studio')
  // Same number, new window, and the price of 6 that the edit left. The rollback below must still
  // know the place as the one it edited, and bring back 5.
  await studio.openPlace(place('Obby', 77, 6))
  await titleBarShows(orvane, 'Obby')
  expect(await orvane.bridge('rollbackLastEdit')).toEqual({ ok: true })
  expect(await studio.source(SHOP)).toBe('local price = 5')
})

test.each(FORMS)('a run stays in its place while others are opened and closed (%s server)', async (server) => {
  const orvane = await launchForTest({ studio: { server, places: [place('Obby', 77)] } })
  const { studio, model, events } = orvane
  const [obby] = studio.windows
  const priceIn = async (window = obby) => window?.place.ask('readScript', { side: 'Edit', path: SHOP })

  // The slow text keeps the run going after its edit, which leaves time to open a second place in
  // the middle of it.
  model.script([setPrice(5, 6), { text: 'Thinking. '.repeat(20), pieceMs: 200 }])
  const run = await startRun(orvane)
  await run.next('tool-result')
  const tycoon = await studio.openPlace(place('Tycoon', 88))
  model.script([setPrice(6, 7), { text: 'Seven.' }])
  expect((await run.next('done', 'error')).type).toBe('done')
  expect(await runToEnd(orvane)).toBe('done')
  // Obby went from 5 to 6 and then to 7, the second edit coming after Tycoon was opened. Tycoon
  // still has its first price.
  expect([await priceIn(), await priceIn(tycoon)]).toEqual(['local price = 7', 'local price = 5'])

  model.script([{ text: 'Thinking. '.repeat(20), pieceMs: 200 }])
  const cut = await startRun(orvane)
  await cut.next('text-delta')
  if (obby) studio.closeWindow(obby.id)
  await titleBarShows(orvane, 'Tycoon')
  // Any of the three ends will do for a run that lost its place, but it has to end before the next
  // one starts.
  await cut.next('done', 'error', 'stopped')
  events.length = 0
  model.script([setPrice(5, 9), { text: 'Nine.' }])
  expect(await runToEnd(orvane)).toBe('done')
  expect(await priceIn(tycoon)).toBe('local price = 9')
})

test('a message that waits goes into the place for which it was written', async () => {
  const orvane = await launchForTest({ studio: { places: [place('Obby', 77)] } })
  const { page, studio, model } = orvane
  const [obby] = studio.windows
  const composer = page.getByRole('textbox', { name: 'Message' })
  const log = page.getByRole('log')
  await titleBarShows(orvane, 'Obby')
  // The first turn stays open until endTurn is called, so the test decides when the run ends. The
  // promise calls its function at once, so the empty one is replaced before anybody can use it.
  let endTurn = () => {}
  const until = new Promise<void>((resolve) => {
    endTurn = resolve
  })
  model.script([{ text: 'Built.', until }, { text: 'Painted.' }])
  await composer.fill('Build a gate')
  await composer.press('Enter')
  await button(page, 'Stop').waitFor()
  // A picture does not reach an agent at work.
  const buffer = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  // The attachment is what makes the second message wait for the end of the run.
  await page.locator('input[type=file]').setInputFiles({ name: 'gate.png', mimeType: 'image/png', buffer })
  await composer.fill('Paint it like this')
  await composer.press('Enter')

  // Tycoon opens before Obby closes, so Studio is never without a window.
  await studio.openPlace(place('Tycoon', 88))
  if (obby) studio.closeWindow(obby.id)
  await titleBarShows(orvane, 'Tycoon')
  // The run ends while only Tycoon is open. The waiting message was written for Obby, so it must
  // stay in the queue, and the model must have seen one request only.
  endTurn()
  await button(page, 'Stop').waitFor({ state: 'hidden' })
  await page.getByRole('list', { name: 'Queued messages' }).getByText('Not sent').waitFor()
  expect(model.requests).toHaveLength(1)

  // Obby's window is closed, so Tycoon's is now the first in the list.
  const [tycoon] = studio.windows
  await studio.openPlace(place('Obby', 77))
  if (tycoon) studio.closeWindow(tycoon.id)
  await log.getByText('Painted.').waitFor()
})

test.each(FORMS)('every kind of call reaches the place (%s server)', async (server) => {
  const orvane = await launchForTest({ studio: { server, places: [place('Obby', 77)] } })
  const call = (name: string, input = {}) => ({ name: `mcp__orvane__${name}`, input })
  const print = 'print("The game has begun")'
  // One at a time: Play begins and ends among them.
  const calls = [
    call('game_tree'),
    call('script_read', { target_file: SHOP }),
    call('script_grep', { query: 'price' }),
    call('edit_script', { target_file: SHOP, edits: [{ old_string: 'local price = 5', new_string: print }] }),
    call('create_instance', { parent_path: 'game.Workspace', class_name: 'Part', name: 'Door' }),
    call('read_instance', { path: 'Workspace.Door' }),
    call('execute_luau', { code: 'return workspace.Door.ClassName' }),
    call('insert_asset', { asset_id: '401003' }),
    call('screen_capture'),
    call('start_stop_play', { is_start: true }),
    call('get_console_output'),
    call('play_input', { kind: 'keyboard', actions: [{ action: 'press', key_code: 'space' }] }),
    call('start_stop_play', { is_start: false }),
    call('playtest', {
      label: 'Check',
      server_code: 'print("PASS: it runs")\nprint("PLAYTEST_DONE")',
      timeout_seconds: 30,
    }),
  ]
  orvane.model.script([...calls.map((one) => ({ calls: [one] })), { text: 'All done.' }])
  expect(await runToEnd(orvane)).toBe('done')
  const results = orvane.events.flatMap((event) => (event.type === 'tool-result' ? [event] : []))
  expect(results.filter(({ isError }) => isError)).toEqual([])
  expect(results).toHaveLength(calls.length)
  // Number 10, counted from 0, is get_console_output. The line it holds is printed by the script
  // that edit_script changed, so Play ran the new source.
  expect(results[10]?.preview).toContain('The game has begun')
  expect(results.at(-1)?.preview).toContain('Verification: PASSED')
})
