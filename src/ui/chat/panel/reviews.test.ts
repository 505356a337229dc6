import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ReviewRecord } from '../../../shared/reviews.ts'
import type { ChatController } from './controller.ts'
import { deliver, PICTURE, shown, startClock, startPage, stopClock } from './panel-fixture.ts'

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

const QUESTIONS: ReviewRecord = {
  toolName: 'ask_question',
  kind: 'questions',
  questions: ['colour', 'doors'].map((id) => ({ id, prompt: `Which ${id}?`, options: [], allowMultiple: false })),
}
const pickBlue = (panel: ChatController) =>
  panel.changeAnswers((answers) => ({ ...answers, selections: { colour: ['blue'] } }))

/** A chat in which the user works on a message when the agent asks him. */
async function startWithQuestions(written = '') {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a door')
  panel.setInput(written)
  await page.after(() => void page.main.park(page.run(), QUESTIONS))
  return {
    page,
    panel,
    /** What the agent was answered. */
    answers: () => page.main.asked('agent:approveReview').map((request) => request.answers),
  }
}
const words = (freeformText: string) => ({ questionId: 'further details', selectedOptionIds: [], freeformText })
const BLUE = [
  { questionId: 'colour', selectedOptionIds: ['blue'] },
  { questionId: 'doors', selectedOptionIds: [] },
]

test.each(['trySend', 'approve'] as const)(
  'what is written under the questions goes along with what is chosen, by %s',
  async (send) => {
    const { page, panel, answers } = await startWithQuestions()
    pickBlue(panel)
    panel.addAttachments([PICTURE])
    panel.addPlanMention({ id: 'p1', title: 'Bank' })
    panel.setInput('and three doors')
    page.main.failure = (channel) => (channel === 'agent:approveReview' ? 'before' : undefined)
    await page.after(panel[send])
    expect(panel.get()).toMatchObject({ input: 'and three doors', review: { review: QUESTIONS } })

    page.main.failure = () => undefined
    await page.after(panel[send])
    expect(answers().at(-1)).toEqual([...BLUE, words('and three doors')])
    expect(panel.get()).toMatchObject({ input: '', attachments: [PICTURE], review: undefined, queued: [], busy: true })
    expect(panel.get().planMentions).toHaveLength(1)
  },
)

test('an answer that is sent twice is given once, in whatever order its results arrive', async () => {
  const { page, panel, answers } = await startWithQuestions()
  panel.setInput('green')
  panel.trySend()
  expect(panel.trySend()).toBe(false)
  await deliver(page.main, [page.main.requests, page.main.answers])
  panel.trySend()
  await deliver(page.main)
  expect(answers()).toHaveLength(1)
  expect(panel.get()).toMatchObject({ input: '', queued: [] })
})

test('a message that was begun before the questions is no answer to them, and the next one is', async () => {
  const { page, panel, answers } = await startWithQuestions('then a ba')
  panel.setInput('then a bank')
  await page.after(panel.trySend)
  expect(panel.get()).toMatchObject({ input: '', queued: [{ text: 'then a bank' }], review: { review: QUESTIONS } })

  // It is still none when the user has looked it over.
  await page.after(() => panel.editQueued(panel.get().queued[0]?.id ?? ''))
  panel.setInput('then a big bank')
  await page.after(panel.trySend)
  await page.say(panel, '/compact')
  expect(panel.get().queued).toMatchObject([{ text: 'then a big bank' }, { text: '/compact' }])
  expect(answers()).toEqual([])

  await page.say(panel, 'green')
  expect(answers()).toEqual([[...BLUE.map((answer) => ({ ...answer, selectedOptionIds: [] })), words('green')]])
  expect(page.run().unheard).toMatchObject([{ text: 'then a big bank' }])
})

test('what is left in the composer when questions are skipped is no answer to the next ones', async () => {
  const { page, panel, answers } = await startWithQuestions()
  panel.setInput('then a bank')
  await page.after(panel.reject)
  await page.after(() => void page.main.park(page.run(), QUESTIONS))
  await page.after(panel.trySend)
  expect(panel.get()).toMatchObject({ queued: [{ text: 'then a bank' }], review: { review: QUESTIONS } })
  expect(answers()).toEqual([])
})

test('what is written over a message that was begun before the questions answers them', async () => {
  const { page, panel, answers } = await startWithQuestions('then a ba')
  for (const input of ['g', 'gr', 'green']) panel.setInput(input)
  await page.after(panel.trySend)
  expect(answers()[0]?.at(-1)).toEqual(words('green'))
})

test('"Continue" leaves a message alone that was begun before the questions', async () => {
  const { page, panel, answers } = await startWithQuestions('and do not del')
  pickBlue(panel)
  await page.after(panel.approve)
  expect(answers()).toEqual([BLUE])
  expect(panel.get()).toMatchObject({ input: 'and do not del', review: undefined })
})

test.each([
  ['under the questions', '', 'three doors', [...BLUE, words('three doors')]],
  ['before the questions', 'then a ba', 'then a bank', BLUE],
])('a reload keeps what was chosen, and what was begun %s', async (_, before, after, expected) => {
  const { page, panel, answers } = await startWithQuestions(before)
  pickBlue(panel)
  panel.setInput(after)
  page.reload()
  const again = await page.open(panel.get().chatId)
  expect(again.get()).toMatchObject({ input: after, answers: { selections: { colour: ['blue'] } } })
  await page.after(again.approve)
  expect(answers()).toEqual([expected])
})

test('words for the agent stay when Studio is lost, and answer its questions once it asks again', async () => {
  const { page, panel, answers } = await startWithQuestions()
  panel.changeAnswers((sheet) => ({ ...sheet, typed: { colour: 'green as the sea', doors: ' ' } }))
  panel.setInput('and quickly')
  await page.loseStudio(panel)
  expect(panel.get()).toMatchObject({ review: undefined, input: 'and quickly\ngreen as the sea' })

  await page.findStudio(panel)
  await page.after(() => void page.main.park(page.run()))
  await page.after(panel.approve)
  await page.wait(500)
  await page.after(() => void page.main.park(page.run(), QUESTIONS))
  await page.after(panel.trySend)
  expect(answers().at(-1)?.at(-1)).toEqual(words('and quickly\ngreen as the sea'))
  expect(panel.get()).toMatchObject({ input: '', queued: [], review: undefined })
})

test('what was typed on a card with questions is there again after a restart', async () => {
  const { page, panel } = await startWithQuestions()
  panel.changeAnswers((sheet) => ({ ...sheet, typed: { colour: 'green as the sea' } }))
  page.reload()
  page.run().agent.send({ type: 'stopped' })
  const again = await page.open(panel.get().chatId)
  expect(again.get()).toMatchObject({ input: 'green as the sea' })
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
