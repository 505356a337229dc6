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
