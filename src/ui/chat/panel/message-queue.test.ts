import { afterEach, beforeEach, expect, test } from 'vitest'
import { hasMoreToSend } from './activity.ts'
import { deliver, flush, PICTURE, shown, startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

/** A chat whose agent is at work on "go". */
async function startBusy() {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'go')
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  return { page, panel, queued: () => panel.get().queued.map(({ text }) => text) }
}

test('what is said while the agent works reaches it between two steps, in order', async () => {
  const { page, panel, queued } = await startBusy()
  await page.say(panel, 'make it red')
  await page.say(panel, 'and tall')
  expect(panel.get().queued.map(({ delivered }) => delivered)).toEqual([true, true])
  const [first] = panel.get().queued
  panel.editQueued(first?.id ?? '')
  panel.removeQueued(first?.id ?? '')
  expect(queued()).toEqual(['make it red', 'and tall'])

  await page.after(() => page.main.askModel(page.run()))
  expect(queued()).toEqual([])
  expect(shown(panel)).toEqual(['user: go', 'assistant: Working', 'user: make it red', 'user: and tall'])
  expect(page.stored()).toEqual(shown(panel))
})

test('a message typed while the run pauses before a retry reaches the agent with the next query', async () => {
  const { page, panel, queued } = await startBusy()
  const refusals = [{ injected: false }]
  page.main.answer({ 'agent:injectMessage': () => refusals.shift() ?? { injected: true } })
  await page.say(panel, 'make it red')
  await page.after(() => page.run().agent.send({ type: 'session', sessionId: 's' }))
  expect(panel.get().queued).toMatchObject([{ text: 'make it red', delivered: true }])
  const messageIds = panel.get().queued.map(({ id }) => id)
  await page.after(() => page.run().agent.send({ type: 'user-message-consumed', messageIds }))
  expect(queued()).toEqual([])
})

test.each([
  ['pictures', () => PICTURE, 'like this'],
  ['the wish to sum up the chat', () => undefined, '/compact'],
])('%s waits for a turn of its own', async (_, picture, text) => {
  const { page, panel, queued } = await startBusy()
  panel.addAttachments([picture() ?? []].flat())
  await page.say(panel, text)
  await page.say(panel, 'then this')
  expect(page.main.asked('agent:injectMessage').map((request) => request.text)).toEqual(['then this'])
  await page.after(() => {
    page.main.askModel(page.run())
    page.main.finish(page.run())
  })
  expect(queued()).toEqual([])
  expect(page.run().task).toBe(text)
})

test('a waiting message and the composer change places, and Stop brings all back', async () => {
  const { page, panel, queued } = await startBusy()
  page.main.answer({ 'agent:injectMessage': () => ({ injected: false }) })
  await page.say(panel, 'one')
  panel.addAttachments([PICTURE])
  await page.say(panel, 'two')
  panel.setInput('draft')
  panel.editQueued(panel.get().queued[1]?.id ?? '')
  expect(panel.get()).toMatchObject({ input: 'two', attachments: [PICTURE] })
  expect(queued()).toEqual(['one', 'draft'])

  await page.after(panel.stop)
  expect(panel.get()).toMatchObject({ input: 'one\n\ndraft\n\ntwo', attachments: [PICTURE], queued: [], busy: false })
  expect(shown(panel)).toEqual(['user: go', 'assistant: Working', 'system: Stopped'])
})

test.each([
  ['was handed', true],
  ['could not take', false],
])('Stop before the first answer brings back the request, then the message that the agent %s', async (_, injected) => {
  const page = startPage()
  const panel = await page.open()
  page.main.answer({ 'agent:injectMessage': () => ({ injected }) })
  await page.say(panel, 'build a bank')
  await page.say(panel, 'paint it blue')
  await page.after(panel.stop)
  expect(panel.get()).toMatchObject({ input: 'build a bank\npaint it blue', queued: [], log: [] })
})

test('Stop brings back the request first, also when its run has not begun', async () => {
  const page = startPage()
  const panel = await page.open()
  for (const text of ['build a bank', 'paint it blue']) {
    panel.setInput(text)
    panel.trySend()
    await flush()
  }
  await page.after(panel.stop)
  expect(panel.get()).toMatchObject({ input: 'build a bank\npaint it blue', queued: [], busy: false })
})

test('what waited when the page went away goes only when the user says so, even into a busy agent', async () => {
  const { page, panel, queued } = await startBusy()
  page.main.answer({ 'agent:injectMessage': () => ({ injected: false }) })
  await page.say(panel, 'one')
  await page.say(panel, 'two')
  const { chatId } = panel.get()
  page.reload()
  const again = await page.open(chatId)
  await page.after(() => page.main.finish(page.run()))
  expect(again.get()).toMatchObject({ queued: [{ text: 'one', waitsForUser: true }, { text: 'two' }], busy: false })

  await page.say(again, 'more')
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  await page.after(() => again.sendQueuedNow(again.get().queued[1]?.id ?? ''))
  expect(page.run()).toMatchObject({ task: 'two' })
  expect(again.get().queued).toMatchObject([{ text: 'one', waitsForUser: true }])
  expect(queued()).toEqual(['one', 'two'])
})

test('a message for another place than the open one waits, also for the agent that works there, until the user sends it', async () => {
  const { page, panel, queued } = await startBusy()
  page.main.answer({ 'agent:injectMessage': () => ({ injected: false }) })
  await page.say(panel, 'make it red')
  await page.say(panel, 'and tall')
  await page.after(() => {
    panel.update({ placeKey: 'place:2' })
    page.main.finish(page.run())
  })
  expect(panel.get()).toMatchObject({ busy: false, queued: [{ text: 'make it red' }, { text: 'and tall' }] })

  const offers = page.main.asked('agent:injectMessage').length
  await page.say(panel, 'build a shop here')
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  expect(page.main.asked('agent:injectMessage')).toHaveLength(offers)
  await page.after(() => panel.sendQueuedNow(panel.get().queued[1]?.id ?? ''))
  expect(page.run().task).toBe('and tall')
  expect(queued()).toEqual(['make it red'])

  await page.after(() => page.main.finish(page.run()))
  // The first place has been published meanwhile.
  await page.after(() => panel.update({ placeKey: 'place:3', formerPlaceKeys: ['place:1'] }))
  expect(page.run().task).toBe('make it red')
})

test('what is written after another place was opened follows the run that works in the old one', async () => {
  const { page, panel, queued } = await startBusy()
  await page.say(panel, 'make it red')
  await page.after(() => panel.update({ placeKey: 'place:2' }))
  await page.after(() => page.main.askModel(page.run()))
  await page.say(panel, 'build a shop here')
  await page.say(panel, 'and a bank')
  expect(page.run().heard).toMatchObject([{ text: 'make it red' }])
  expect(queued()).toEqual(['build a shop here', 'and a bank'])

  await page.after(() => panel.sendQueuedNow(panel.get().queued[1]?.id ?? ''))
  expect(page.run()).toMatchObject({ task: 'and a bank', heard: [] })
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  await page.after(() => page.main.askModel(page.run()))
  expect(page.run().heard).toMatchObject([{ text: 'build a shop here' }])
})

test('what was written for the place of a run reaches it, also once the user has opened another one', async () => {
  const { page, panel } = await startBusy()
  const refusals = [{ injected: false }]
  page.main.answer({ 'agent:injectMessage': () => refusals.shift() ?? { injected: true } })
  await page.say(panel, 'make it red')
  await page.after(() => panel.update({ placeKey: 'place:2' }))
  await page.after(() => page.run().agent.send({ type: 'session', sessionId: 's' }))
  expect(panel.get().queued).toMatchObject([{ text: 'make it red', delivered: true }])
})

test('after a reload, a message that was sent with "Send now" is read first, and of two equal ones both stay', async () => {
  const { page, panel, queued } = await startBusy()
  for (const text of ['more', 'like this', 'more', 'stop that']) {
    // What has a picture waits for a run of its own.
    if (text === 'like this') panel.addAttachments([PICTURE])
    page.main.answer({ 'agent:injectMessage': () => ({ injected: text !== 'stop that' }) })
    await page.say(panel, text)
  }
  const [first, , second, urgent] = panel.get().queued
  page.main.answer({ 'agent:injectMessage': () => ({ injected: true }) })
  await page.after(() => panel.sendQueuedNow(urgent?.id ?? ''))
  expect(queued()).toEqual(['stop that', 'more', 'like this', 'more'])

  const { runId, chatId } = page.run()
  const unread = [urgent, first, second].map((message) => ({ id: message?.id ?? '', text: message?.text ?? '' }))
  page.main.answer({ 'agent:joinRun': () => ({ runId, seq: 0, unread, isAnswered: true }) })
  page.reload()
  const again = await page.open(chatId)
  expect(again.get().queued.map(({ text }) => text)).toEqual(queued())
  const [urgentId = '', ...otherIds] = unread.map(({ id }) => id)
  await page.after(() => page.run().agent.send({ type: 'user-message-consumed', messageIds: [urgentId] }))
  expect(shown(again).at(-1)).toBe('user: stop that')
  await page.after(() => page.run().agent.send({ type: 'user-message-consumed', messageIds: otherIds }))
  expect(shown(again).slice(-2)).toEqual(['user: more', 'user: more'])
  expect(again.get().queued).toMatchObject([{ text: 'like this', waitsForUser: true }])
})

test('what a run has not read after a reload does not go into another place', async () => {
  const { page, panel } = await startBusy()
  await page.say(panel, 'make it red')
  const { runId, chatId } = page.run()
  const unread = [{ id: panel.get().queued[0]?.id ?? '', text: 'make it red' }]
  page.main.answer({ 'agent:joinRun': () => ({ runId, seq: 0, unread, isAnswered: true }) })
  page.reload()
  const again = await page.open(chatId)
  await page.after(() => again.update({ placeKey: 'place:2' }))
  await page.after(() => page.main.finish(page.run()))
  expect(again.get()).toMatchObject({ busy: false, queued: [{ text: 'make it red', placeKey: 'place:1' }] })
})

test.each([
  ['took', 1],
  ['read', 0],
])('what the run %s while the page went away is there once, and an equal message beside it', async (_, unread) => {
  const { page, panel } = await startBusy()
  panel.addAttachments([PICTURE])
  await page.say(panel, 'more')
  panel.setInput('more')
  panel.trySend()
  // The answer never arrives.
  await deliver(page.main, [page.main.requests])
  if (!unread) page.main.askModel(page.run())
  page.reload()
  const again = await page.open(panel.get().chatId)
  expect(again.get().queued).toMatchObject([{ lostImages: 1 }, ...Array(unread).fill({ delivered: true })])
  expect(shown(again).filter((row) => row === 'user: more')).toHaveLength(1 - unread)
})

test.each([
  ['while the agent works', true],
  ['once its run has ended', false],
])('what takes the place of a message %s waits for the user', async (_, isBusy) => {
  const { page, panel, queued } = await startBusy()
  panel.addAttachments([PICTURE])
  await page.say(panel, 'like this')
  const finish = () => page.after(() => page.main.finish(page.run()))
  await page.after(() => panel.update({ online: false }))
  if (!isBusy) await finish()
  panel.setInput('not yet fin')
  await page.after(() => panel.editQueued(panel.get().queued[0]?.id ?? ''))
  expect(panel.get().queued).toMatchObject([{ text: 'not yet fin', waitsForUser: true }])
  if (isBusy) await finish()
  await page.after(() => panel.update({ online: true }))
  expect(panel.get()).toMatchObject({ input: 'like this', busy: false })
  expect(queued()).toEqual(['not yet fin'])
  expect(page.main.asked('agent:injectMessage')).toEqual([])
})

test('what takes the place of a message that was not sent is not told to the agent at work', async () => {
  const { page, panel } = await startBusy()
  page.main.answer({ 'agent:injectMessage': () => ({ injected: false }) })
  await page.say(panel, 'one')
  page.reload()
  const again = await page.open(panel.get().chatId)
  page.main.answer({ 'agent:injectMessage': () => ({ injected: true }) })
  again.setInput('not yet fin')
  await page.after(() => again.editQueued(again.get().queued[0]?.id ?? ''))
  expect(again.get().queued).toMatchObject([{ text: 'not yet fin', waitsForUser: true }])
  expect(again.get().queued[0]?.delivered).toBeUndefined()
})

test('behind the sign-in nothing starts; afterwards the turn that Studio cut off goes on first, then the queue', async () => {
  const { page, panel, queued } = await startBusy()
  await page.after(() => page.main.applyEdit(page.run()))
  panel.addAttachments([PICTURE])
  await page.say(panel, 'like this')
  await page.loseStudio(panel)
  await page.after(() => panel.update({ isGated: true }))
  await page.findStudio(panel)
  await page.wait(20_000)
  expect(panel.get()).toMatchObject({ busy: false, isCutOff: true })
  expect(page.main.asked('agent:run')).toHaveLength(1)

  await page.after(() => panel.update({ isGated: false }))
  expect(page.run().task).toMatch(/^Continue from where you left off/)
  expect(queued()).toEqual(['like this'])
  await page.after(() => page.main.finish(page.run()))
  expect(page.run().task).toBe('like this')
})

test('a sign-out leaves the queue as it is, and the next sign-in sends it', async () => {
  const { page, panel, queued } = await startBusy()
  panel.addAttachments([PICTURE])
  await page.say(panel, 'like this')
  await page.after(() => {
    panel.update({ isGated: true })
    page.run().agent.send({ type: 'stopped' })
  })
  expect(panel.get().busy).toBe(false)
  expect(queued()).toEqual(['like this'])
  await page.after(() => panel.update({ isGated: false }))
  expect(page.run().task).toBe('like this')
})

test('what a run had not read when a new message replaced it goes to the new run', async () => {
  const { page, panel } = await startBusy()
  await page.say(panel, 'make it red')
  const planSteps = ['Build']
  const plan = { planId: 'p', planSummary: 'Shop', planDescription: '', planBody: '', planSteps }
  await page.after(() => page.run().agent.send({ type: 'plan-needs-build', ...plan }))
  expect(panel.get()).toMatchObject({ busy: false, isLive: true, queued: [{ delivered: true }] })

  await page.say(panel, 'rather a door')
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  expect(page.run().task).toBe('rather a door')
  expect(page.run().unheard).toMatchObject([{ text: 'make it red' }])
})

test.each([
  ['waits for an answer to its plan', []],
  ['revises its plan', ['cheaper']],
])('while the agent %s, "Stop and send now" ends its run, and the message is told once', async (_, feedback) => {
  const { page, panel, queued } = await startBusy()
  const { main } = page
  const propose = () => page.after(() => main.proposePlan(page.run()))
  if (feedback.length > 0) await propose()
  for (const text of [...feedback, 'make it red']) await page.say(panel, text)
  if (feedback.length === 0) await propose()
  expect(panel.get()).toMatchObject({ queued: [{ text: 'make it red', delivered: true }], pendingPlanDraft: {} })

  await page.after(() => panel.sendQueuedNow(panel.get().queued[0]?.id ?? ''))
  expect(main.asked('agent:approveReview').map(({ planFeedback }) => planFeedback)).toEqual(feedback)
  expect(page.run()).toMatchObject({ task: 'make it red', unheard: [] })
  expect(queued()).toEqual([])
})

test('what the agent was handed and never read is there again when its chat is closed and opened', async () => {
  const { page, panel } = await startBusy()
  await page.say(panel, 'make it red')
  await page.loseStudio(panel)
  await page.close(panel)
  const again = await page.open(panel.get().chatId)
  expect(again.get().queued).toMatchObject([{ text: 'make it red', waitsForUser: true }])
})

test.each([
  ['reload', false],
  ['restart', true],
])('queued messages keep their order over a %s, though the agent was handed some of them', async (_, isRestart) => {
  const { page, panel, queued } = await startBusy()
  const texts = ['one', 'two', 'three', 'four', 'five']
  for (const text of texts) {
    if (text === 'one' || text === 'four') panel.addAttachments([PICTURE])
    await page.say(panel, text)
  }
  expect(panel.get().queued.map(({ delivered = false }) => delivered)).toEqual([false, true, true, false, true])
  expect(queued()).toEqual(texts)
  page.reload()
  if (isRestart) page.main.loseStudio()
  const again = await page.open(panel.get().chatId)
  expect(again.get().queued.map(({ text }) => text)).toEqual(texts)
})

test.each([
  ['no internet', { online: false }, { online: true }, { noInternetOpen: true }],
  ['no Studio', { connStatus: 'waiting' }, { connStatus: 'connected' }, { offlineSendBlocked: 1 }],
] as const)('with %s a queued message stays and shows why, and is sent afterwards', async (_, lost, found, refusal) => {
  const { page, panel, queued } = await startBusy()
  panel.addAttachments([PICTURE])
  await page.say(panel, 'like this')
  await page.after(() => panel.update(lost))
  await page.after(() => page.main.finish(page.run()))
  expect(queued()).toEqual(['like this'])
  expect(panel.get()).toMatchObject(refusal)
  await page.after(() => panel.update(found))
  expect(queued()).toEqual([])
  expect(page.run().task).toBe('like this')
})

test('what waits behind a refused message follows it once it is sent again', async () => {
  const { page, panel, queued } = await startBusy()
  for (const text of ['one', 'two', 'three']) {
    panel.addAttachments([{ ...PICTURE, localId: text }])
    await page.say(panel, text)
  }
  const run = page.run()
  await page.after(() => {
    // The page hears of that only later.
    page.main.isStudioConnected = false
    page.main.finish(run)
  })
  expect(panel.get()).toMatchObject({ input: 'one', composerError: { friendly: "Studio isn't connected." } })
  expect(queued()).toEqual(['two', 'three'])
  await page.loseStudio(panel)
  await page.findStudio(panel)
  expect(queued()).toEqual(['two', 'three'])

  await page.after(panel.trySend)
  for (const text of ['one', 'two', 'three']) {
    expect(page.run().task).toBe(text)
    await page.after(() => page.main.finish(page.run()))
  }
})

test('a refused compaction leaves nothing in the composer, so what waits behind it goes on', async () => {
  const { page, panel, queued } = await startBusy()
  await page.after(() => page.main.finish(page.run()))
  await page.after(panel.compact)
  panel.addAttachments([PICTURE])
  await page.say(panel, 'like this')
  expect(queued()).toEqual(['like this'])
  const message = 'Studio is not connected. Open a place in Roblox Studio and try again.'
  await page.after(() => page.run().agent.send({ type: 'error', message, reason: 'refused' }))
  expect(page.run().task).toBe('like this')
})

test('a chat stays open in the background until its last message is answered', async () => {
  const { page, panel } = await startBusy()
  panel.addAttachments([PICTURE])
  await page.say(panel, 'like this')
  panel.update({ panelActive: false })

  const seen: boolean[] = []
  panel.subscribe(() => seen.push(hasMoreToSend(panel.get())))
  await page.after(() => page.main.finish(page.run()))
  expect(panel.get().busy).toBe(true)
  expect(seen).not.toContain(false)
  await page.after(() => {
    page.run().agent.send({ type: 'assistant-text', text: 'Done' })
    page.main.finish(page.run())
  })
  expect(page.stored().slice(-2)).toEqual(['user: like this', 'assistant: Done'])
  expect(hasMoreToSend(panel.get())).toBe(false)
})

test('a queued message remembers that its picture was lost, over any number of reloads', async () => {
  const { page, panel } = await startBusy()
  panel.addAttachments([PICTURE])
  await page.say(panel, 'like this')
  page.reload()
  const again = await page.open(panel.get().chatId)
  again.addAttachments([PICTURE, PICTURE])
  await page.say(again, '')
  page.reload()
  expect((await page.open(panel.get().chatId)).get().queued).toMatchObject([
    { text: 'like this', waitsForUser: true, lostImages: 1 },
    { text: '', waitsForUser: true, lostImages: 2 },
  ])
})

test('a plan mention alone is not queued, so it holds up no later message', async () => {
  const { page, panel, queued } = await startBusy()
  panel.addPlanMention({ id: 'plan-1', title: 'Shop' })
  await page.say(panel, '')
  await page.say(panel, '/compact')
  expect(queued()).toEqual(['/compact'])
  await page.after(() => page.main.finish(page.run()))
  expect(page.run().task).toBe('/compact')
  expect(panel.get().planMentions).toHaveLength(1)
})
