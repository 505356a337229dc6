import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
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

test('a playtest shows its Luau as code, and in a low window only the body of its card shrinks', async () => {
  const { page, bridge, model } = orvane
  const lines = Array.from({ length: 40 }, (_, door) => `print("PASS door ${door}")`)
  model.script([{ calls: [{ name: 'mcp__orvane__playtest', input: { server_code: lines.join('\n') } }] }])
  await bridge('connect')
  await page.getByRole('textbox', { name: 'Message' }).fill('Test the doors')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  const card = page.getByRole('region', { name: 'Review action' })
  await card.getByText('print("PASS door 1")', { exact: true }).waitFor()

  // 1280 by 800 at a zoom of 200 %.
  await page.setViewportSize({ width: 640, height: 400 })
  const mustShow = [
    card.getByText('Playtest (10s)'),
    card.getByRole('button', { name: /^Approve/ }),
    page.getByRole('textbox', { name: 'Message' }),
  ]
  const isOnTop = (element: Element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  }
  await expect.poll(() => Promise.all(mustShow.map((one) => one.evaluate(isOnTop)))).toEqual([true, true, true])
})
