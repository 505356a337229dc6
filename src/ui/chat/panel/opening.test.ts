import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ChatMessage } from '../../../shared/chats.ts'
import { STUDIO_LOST } from '../../../shared/run-failures.ts'
import { writeDefaultRunModeState } from '../../base/run-mode.ts'
import { DONE } from '../../testing/bridge-fixture.ts'
import { chatOf, PICTURE, shown, startClock, startPage, stopClock } from './panel-fixture.ts'
import { panelStatusOf } from './panel-state.ts'

beforeEach(startClock)
afterEach(stopClock)

const HELLO: Partial<ChatMessage> = { text: 'hello', runId: 'run' }
const FAILED: Partial<ChatMessage> = { role: 'error', text: 'Failed.', rawError: 'API Error: 500', retryTask: 'hello' }

test.each([
  ['ended with an error', [HELLO, FAILED], { retryTask: 'hello', action: 'retry' }],
  ['lost Studio, which is back', [HELLO, { ...FAILED, rawError: STUDIO_LOST }], undefined],
  ['went on after one', [HELLO, FAILED, HELLO], undefined],
  ['was compacted after one', [HELLO, FAILED, { role: 'compaction', text: 'manual', runId: 'next' }], undefined],
  ['was stopped after one', [HELLO, FAILED, { role: 'system', text: 'Stopped' } as const], { retryTask: 'hello' }],
])('a chat that %s is shown so', async (_, messages, error) => {
  const page = startPage({ chats: [chatOf(...messages)] })
  const panel = await page.open('chat')
  const { composerError } = panel.get()
  if (error) expect(composerError).toMatchObject(error)
  else expect(composerError).toBeUndefined()
})

test('an earlier failure is tried again from its own turn', async () => {
  const page = startPage({ chats: [chatOf(HELLO, { role: 'assistant', text: 'Hm' }, FAILED)] })
  const panel = await page.open('chat')
  await page.after(panel.retry)
  expect(shown(panel)).toEqual(['user: hello'])
  expect(page.stored()).toEqual(['user: hello'])
})

test('what stands in a new chat that is closed stands in the next one, pictures and plans included', async () => {
  const page = startPage()
  const first = await page.open()
  const plan = { id: 'p1', title: 'Bank' }
  first.addAttachments([PICTURE])
  first.addPlanMention(plan)
  first.setUnfinished(['half a thought'])
  await page.close(first)
  const second = await page.open()
  expect(second.get()).toMatchObject({ attachments: [PICTURE], planMentions: [plan] })

  second.setInput('like this')
  const third = await page.open()
  await page.close(second)
  expect(third.get()).toMatchObject({ input: 'like this', attachments: [PICTURE], planMentions: [plan] })
  // What gave way to an earlier prompt comes back with the arrow key only.
  expect(third.unfinished()).toEqual(['half a thought'])
})

test.each([
  ['nothing', [], true],
  ['notices alone', [{ role: 'system', text: 'Stopped' } as const], true],
  ['a message', [HELLO], false],
])('whether a chat that holds %s counts as emptied', async (_, messages, isEmptied) => {
  const page = startPage({ chats: [chatOf(...messages)] })
  expect(panelStatusOf((await page.open('chat')).get())).toMatchObject({ isEmptied })
})

test('what the user takes back while a chat is read stays taken back', async () => {
  const page = startPage({ chats: [chatOf(HELLO)] })
  page.main.answer({
    'agent:getChatAllowAll'() {
      writeDefaultRunModeState({ kinds: [], allowAll: false })
      return true
    },
  })
  const panel = await page.open('chat')
  expect(panel.get().allowAll).toBe(false)
})

test("an old checklist is not taken for the chat's plan", async () => {
  const plan: Partial<ChatMessage> = { role: 'plan', planSteps: ['a'] }
  const page = startPage({
    chats: [chatOf({ ...plan, planSummary: 'Bank' }, { ...plan, planSummary: 'Tasks' })],
  })
  const panel = await page.open('chat')
  expect(panel.get().activePlan).toMatchObject({ summary: 'Bank', statuses: ['pending'] })
})

test('a chat that cannot be read says so, and still takes messages down', async () => {
  const page = startPage({ chats: [chatOf(HELLO)] })
  page.main.failure = (channel) => (channel === 'chat:get' ? 'before' : undefined)
  const panel = await page.open('chat')
  for (let tries = 0; tries < 4; tries += 1) await page.wait(1000)
  expect(panel.get()).toMatchObject({ historyReady: true, composerError: { friendly: "Couldn't load this chat." } })
  await page.say(panel, 'more')
  expect(page.stored()).toEqual(['user: hello', 'user: more'])
})

test.each([
  ['gives its message back before the model has answered', false, 'go', []],
  ['keeps its message afterwards', true, '', ['user: go', 'system: Stopped']],
])('a page that was loaded anew shows the run that goes on, and Stop %s', async (_, isAnswered, input, rows) => {
  const page = startPage()
  const earlier = await page.open()
  await page.say(earlier, 'go')
  const run = page.run()
  page.main.answer({ 'agent:joinRun': () => ({ runId: run.runId, seq: 0, unread: [], isAnswered }) })
  page.reload()
  const panel = await page.open(run.chatId)
  expect(panel.get()).toMatchObject({ busy: true, activeRunId: run.runId })
  await page.after(panel.stop)
  expect(panel.get()).toMatchObject({ busy: false, input })
  expect(page.stored()).toEqual(rows)
  page.main.answer({ 'agent:joinRun': () => undefined })

  const again = await page.open(run.chatId)
  expect(again.get().busy).toBe(false)
})

test('a reply that streams while its chat is being read is shown from its beginning', async () => {
  const page = startPage()
  await page.say(await page.open(), 'go')
  const { agent, chatId = '', runId } = page.run()
  page.main.answer({
    'agent:joinRun'() {
      agent.send({ type: 'text-start' }, { type: 'text-delta', text: 'One two' })
      return { runId, seq: 0, unread: [], isAnswered: false }
    },
  })
  page.reload()
  await page.after((await page.open(chatId)).stop)
  expect(page.stored()).toEqual(['user: go', 'assistant: One two', 'system: Stopped'])
})

test('a run that ends while its chat is being read is over, and its reply is there once', async () => {
  const page = startPage()
  await page.say(await page.open(), 'go')
  const { agent, chatId = '', runId } = page.run()
  page.main.answer({
    'agent:joinRun'() {
      agent.send({ type: 'assistant-text', text: 'Two doors' }, DONE)
      return { runId, seq: 0, unread: [], isAnswered: false }
    },
  })
  page.reload()
  const panel = await page.open(chatId)
  expect(panel.get().busy).toBe(false)
  expect(shown(panel)).toEqual(['user: go', 'assistant: Two doors'])
  expect(page.stored()).toEqual(shown(panel))
})

const checklist = (status: string): Partial<ChatMessage>[] => [
  { role: 'tool-call', text: 'task_list', toolUseId: status, toolInput: { items: [{ content: 'Door', status }] } },
  { role: 'tool-result', text: 'ok 1', toolUseId: status },
]

test.each([
  [
    'is back when its turn left it unfinished',
    [HELLO, ...checklist('pending'), ...checklist('in_progress')],
    'in_progress',
  ],
  ['stays away when it was finished', [HELLO, ...checklist('pending'), ...checklist('completed')], undefined],
  ['that is not finished stays while the chat goes on', [HELLO, ...checklist('pending'), HELLO], 'pending'],
])('a checklist %s', async (_, messages, status) => {
  const panel = await startPage({ chats: [chatOf(...messages)] }).open('chat')
  expect(panel.get().activeChecklist?.[0]?.status).toBe(status)
})

test.each(['undo', 'retry'] as const)('a restored checklist goes with its turn on %s', async (action) => {
  const failure = { role: 'error', text: 'API Error: 500', retryTask: 'hello', runId: 'failed' } as const
  const page = startPage({ chats: [chatOf({ ...HELLO, runId: 'failed' }, ...checklist('pending'), failure)] })
  const panel = await page.open('chat')
  expect(panel.get().activeChecklist).toHaveLength(1)
  if (action === 'undo') panel.askToUndo(0)
  await page.after(panel[action])
  expect(panel.get().activeChecklist).toBeUndefined()
})
