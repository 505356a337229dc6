import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ChatPanel } from './controller.ts'
import { startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

const rows = (panel: ChatPanel) => panel.get().log.map(({ kind, text }) => (text ? `${kind}: ${text}` : kind))

test('a message becomes a run, and what the agent says a row that is stored', async () => {
  const page = startPage()
  const panel = await page.open()
  panel.setInput('make the door open faster')
  await page.after(panel.trySend)
  expect(panel.get()).toMatchObject({ busy: true, input: '' })
  const [run] = page.main.runs.values()
  if (!run) throw new Error('no run')
  await page.after(() => {
    page.main.emit(run.runId, { type: 'session', sessionId: 's' })
    page.main.emit(run.runId, { type: 'assistant-text', text: 'Done.' })
    page.main.finish(run)
  })
  expect(rows(panel)).toEqual(['user: make the door open faster', 'assistant: Done.'])
  expect(panel.get()).toMatchObject({ busy: false })
  const [chat] = page.main.chats.values()
  expect(chat).toMatchObject({ agentSessionId: 's', placeKey: 'place:1' })
  expect(chat?.messages.map(({ role, text }) => `${role}: ${text}`)).toEqual(rows(panel))
})

test('a page that was loaded anew shows the run that goes on in a chat', async () => {
  const page = startPage()
  const earlier = await page.open()
  earlier.setInput('Make a door')
  await page.after(earlier.trySend)
  const [run] = page.main.runs.values()
  if (!run?.chatId) throw new Error('no run')

  page.reload()
  const panel = await page.open(run.chatId)
  expect(panel.get().busy).toBe(false)
  await page.after(() => {
    page.main.emit(run.runId, { type: 'session', sessionId: 's' })
    page.main.emit(run.runId, { type: 'assistant-text', text: 'It opens.' })
  })
  expect(panel.get().busy).toBe(true)
  await page.after(() => page.main.finish(run))
  expect(panel.get().busy).toBe(false)
  expect(page.main.chats.get(run.chatId)?.messages.map(({ text }) => text)).toEqual(['Make a door', 'It opens.'])

  await page.after(() => page.main.emit(run.runId, { type: 'session', sessionId: 's' }))
  expect(panel.get().busy).toBe(false)
})
