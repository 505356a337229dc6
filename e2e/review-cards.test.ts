import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Turn } from '../stand-ins/model/model.ts'
import { launchOrvane, type Orvane } from './launch.ts'

let orvane: Orvane
beforeAll(async () => {
  orvane = await launchOrvane()
})
afterAll(() => orvane?.kill())

test('the browser understands every declaration of the built style sheets', async () => {
  const folder = join(import.meta.dirname, '../dist/page/assets')
  const css = readdirSync(folder)
    .filter((name) => name.endsWith('.css'))
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('')
    // Their descriptors are no properties.
    .replace(/@(?:font-face|property)[^{]*\{[^}]*\}/g, '')
  const declarations = [...css.matchAll(/(?<=[{;])([a-z][\w-]*):((?:"[^"]*"|[^;{}"])+?)(?:!important)?(?=[;}])/g)]
  expect(declarations.length).toBeGreaterThan(1000)
  const dropped = await orvane.page.evaluate(
    `${JSON.stringify(declarations.map(([, name, value]) => [name, value]))}.filter((pair) => !CSS.supports(...pair))`,
  )
  expect(dropped).toEqual([])
})

/** 1280 by 800 at a zoom of 200 %. */
const SMALL = { width: 640, height: 400 }

const isOnTop = (element: Element) => {
  const { x, y, width, height } = element.getBoundingClientRect()
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
}

async function ask(text: string, turn: Turn) {
  const { page, bridge, model } = orvane
  model.script([turn])
  await bridge('connect')
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.getByRole('textbox', { name: 'Message' }).fill(text)
  await page.getByRole('button', { name: 'Send', exact: true }).click()
}

test('"Run everything" can be taken back while a slow Studio holds up the card that it released', async () => {
  const { page, bridge, model, studio } = orvane
  model.script([{ calls: [{ name: 'mcp__orvane__execute_luau', input: { code: 'return 1' } }] }])
  await bridge('connect')
  await page.getByRole('textbox', { name: 'Message' }).fill('Count')
  for (const _ of ['on', 'off']) await page.keyboard.press('ControlOrMeta+Shift+M')
  await page.getByText('Allowlist: you are asked before each change').waitFor()
  // The notice goes with this click. If it went as the button is pressed, that would move away from under the mouse.
  await page.getByRole('button', { name: 'Send', exact: true }).click({ delay: 100 })
  const card = page.getByRole('region', { name: 'Review Luau code' })
  await card.waitFor()
  studio.faults.tools.list_roblox_studios = { hangs: true }
  const allowed = async () => [await bridge('getChatAllowAll', ''), await bridge('listChatPermissions', '')]
  await page.keyboard.press('ControlOrMeta+Shift+M')
  await expect.poll(allowed).toEqual([true, ['edit', 'execute', 'asset']])
  await page.keyboard.press('ControlOrMeta+Shift+M')
  // Sooner than Orvane gives up on Studio.
  await expect.poll(allowed, { timeout: 4000 }).toEqual([false, []])
  studio.faults.tools = {}
  await card.getByRole('button', { name: /^Reject/ }).click()
  await card.waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: 'New chat' }).first().click()
})

test('a playtest shows its Luau as code, and in a low window only the body of its card shrinks', async () => {
  const { page } = orvane
  const lines = Array.from({ length: 40 }, (_, door) => `print("PASS door ${door}")`)
  await ask('Test the doors', { calls: [{ name: 'mcp__orvane__playtest', input: { server_code: lines.join('\n') } }] })
  const card = page.getByRole('region', { name: 'Review action' })
  await card.getByText('print("PASS door 1")', { exact: true }).waitFor()

  await page.setViewportSize(SMALL)
  const mustShow = [
    card.getByText('Playtest (10s)'),
    card.getByRole('button', { name: /^Approve/ }),
    page.getByRole('textbox', { name: 'Message' }),
  ]
  await expect.poll(() => Promise.all(mustShow.map((one) => one.evaluate(isOnTop)))).toEqual([true, true, true])
})

const options = ['Red', 'Green', 'Blue'].map((label) => ({ id: label, label }))
const questions = ['first', 'second'].map((id) => ({ id, prompt: `The ${id} colour?`, options }))
const candidates = [1, 2, 3, 4].map((id) => ({ asset_id: 1_000_000 + id, name: `Tree ${id}` }))

test.each([
  ['ask_question', { questions }, 'Minimize questions'],
  ['pick_asset', { candidates, recommended_asset_id: 1_000_001 }, 'Use selected'],
])('in a low window the card of %s keeps the buttons in its head', async (tool, input, name) => {
  const { page } = orvane
  await page
    .getByRole('button', { name: /^New chat/ })
    .first()
    .click()
  await ask('Build a forest', { calls: [{ name: `mcp__orvane__${tool}`, input }] })
  const button = page.getByRole('button', { name })
  await button.waitFor()
  await page.setViewportSize(SMALL)
  await expect.poll(() => button.evaluate(isOnTop)).toBe(true)
})
