import '../shell/tokens.css'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ReviewRecord } from '../../shared/reviews.ts'
import { openChatPage } from '../testing/chat-page.tsx'
import { createTestBridge } from '../testing/test-bridge.ts'

beforeEach(() => localStorage.clear())

const command: ReviewRecord = {
  kind: 'execute',
  permission: 'execute',
  toolName: 'execute_luau',
  code: 'print(1)',
  description: 'Counting doors',
}

test('a message goes out beside a new chat, and its cards are answered from anywhere', async () => {
  const app = createTestBridge()
  const onBackgroundSend = vi.fn()
  const { field } = await openChatPage(app, { onBackgroundSend })
  await field.fill('Count the doors')
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.poll(() => app.asked('agent:run')).toHaveLength(1)
  expect(onBackgroundSend).toHaveBeenCalledOnce()

  const first = app.run().ask('card-1', command)
  await expect.element(page.getByText('Counting doors')).toBeVisible()
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  expect(await first).toMatchObject({ isApproved: true })

  const second = app.run().ask('card-2', command)
  await expect.element(page.getByText('Counting doors')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(await second).toMatchObject({ isApproved: false })
})

test('without Studio a message stays where it was written', async () => {
  const app = createTestBridge()
  const { field, button } = await openChatPage(app, { connStatus: 'waiting' })
  await field.fill('Open the door')
  await button('Connect to Studio to send').click()
  await page.getByRole('alertdialog', { name: 'Connect Roblox Studio' }).getByRole('button', { name: 'Got it' }).click()
  await expect.element(field).toHaveValue('Open the door')
  expect(app.asked('agent:run')).toEqual([])
})

test('subagents at work are told, and shown on a press', async () => {
  const app = createTestBridge()
  const onOpenDelegate = vi.fn()
  const { field, button } = await openChatPage(app, { onOpenDelegate })
  await field.fill('Look at all doors')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => app.asked('agent:run')).toHaveLength(1)
  const delegate = (toolUseId: string) =>
    app.run().send({ type: 'tool-call', name: 'Agent', input: { description: 'look' }, toolUseId })
  delegate('one')
  await button('1 subagent working').click()
  expect(onOpenDelegate).toHaveBeenLastCalledWith(expect.stringMatching(/^\d+-/))
  delegate('two')
  await button('2 subagents working').click()
  expect(onOpenDelegate).toHaveBeenLastCalledWith('__subagents_list__')
})
