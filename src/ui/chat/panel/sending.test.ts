import { afterEach, beforeEach, expect, test } from 'vitest'
import { AUTO_CONTINUE_PROMPT } from '../../../shared/agent-events.ts'
import { workedMs } from '../../transcript/turns/turn-shape.ts'
import type { ChatController } from './controller.ts'
import type { PanelInputs } from './inputs.ts'
import { PICTURE, shown, startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

test('a message becomes a run, and what the agent says is shown and stored', async () => {
  const page = startPage()
  const panel = await page.open()
  panel.setUnfinished(['half a thought'])
  await page.say(panel, 'make the door open faster')
  expect(panel.get()).toMatchObject({ busy: true, input: '' })
  expect(panel.unfinished()).toEqual(['half a thought'])

  const { agent } = page.run()
  await page.after(() => {
    agent.send({ type: 'session', sessionId: 's' }, { type: 'assistant-text', text: 'Done.' })
    page.main.finish(page.run(), 'c1')
  })
  expect(shown(panel)).toEqual(['user: make the door open faster', 'assistant: Done.'])
  expect(page.stored()).toEqual(shown(panel))
  expect([...page.main.chats.values()][0]).toMatchObject({ agentSessionId: 's', placeKey: 'place:1' })

  await page.say(panel, 'and close it')
  expect(page.main.asked('agent:run').at(-1)).toMatchObject({ task: 'and close it', sessionId: 's' })
})

test.each<[string, Partial<PanelInputs>, object]>([
  ['no network', { online: false }, { noInternetOpen: true }],
  ['no Studio', { connStatus: 'waiting' }, { offlineSendBlocked: 1 }],
  [
    'no key',
    {
      readiness: {
        status: 'needs-setup',
        steps: [{ id: 'provider-auth', title: '', status: 'action-needed', detail: '' }],
      },
    },
    { apiKeySendBlocked: 1 },
  ],
])('with %s the message stays where it is', async (_, inputs, refusal) => {
  const page = startPage()
  const panel = await page.open()
  panel.update(inputs)
  await page.say(panel, 'hello')
  expect(panel.get()).toMatchObject({ input: 'hello', busy: false, ...refusal })
  expect(page.main.asked('agent:run')).toEqual([])
})

test.each([
  ['the application refuses the run', 'agent:run', 'Sign in to start a run.', 'Sign in to run the agent.'],
  ['a picture cannot be saved', 'agent:saveChatImage', 'disk full', 'An unknown error occurred.'],
  ['the chat cannot be made', 'chat:create', 'disk full', "Couldn't save or load this chat."],
] as const)('when %s, text, pictures and plans come back', async (_, channel, reason, friendly) => {
  const page = startPage()
  const panel = await page.open()
  const fail = () => {
    throw new Error(reason)
  }
  page.main.answer({ [channel]: fail })
  panel.addAttachments([PICTURE])
  panel.addPlanMention({ id: 'p1', title: 'Bank' })
  await page.say(panel, 'like this')
  for (let tries = 0; tries < 3; tries += 1) await page.wait(300)

  expect(panel.get()).toMatchObject({
    input: 'like this',
    attachments: [PICTURE],
    planMentions: [{ id: 'p1', title: 'Bank' }],
    busy: false,
    composerError: { friendly },
  })
  expect(shown(panel)).toEqual([])
  expect(page.stored().filter((row) => !row.startsWith('error'))).toEqual([])
})

test('a start that failed is tried again with what came back, pictures included', async () => {
  const page = startPage()
  const panel = await page.open()
  page.main.startsAtOnce = false
  panel.addAttachments([PICTURE])
  await page.say(panel, '')
  await page.after(() => page.run().settleStart?.('Still starting up. Try again in a moment.'))
  expect(panel.get()).toMatchObject({ input: '', attachments: [PICTURE], composerError: { action: 'retry' } })

  await page.after(panel.retry)
  const [first, second] = page.main.asked('agent:run')
  expect(second).toMatchObject({ task: 'See the attached image(s).', images: first?.images })
  expect(panel.get().attachments).toEqual([])
  expect(page.stored()).toEqual(['error: Orvane is still starting up.', 'user: See the attached image(s).'])
})

test('a message that the agent has not answered comes back on Stop, and leaves no trace', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'first')
  await page.after(() => page.main.finish(page.run(), 'c1'))
  panel.addAttachments([PICTURE])
  await page.say(panel, 'second')
  panel.setInput('third')
  await page.after(panel.stop)
  expect(panel.get()).toMatchObject({
    input: 'second\nthird',
    attachments: [{ data: PICTURE.data }],
    busy: false,
  })
  expect(page.stored()).toEqual(['user: first'])

  await page.after(panel.trySend)
  expect(page.main.asked('agent:run').at(-1)).toMatchObject({ task: 'second\nthird' })
})

test('Stop before the application has heard of the run ends no other run', async () => {
  const page = startPage()
  const panel = await page.open()
  panel.setInput('hello')
  panel.trySend()
  await page.after(panel.stop)
  expect(panel.get()).toMatchObject({ input: 'hello', busy: false })
  expect([...page.main.asked('agent:stop'), ...page.main.asked('agent:run')]).toEqual([])
})

test('Stop keeps what the agent has written', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'tell me')
  await page.after(() =>
    page
      .run()
      .agent.send(
        { type: 'tool-call', name: 'mcp__orvane__glob', input: {}, toolUseId: 't' },
        { type: 'thinking-start' },
        { type: 'thinking-delta', text: 'Hm' },
        { type: 'text-start' },
        { type: 'text-delta', text: 'Well' },
      ),
  )
  await page.after(panel.stop)
  expect(shown(panel)).toEqual([
    'user: tell me',
    'tool-call: glob',
    'tool-result: Run stopped',
    'thinking: Hm',
    'assistant: Well',
    'system: Stopped',
  ])
})

test('a failed turn that changed nothing is sent anew, with what was said during it', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a shop')
  await page.say(panel, 'with a door')
  await page.after(() => page.main.askModel(page.run()))
  await page.after(() => page.run().agent.send({ type: 'error', message: 'API Error: 500' }))
  expect(panel.get().composerError).toMatchObject({ retryTask: 'build a shop' })

  await page.after(panel.retry)
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Again' }))
  await page.after(() => page.main.askModel(page.run()))
  expect(shown(panel)).toEqual(['user: build a shop', 'assistant: Again', 'user: with a door'])
  expect(page.stored()).toEqual(shown(panel))
})

test('when Studio is back, the turn that it cut off goes on before anything else', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'first')
  await page.say(panel, 'more of it')
  await page.after(() => page.main.askModel(page.run()))
  panel.addAttachments([PICTURE])
  await page.say(panel, 'second')
  // The run ends before the page hears that Studio is away.
  await page.after(page.main.loseStudio)
  expect(shown(panel)).toEqual(['user: first', 'user: more of it', 'system: Stopped: Studio disconnected'])
  await page.say(panel, 'third')
  expect(panel.get().queued).toMatchObject([{ text: 'second' }, { text: 'third' }])

  await page.loseStudio(panel)
  await page.findStudio(panel)
  expect(shown(panel)).toEqual(['user: first'])
  expect(panel.get().queued.map(({ text }) => text)).toEqual(['more of it', 'second', 'third'])
  await page.after(() => page.main.finish(page.run()))
  expect(shown(panel)).toEqual(['user: first', 'user: more of it'])
})

/** A chat whose agent has changed a script and was then cut off. */
async function startCutOff(cutOff: (page: ReturnType<typeof startPage>, panel: ChatController) => Promise<void>) {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a shop')
  await page.after(() => {
    page.run().agent.send({ type: 'session', sessionId: 's' })
    page.main.applyEdit(page.run())
  })
  await page.wait(1000)
  await cutOff(page, panel)
  return { page, panel, rows: shown(panel) }
}
const failAndRetry = async (page: ReturnType<typeof startPage>, panel: ChatController) => {
  const { agent } = page.run()
  await page.after(() => agent.send({ type: 'session', sessionId: 's' }, { type: 'error', message: 'API Error: 500' }))
  await page.wait(60_000)
  await page.after(panel.retry)
}

test.each([
  ['Studio is back', (page, panel) => page.loseStudio(panel).then(() => page.findStudio(panel))],
  [
    'Studio is back with the place published',
    async (page, panel) => {
      await page.loseStudio(panel)
      panel.update({ placeKey: 'place:2', formerPlaceKeys: ['place:1'] })
      await page.findStudio(panel)
    },
  ],
  [
    'the network is back after Studio',
    async (page, panel) => {
      await page.loseStudio(panel)
      panel.update({ online: false })
      await page.findStudio(panel)
      expect(panel.get()).toMatchObject({ busy: false, noInternetOpen: false })
      await page.after(() => panel.update({ online: true }))
    },
  ],
  // Its end arrives when the page has heard already that Studio is back.
  [
    'Studio was back at once',
    (page) =>
      page
        .after(page.main.loseStudio)
        .then(() => page.after(page.main.findStudio))
        .then(() => page.wait(15_000)),
  ],
  ['Retry follows a failure', failAndRetry],
  ['Retry follows two failures', (page, panel) => failAndRetry(page, panel).then(() => failAndRetry(page, panel))],
] satisfies [string, Parameters<typeof startCutOff>[0]][])(
  'a turn that has changed something goes on in its session when %s',
  async (_, cutOff) => {
    const { page, panel, rows } = await startCutOff(cutOff)
    expect(rows.slice(0, 2)).toEqual(['user: build a shop', 'tool-call: edit_script'])
    expect(page.run()).toMatchObject({ task: AUTO_CONTINUE_PROMPT, sessionId: 's' })

    await page.after(() => {
      page.run().agent.send({ type: 'assistant-text', text: 'The shop stands.' })
      page.main.finish(page.run())
    })
    expect(shown(panel).filter((row) => row.startsWith('user'))).toEqual(['user: build a shop'])
    expect(page.stored().filter((row) => !row.startsWith('error'))).toEqual(
      shown(panel).filter((row) => !row.includes('Failed')),
    )
    // The time until the turn went on is no work.
    const { log } = panel.get()
    expect(workedMs(log, log.slice(1), Date.now())).toBeLessThan(2000)
  },
)

test.each([
  [
    'answers to questions',
    'ask_question',
    { preview: 'User questions responses:\nQuestion door: green', isError: false },
  ],
  ['the note to a rejection', 'edit_script', { preview: 'Rejected by user: not like this', isError: true }],
  ['the approval of a plan', 'propose_plan', { preview: 'Plan approved by the user.', isError: false }],
])('a failed turn that holds %s goes on, so that the user need not answer again', async (_, name, result) => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a shop')
  const toolUseId = 'card'
  const call = { type: 'tool-call' as const, name, input: {}, toolUseId }
  await page.after(() => page.run().agent.send(call, { type: 'tool-result', toolUseId, ...result }))
  await failAndRetry(page, panel)
  expect(page.run()).toMatchObject({ task: AUTO_CONTINUE_PROMPT, sessionId: 's' })
  expect(shown(panel)).toContain(`tool-result: ${result.preview}`)
})

test('an undo of a turn that Studio cut off sends nothing that was to follow it', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a shop')
  await page.after(() => page.run().agent.send({ type: 'session', sessionId: 's' }))
  await page.say(panel, 'then a door')
  await page.loseStudio(panel)
  panel.askToUndo(0)
  await page.after(panel.undo)
  await page.findStudio(panel)
  expect(panel.get()).toMatchObject({ log: [], queued: [], input: 'build a shop\nthen a door', busy: false })
})

test.each(['before', 'after'])(
  'a turn does not go on by itself in a place that was opened %s the cut',
  async (when) => {
    const { page, panel, rows } = await startCutOff(async (page, panel) => {
      if (when === 'before') panel.update({ placeKey: 'place:2' })
      await page.loseStudio(panel)
      panel.update({ placeKey: 'place:2' })
      await page.findStudio(panel)
    })
    expect(rows.at(-1)).toBe('system: Stopped: Studio disconnected')
    expect(panel.get()).toMatchObject({ busy: false, composerError: { friendly: 'Studio reconnected' } })
    expect(page.main.asked('agent:run')).toHaveLength(1)
  },
)

test.each<[string, boolean, (page: ReturnType<typeof startPage>, panel: ChatController, time: number) => unknown]>([
  ['nothing comes of it', false, () => {}],
  ['the agent makes the same change again', false, (page) => page.main.applyEdit(page.run())],
  [
    'the agent makes another change',
    true,
    ({ run }, _, time) => {
      const call = { name: 'create_instance', input: { name: `Lamp ${time}` }, toolUseId: `lamp ${time}` }
      run().agent.send(
        { type: 'tool-call', ...call },
        { type: 'tool-result', isError: false, preview: 'Created', toolUseId: call.toolUseId },
      )
    },
  ],
  [
    'the user adds something',
    true,
    async (page, panel, time) => {
      await page.say(panel, `and lamp ${time}`)
      page.main.askModel(page.run())
    },
  ],
])('a turn that is cut off again and again while %s goes on by itself: %s', async (_, goesOn, act) => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a shop')
  for (let time = 0; time < 6; time += 1) {
    await page.after(() => page.run().agent.send({ type: 'session', sessionId: 's' }))
    await act(page, panel, time)
    await page.after(() => {})
    await page.loseStudio(panel)
    await page.findStudio(panel)
    if (!panel.get().busy) break
  }
  expect(panel.get()).toMatchObject(
    goesOn ? { busy: true } : { busy: false, composerError: { friendly: 'Studio reconnected' } },
  )
  if (goesOn) return
  // The first, and three that followed by themselves. With the user's next words it all begins anew.
  expect(page.main.asked('agent:run')).toHaveLength(4)
  await page.say(panel, 'try something else')
  await page.loseStudio(panel)
  await page.findStudio(panel)
  expect(panel.get()).toMatchObject({ busy: true })
})

test('a turn that is stopped before it has gone on stays as it was', async () => {
  const { page, panel, rows } = await startCutOff((page, panel) => page.loseStudio(panel))
  await page.findStudio(panel)
  await page.after(panel.stop)
  expect(shown(panel)).toEqual(rows)
  expect(panel.get().input).toBe('')
  await page.say(panel, 'go on')
  expect(page.run()).toMatchObject({ task: 'go on', sessionId: 's' })
})

test.each<[string, (page: ReturnType<typeof startPage>, panel: ChatController) => Promise<void>]>([
  ['Studio went away', (page, panel) => page.loseStudio(panel).then(() => page.findStudio(panel))],
  [
    'its program was blocked',
    async (page, panel) => {
      const message = 'agent query failed: Failed to spawn Claude Code process: spawn EACCES'
      await page.after(() => page.run().agent.send({ type: 'error', message }))
      await page.say(panel, 'second')
    },
  ],
  [
    'its run was refused',
    async (page, panel) => {
      const message = 'Studio is not connected. Open a place in Roblox Studio and try again.'
      await page.after(() => page.run().agent.send({ type: 'error', message, reason: 'refused' }))
      expect(panel.get()).toMatchObject({ input: 'second', busy: false, composerError: { raw: message } })
      expect(shown(panel)).toEqual(['user: first'])
      await page.after(panel.trySend)
    },
  ],
])('the agent still knows the chat when %s before it could begin', async (_, failAndRepeat) => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'first')
  await page.after(() => {
    page.run().agent.send({ type: 'session', sessionId: 's' })
    page.main.finish(page.run())
  })
  await page.say(panel, 'second')
  await failAndRepeat(page, panel)
  expect(page.main.asked('agent:run').at(-1)).toMatchObject({ task: 'second', sessionId: 's' })
})

test('every run gets its permissions, also when there are none', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.after(() => panel.applyPermissionState({ kinds: ['edit'], allowAll: false }))
  page.main.failure = (channel) => (channel === 'agent:setChatPermissions' ? 'before' : undefined)
  await page.after(() => panel.applyPermissionState({ kinds: [], allowAll: false }))
  page.main.failure = () => undefined
  await page.say(panel, 'go')
  expect(page.main.asked('agent:setChatPermissions').at(-1)).toMatchObject({ kinds: [] })
  expect(page.main.asked('agent:setChatAllowAll').at(-1)).toMatchObject({ enabled: false })
})

test('a chat without enough in it cannot be summed up, and forgets that it was asked', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'hi')
  await page.after(() => page.main.finish(page.run()))
  await page.after(panel.compact)
  expect(shown(panel)).toEqual(['user: hi', 'compaction: manual'])
  await page.after(() => page.run().agent.send({ type: 'error', message: 'Error: Not enough messages to compact.' }))
  expect(panel.get().composerError).toMatchObject({ friendly: 'Not enough messages to compact yet.', transient: true })
  expect(page.stored()).toEqual(['user: hi'])
  await page.wait(4000)
  expect(panel.get().composerError).toBeUndefined()
})

test('the next request moves a chat to the place that is open now, a compaction does not', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'hi')
  await page.after(() => page.main.finish(page.run()))
  panel.update({ placeKey: 'place:2', placeName: 'Lobby' })
  const placeOfChat = () => [panel.get().openChatPlaceKey, [...page.main.chats.values()][0]?.placeKey]

  await page.after(panel.compact)
  expect(placeOfChat()).toEqual(['place:1', 'place:1'])
  await page.after(() => page.main.finish(page.run()))
  await page.say(panel, 'make a door')
  expect(placeOfChat()).toEqual(['place:2', 'place:2'])
})

test('rows are stored in their order, though one of them needs several tries', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'go')
  let failures = 2
  page.main.failure = (channel) => (channel === 'chat:appendMessage' && failures-- > 0 ? 'after' : undefined)
  await page.after(() =>
    page.run().agent.send({ type: 'assistant-text', text: 'One' }, { type: 'assistant-text', text: 'Two' }),
  )
  expect(page.stored()).toEqual(['user: go', 'assistant: One'])
  await page.wait(150)
  await page.wait(300)
  expect(page.stored()).toEqual(shown(panel))
})
