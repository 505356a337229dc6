import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import type { ChatGroup, ChatRecord } from '../src/shared/chats.ts'
import { launchOrvane, type Orvane } from './launch.ts'
import { button, launchForTest, runToEnd } from './test-steps.ts'

const sidebar = async ({ bridge }: Orvane) =>
  ((await bridge('listChatsByProject')) as ChatGroup[]).map(
    ({ projectName, chats }) => `${projectName}: ${chats.map(({ title }) => title).join()}`,
  )

test('chats and projects are there again after a quit', async () => {
  const first = await launchOrvane()
  const { dataFolder } = first
  try {
    const project = (await first.bridge('projects.create', { name: 'constructor' })) as { id: string; name: string }
    const chat = (await first.bridge('createChat', { projectId: project.id, projectName: project.name })) as ChatRecord
    await first.bridge('appendChatMessage', { chatId: chat.id, role: 'user', text: 'Make a door' })
  } finally {
    expect(await first.quit()).toBe(0)
  }
  const second = await launchOrvane({ dataFolder })
  try {
    expect(await sidebar(second)).toContain('constructor: Make a door')
    const { page } = second
    await page.getByRole('button', { name: 'Search chats' }).click()
    await page.getByRole('option', { name: 'Make a door constructor' }).click()
    await page.getByRole('log').getByText('Make a door').waitFor()
  } finally {
    await second.kill()
  }
})

test('a history that another program has open is waited for, and a quit meanwhile leaves it alone', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvane-held-'))
  const history = join(dataFolder, 'chat-history.json')
  const messages = [{ id: 'message-1', role: 'user', text: 'Build a red door', createdAt: 1 }]
  const chat = { id: 'chat-1', projectId: 'Doors', projectName: 'Doors', title: 'A red door', messages }
  const stored = JSON.stringify({ version: 1, chats: [chat] })
  writeFileSync(history, stored)
  writeFileSync(`${history}.held`, '')
  const loading = (page: Page) => page.getByText('Loading…').filter({ visible: true })

  const first = await launchForTest({ dataFolder })
  await loading(first.page).waitFor()
  expect(await first.quit()).toBe(0)
  expect(readFileSync(history, 'utf8')).toBe(stored)

  const { page, quit } = await launchForTest({ dataFolder })
  await loading(page).waitFor()
  expect(await page.getByRole('textbox').count()).toBe(0)
  rmSync(`${history}.held`)
  await page.getByText('A red door').waitFor()
  expect(await quit()).toBe(0)
})

test('a correction that the agent has read outlives the next "Send now"', async () => {
  const { bridge, page, model } = await launchForTest()
  const composer = page.getByRole('textbox', { name: 'Message' })
  const say = async (text: string) => {
    await composer.fill(text)
    await composer.press('Enter')
  }
  // The agent looks again and again until it has read the correction.
  model.answerWith(({ messages }) => {
    const known = JSON.stringify(messages)
    if (known.includes('And two of them')) return { text: 'Two red ones.' }
    if (known.includes('Make it red instead')) return { text: 'Then I make it red', until: new Promise(() => {}) }
    return { calls: [{ name: 'mcp__orvane__get_studio_state', input: {} }], pieceMs: 200 }
  })
  await bridge('connect')
  await say('Build a lamp')
  await button(page, 'Stop').waitFor()
  await say('Make it red instead')
  // It leaves the queue for the chat once the agent has read it.
  await page.getByRole('log').getByText('Make it red instead').waitFor()
  await page.getByRole('log').getByText('Then I make it').waitFor()
  await say('And two of them')
  await button(page, 'Send queued message now').click()
  await page.getByRole('log').getByText('Two red ones.').waitFor()
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toMatch(/Build a lamp.*Make it red instead.*And two of them/)
})

test('what the agent was writing when "Send now" interrupted it stays in the chat', async () => {
  const orvane = await launchForTest()
  const { bridge, page, model, events } = orvane
  const composer = page.getByRole('textbox', { name: 'Message' })
  model.script([{ text: 'First I look', fault: 'stalls' }, { text: 'Red it is.' }])
  await bridge('connect')
  await composer.fill('Build a house')
  await composer.press('Enter')
  await button(page, 'Stop').waitFor()
  // A message with a picture waits for the end of the run. After a reload, it waits for the user.
  const buffer = await sharp({ create: { width: 32, height: 32, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  await page.locator('input[type=file]').setInputFiles({ name: 'wall.png', mimeType: 'image/png', buffer })
  await page.getByRole('button', { name: /^Remove/ }).waitFor()
  await composer.fill('Make it red')
  await composer.press('Enter')
  await page.reload()
  await button(page, 'Build a house').click()
  await page.getByRole('log').getByText('First I look').waitFor()
  await button(page, 'Send queued message now').click()
  await events.until(({ type }) => type === 'done')

  const rows = async () => {
    const [chat] = ((await bridge('listChatsByProject')) as ChatGroup[]).flatMap(({ chats }) => chats)
    const { messages } = (await bridge('getChat', chat?.id)) as ChatRecord
    return messages.map(({ role, text }) => `${role}: ${text}`)
  }
  await expect
    .poll(rows)
    .toEqual(['user: Build a house', 'assistant: First I look', 'user: Make it red', 'assistant: Red it is.'])
})

test('a new chat is told of the scripts that are there now, whatever another one or an undo has just changed', async () => {
  const orvane = await launchForTest()
  const { bridge, model } = orvane
  const isToldOf = async (script: string) => {
    await runToEnd(orvane)
    return JSON.stringify(model.requests.at(-1)?.messages).includes(script)
  }
  const change = async (tool: string, input: Record<string, unknown>) => {
    model.script([{ calls: [{ name: `mcp__orvane__${tool}`, input }] }])
    await runToEnd(orvane)
  }
  const coins = 'ServerScriptService.CoinPickup'
  // A run does not wait long for a first look at the place.
  await expect.poll(() => isToldOf(coins), { timeout: 60_000 }).toBe(true)
  await change('delete_instance', { path: coins })
  expect(await isToldOf(coins)).toBe(false)

  const lamp = 'game.ReplicatedStorage.Lamp'
  const edits = [{ old_string: '', new_string: 'return 1' }]
  await change('edit_script', { target_file: lamp, class_name: 'ModuleScript', edits })
  expect(await isToldOf(lamp)).toBe(true)
  expect(await bridge('rollbackLastEdit')).toEqual({ ok: true })
  expect(await isToldOf(lamp)).toBe(false)
})

test('who reloads the page right after sending, and stops then, has the message in the composer again', async () => {
  const orvane = await launchForTest()
  const { page, model, bridge } = orvane
  await bridge('connect')
  const composer = page.getByRole('textbox', { name: 'Message' })
  model.script([{ fault: 'stalls' }])
  await composer.fill('Build a shop')
  await composer.press('Enter')
  await button(page, 'Stop').waitFor()
  // From now on the chat is stored.
  await button(page, 'Build a shop').waitFor()
  await page.reload()
  await page.getByRole('navigation', { name: 'Chats' }).waitFor()
  await button(page, 'Build a shop').click()
  await button(page, 'Stop').click()
  await button(page, 'Send').waitFor()
  expect(await composer.inputValue()).toBe('Build a shop')
  expect(await page.getByRole('log').count()).toBe(0)

  const asked = model.requests.length
  await composer.press('Enter')
  await expect.poll(() => model.requests.length).toBeGreaterThan(asked)
  expect(JSON.stringify(model.requests.at(-1)?.messages).match(/Build a shop/g)).toHaveLength(1)
})
