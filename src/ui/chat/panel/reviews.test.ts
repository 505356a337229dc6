import { afterEach, beforeEach, expect, test } from 'vitest'
import { deliver, shown, startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

/** A chat whose agent has asked whether it may change a script. */
async function startWithCard() {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'go')
  await page.after(() => void page.main.park(page.run()))
  return { page, panel, first: panel.get().review }
}

test("the agent's next card stays though the answer to the one before arrives late", async () => {
  const { page, panel, first } = await startWithCard()
  const { requests, news } = page.main
  void panel.approve()
  await deliver(page.main, [requests])
  void page.main.park(page.run())
  await deliver(page.main, [news])
  const second = panel.get().review
  expect(second?.toolUseID).not.toBe(first?.toolUseID)
  await deliver(page.main)
  expect(panel.get()).toMatchObject({ review: second, mutating: false })
})

test.each([
  ['has to wait', { blocked: true }, { approveBlockedMessage: 'Open Town again.' }, true],
  ['came too late', {}, { composerError: { raw: 'Open Town again.' } }, false],
])('an approval that %s says so', async (_, refusal, told, isKept) => {
  const { page, panel, first } = await startWithCard()
  page.main.answer({ 'agent:approveReview': () => ({ ok: false, error: 'Open Town again.', ...refusal }) })
  await page.after(panel.approve)
  expect(panel.get()).toMatchObject({ mutating: false, busy: true, ...told })
  expect(panel.get().review).toBe(isKept ? first : undefined)
})

test('a note on the way to a no leaves the composer once the agent has it', async () => {
  const { page, panel } = await startWithCard()
  panel.setInput('not like this')
  page.main.failure = (channel) => (channel === 'agent:rejectReview' ? 'before' : undefined)
  await page.after(panel.reject)
  expect(panel.get()).toMatchObject({ input: 'not like this', composerError: { kind: 'error' } })

  page.main.failure = () => undefined
  await page.after(panel.reject)
  expect(panel.get()).toMatchObject({ input: '', review: undefined, busy: true })
  expect(page.main.asked('agent:rejectReview').at(-1)).toMatchObject({ message: 'not like this' })
})

test('details that stand below the questions go along with the answers', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a door')
  const questions = [{ id: 'colour', prompt: 'Which colour?', options: [], allowMultiple: false }]
  await page.after(() => void page.main.park(page.run(), { toolName: 'ask_question', kind: 'questions', questions }))
  panel.setInput('dark as the sea')
  const answer = { questionId: 'colour', selectedOptionIds: ['blue'] }
  page.main.failure = (channel) => (channel === 'agent:approveReview' ? 'before' : undefined)
  await page.after(() => panel.approve([answer]))
  expect(panel.get().input).toBe('dark as the sea')

  page.main.failure = () => undefined
  await page.after(() => panel.approve([answer]))
  expect(panel.get()).toMatchObject({ input: '', review: undefined })
  expect(page.main.asked('agent:approveReview').at(-1)).toMatchObject({
    answers: [answer, { freeformText: 'dark as the sea' }],
  })
})

test('Stop takes the card away and says what became of the call', async () => {
  const { page, panel } = await startWithCard()
  await page.after(panel.stop)
  expect(panel.get()).toMatchObject({ review: undefined, busy: false })
  expect(shown(panel)).toEqual(['user: go', 'tool-result: Run stopped', 'system: Stopped'])
})

test('the result for a cancelled card of a subagent stands among that subagent’s rows', async () => {
  const { page, panel, first } = await startWithCard()
  const ids = { toolUseId: first?.toolUseID ?? '', parentToolUseId: 'helper' }
  await page.after(() => page.run().agent.send({ type: 'tool-call', name: 'edit_script', input: {}, ...ids }))
  await page.after(panel.stop)
  expect(panel.get().log.filter(({ kind }) => kind === 'tool-result')).toMatchObject([{ text: 'Run stopped', ...ids }])
})

test('a chat that is read while its run ends shows neither card nor run', async () => {
  const { page, panel } = await startWithCard()
  const { chatId } = panel.get()
  const { agent } = page.run()
  page.reload()
  page.main.answer({
    'agent:getPlanMode'() {
      agent.send({ type: 'stopped' })
      return false
    },
  })
  const again = await page.open(chatId)
  expect(again.get().review).toBeUndefined()
  expect(again.get()).toMatchObject({ busy: false, isLive: false })
})

test('a page that was loaded anew shows the card of the run that waits, and goes on with it', async () => {
  const { page, panel, first } = await startWithCard()
  const { chatId } = panel.get()
  page.reload()
  const again = await page.open(chatId)
  expect(again.get()).toMatchObject({ review: first, busy: true })
  await page.after(again.approve)
  await page.after(() => {
    page.run().agent.send({ type: 'assistant-text', text: 'Done' })
    page.main.finish(page.run())
  })
  expect(page.stored()).toEqual(['user: go', 'assistant: Done'])
})

test('the time that a card waited is stored with the next row', async () => {
  const { page, panel } = await startWithCard()
  const { chatId = '' } = panel.get()
  await page.wait(30_000)
  await page.after(() => panel.approve())
  await page.wait(2000)
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Done' }))
  expect(page.main.chats.get(chatId)?.messages.at(-1)).toMatchObject({ text: 'Done', pausedMs: 30_000 })
})
