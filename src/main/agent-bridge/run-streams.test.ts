/*
 * Plays runs from start to end against a fake agent and checks what the page receives, what is
 * counted as usage and which rows end up in the chat. The chat and permission stores are real ones
 * on a test folder; the window, the agent and the choice of route are replaced. A test awaits
 * `run`, finds the agent's side of that run in `working`, lets it tell events and ends it.
 * Delivery and storing happen later, so a test waits with `soon` or `settled` before it looks.
 * Everything is built anew before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createMemoryShell, type MemoryShell } from '../../platform/memory/shell.ts'
import type { MemoryWindow } from '../../platform/memory/window.ts'
import type { AgentEvent, AgentEventEnvelope, RunEvent, RunMeter, RunRequest } from '../../shared/agent-events.ts'
import type { ReviewRecord } from '../../shared/reviews.ts'
import { rowIdPrefix } from '../../shared/run-rows.ts'
import { createPermissionStore, type PermissionStore } from '../agent/control/permissions.ts'
import type { RunOpts } from '../agent/run-request.ts'
import { type ChatStore, createChatStore } from '../chats/chat-store.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createEventDelivery } from './event-delivery.ts'
import { createRunLogs } from './run-logs.ts'
import type { ChooseRoute } from './run-route.ts'
import { createRunStreams } from './run-streams.ts'

const meter: RunMeter = {
  tokens: { input: 3, output: 2, cacheRead: 0, cacheCreation: 0, total: 5 },
  dollarsAuthoritative: null,
  dollarsSdkEstimate: null,
}
/**
 * The 70 ms are what the usage tests start from: a run without waiting cards counts as 70 ms of
 * work.
 */
const done = (finalText = ''): AgentEvent => ({
  type: 'done',
  finalText,
  meter,
  numTurns: 1,
  durationMs: 70,
  usedTools: false,
})
const says = (text: string): AgentEvent => ({ type: 'assistant-text', text })

const folder = testDataFolder()
let shell: MemoryShell
let window: MemoryWindow
let received: AgentEventEnvelope[]
/**
 * The runs that the fake agent has open, by run id. An entry appears only once the route is chosen
 * and the agent is started, so a run that is stopped earlier never shows up here.
 */
let working: Map<string, { request: RunOpts; tell(...events: AgentEvent[]): void; end(): void }>
/**
 * Takes both the usage records and the text "first run" from the completion callback, so their
 * order can be checked as well.
 */
let counted: unknown[]
let chats: ChatStore
let permissions: PermissionStore
/**
 * A test may replace this after the streams are built, to hold up a start or to make a run
 * metered.
 */
let chooseRoute: ChooseRoute
let runStreams: ReturnType<typeof createRunStreams>

const run = (request: Partial<RunRequest> = {}) =>
  runStreams.run({ task: 'Hi', model: 'm', mode: 'agent', ...request }, window.page)
/** Lets promises and pushes arrive. */
const soon = () => new Promise((next) => setImmediate(next))

beforeEach(() => {
  shell = createMemoryShell()
  window = shell.desktop.openWindow()
  received = []
  window.page.bridges.tesselyn.onAgentEvent((news) => received.push(news))
  working = new Map()
  counted = []
  chats = folder.keep(createChatStore({ dataFolder: folder.path(), now: () => Date.now() }))
  permissions = folder.keep(createPermissionStore({ dataFolder: folder.path() }))
  chooseRoute = async () => ({})
  runStreams = createRunStreams({
    getCore: async () => ({
      permissions,
      isConnected: () => true,
      state: {
        stop(_, runId) {
          // Stands in for the agent's own stop: the run reports "stopped" first and ends after
          // that. An unknown run id gives false.
          const run = working.get(runId ?? '')
          run?.tell({ type: 'stopped' })
          run?.end()
          return run !== undefined
        },
      },
      runs: {
        run: (request, send) =>
          new Promise((end) => {
            // The promise stays open until `end` is called, so a run remains active even after it
            // has told "done".
            working.set(request.runId, {
              request,
              tell: (...events) => events.forEach(send),
              end() {
                working.delete(request.runId)
                end(meter)
              },
            })
          }),
        injectUserMessage: () => true,
        stopSubagent: async () => false,
      },
    }),
    isPackaged: true,
    // The wrapper reads the variable at the time of the call. Passing `chooseRoute` directly would
    // fix the default from above, and replacements made in a test would have no effect.
    chooseRoute: (...ask) => chooseRoute(...ask),
    runLogs: createRunLogs({ usage: { record: (news) => counted.push(news) }, stack: () => undefined }),
    deliver: createEventDelivery(),
    chats,
    onRunCompleted: () => counted.push('first run'),
  })
})

test('runs without an id are numbered, and a completed one is counted', async () => {
  expect(await run()).toEqual({ runId: 'run-1' })
  // An id of blanks is treated like a missing one and gets the next number.
  expect(await run({ runId: ' ' })).toEqual({ runId: 'run-2' })
  working.get('run-2')?.tell(says('Hi'), done())
  working.get('run-2')?.end()
  await soon()

  expect(received.map(({ runId, event }) => [runId, event.type])).toEqual([
    ['run-2', 'assistant-text'],
    ['run-2', 'done'],
  ])
  // Only run-2 told "done", so there is one record, with the 70 ms from that event.
  expect(counted).toEqual(['first run', { runs: 1, activeMs: 70, model: 'm' }])
  expect(runStreams.hasActiveRuns()).toBe(true)
  expect(await runStreams.stop('run-1')).toBe(true)
  await soon()
  expect(runStreams.hasActiveRuns()).toBe(false)
  // Still the two entries from run-2: a stopped run adds neither a usage record nor a completion.
  expect(counted).toHaveLength(2)
})

test('the time in which cards wait for the user does not count as work', async () => {
  // Only the date is faked. `soon` relies on setImmediate, which would not fire by itself if all
  // timers were faked.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  await run()
  const review = { kind: 'edit' } as ReviewRecord
  for (const toolUseID of ['first', 'second']) {
    runStreams.send({ runId: 'run-1', event: { type: 'review-requested', toolUseID, review } })
    vi.advanceTimersByTime(20)
    runStreams.send({ runId: 'run-1', event: { type: 'review-resolved', toolUseID, outcome: 'approved' } })
    vi.advanceTimersByTime(10)
  }
  working.get('run-1')?.tell(done())
  working.get('run-1')?.end()
  await soon()
  // The cards waited twice for 20 ms, so 70 - 40 = 30. The 10 ms after each answer are work and
  // stay in.
  expect(counted).toContainEqual({ runs: 1, activeMs: 30, model: 'm' })
})

test('a failed result is followed by "done", and still counts as a failure', async () => {
  await run()
  working.get('run-1')?.tell({ type: 'error', message: 'Too many steps' }, done())
  working.get('run-1')?.end()
  await soon()
  // The "done" after the error must not turn the run into a completed one, so even the completion
  // callback stays silent.
  expect(counted).toEqual([])
})

// The first four messages are replaced by words that fit a run paid through the backend. The last
// two must come through unchanged, although the very last one mentions an API key.
test.each([
  ['API Error: 401 {"type":"error"}', /^Run refused: .* was refused/],
  ['API Error: 402 Insufficient credits', /^Run refused: There is no credit left/],
  ['API Error: 403 Key limit exceeded (total limit).', /^Run refused: There is no credit left/],
  ["There's an issue with the selected model (m).", /^Run refused: This model isn't available/],
  ['API Error: 400 Bad request', /^API Error: 400/],
  // What the agent's program says about its end speaks of the computer.
  ['Claude Code process exited with code 1\nAn API key is configured.', /^Claude Code process exited/],
])('to a metered user "%s" does not speak of a key', async (message, expected) => {
  // The billing id and the provider make this a metered run; with the default empty route the
  // messages would concern the user's own key.
  chooseRoute = async () => ({ billingRunId: 'b', provider: { baseUrl: 'http://gate', authToken: 'k' } })
  await run()
  working.get('run-1')?.tell({ type: 'error', message })
  await soon()
  expect(received.at(-1)?.event).toEqual({ type: 'error', message: expect.stringMatching(expected) })
})

test('the first five pictures go along under their plain types', async () => {
  const picture = (mimeType: string, data = 'AA') => ({ mimeType, data })
  // Eight pictures go in. The SVG and the PNG without data drop out, and of the six left the first
  // five are kept, with image/jpg renamed to image/jpeg.
  const images = [picture('image/svg+xml'), picture('image/png', ''), ...Array(6).fill(picture('image/jpg'))]
  await run({ images })
  expect(working.get('run-1')?.request.images).toEqual(Array(5).fill(picture('image/jpeg')))
  // For a model that cannot read images the run is refused as a whole instead of being started
  // without its pictures.
  await expect(run({ images, model: 'stealth/cat-jam' })).rejects.toThrow('This model cannot read images.')
})

test('a chat has one run: the next one ends it, also while it is still starting', async () => {
  await run({ chatId: 'c1', runId: 'a' })
  await run({ chatId: 'c2', runId: 'other' })
  // Run b hangs in the choice of its route until it is aborted, and then gets undefined as from
  // the real router. The other runs get their route at once.
  chooseRoute = async ({ runId }, signal) =>
    runId === 'b' ? new Promise((choose) => signal.addEventListener('abort', () => choose(undefined))) : {}
  const starting = run({ chatId: 'c1', runId: 'b' })
  await run({ chatId: 'c1', runId: 'c' })
  await starting
  await soon()

  expect([...working.keys()]).toEqual(['other', 'c'])
  // Run b never reached the agent, yet the page is told that it stopped. The run in the other chat
  // is left alone.
  expect(received.map(({ runId, event }) => `${runId} ${event.type}`)).toEqual(['a stopped', 'b stopped'])
})

test('a run starts with "Run everything", unless the user switches that off meanwhile', async () => {
  await run({ chatId: 'c1', allowAll: true })
  expect(await permissions.isAllowAll('c1')).toBe(true)
  // The switch is turned off while the second run is starting. Writing the request's `allowAll`
  // after the route is chosen would overrule the user.
  chooseRoute = async () => {
    await permissions.setAllowAll('c1', false)
    return {}
  }
  await run({ chatId: 'c1', allowAll: true })
  await soon()
  expect(await permissions.isAllowAll('c1')).toBe(false)
})

test('a run can be stopped while the agent is still being loaded', async () => {
  chooseRoute = (_, signal) => new Promise((choose) => signal.addEventListener('abort', () => choose(undefined)))
  const starting = run({ runId: 'a' })
  // The fake agent does not know this run yet, so its own stop would answer false. The start
  // itself has to be aborted and reported as stopped.
  expect(await runStreams.stop('a')).toBe(true)
  await starting
  expect(received.map(({ event }) => event.type)).toEqual(['stopped'])
})

/** A run whose message the page has stored. */
async function runInChat(runId = 'run-a') {
  const { id: chatId } = await chats.create({})
  // The run id on this row matters: when a run has ended, the recorder catches up only if the last
  // row with a run id, errors aside, belongs to that run.
  await chats.appendMessage({ chatId, clientId: 'opening', role: 'user', text: 'Hi', runId })
  await run({ chatId, runId })
  const agent = working.get(runId)
  if (!agent) throw new Error('The run has not started.')
  // Leaves out the opening message, so the tests compare only the rows that came from the run.
  const stored = async () => (await chats.get(chatId))?.messages.map(({ role, text }) => `${role}: ${text}`).slice(1)
  return { chatId, agent, stored }
}

const CALL: AgentEvent = { type: 'tool-call', name: 'mcp__orvane__edit_script', input: {}, toolUseId: 'use' }
const RESULT: AgentEvent = { type: 'tool-result', isError: false, preview: 'Applied', toolUseId: 'use' }

// The last column lists the rows after the opening message. "done" makes no row of its own. In the
// last case the streamed words are completed by the full text before the stop, so no partial reply
// is left to store a second time.
test.each<[string, AgentEvent[], string[]]>([
  [
    'its steps',
    [CALL, RESULT, says('Done'), done()],
    ['tool-call: edit_script', 'tool-result: Applied', 'assistant: Done'],
  ],
  ['its error', [{ type: 'error', message: 'Boom' }], ['error: Boom']],
  [
    'its words up to a stop',
    [{ type: 'text-delta', text: 'I be' }, { type: 'stopped' }],
    ['assistant: I be', 'system: Stopped'],
  ],
  [
    'its words up to an interruption, once',
    [{ type: 'text-delta', text: 'I be' }, says('I be'), { type: 'stopped' }],
    ['assistant: I be', 'system: Stopped'],
  ],
])('when the window is gone, the chat of a run gets %s', async (_, events, rows) => {
  const { agent, stored } = await runInChat()
  // With its page destroyed, the run has nobody else to store its rows, so the recorder does it.
  window.page.destroy()
  agent.tell(...events)
  agent.end()
  await runStreams.settled()
  expect(await stored()).toEqual(rows)
})

test('when the window is gone, the card with the result is stored', async () => {
  const { chatId, agent } = await runInChat()
  window.page.destroy()
  const card = { title: 'Shop', blocks: [{ type: 'table', columns: ['Item'], rows: [['Sword']] }] }
  agent.tell({ type: 'show-result', ...card } as RunEvent as AgentEvent)
  agent.end()
  await runStreams.settled()
  expect((await chats.get(chatId))?.messages.at(-1)).toMatchObject({ resultTitle: 'Shop', resultBlocks: card.blocks })
})

test('when the window is gone, a plan is stored with the steps that are done', async () => {
  const { chatId, agent } = await runInChat()
  window.page.destroy()
  const plan = { planId: 'plan', planSummary: 'Bank', planDescription: '', planBody: '', planSteps: ['Safe', 'Door'] }
  const events: RunEvent[] = [
    { type: 'plan-updated', ...plan },
    { type: 'plan-approved', ...plan, planSummary: 'Big bank' },
    { type: 'plan-progress', stepIndex: 2, status: 'done' },
  ]
  agent.tell(...(events as AgentEvent[]))
  agent.end()
  await runStreams.settled()
  // Three events make one row: the first adds the plan, and the other two change it. Steps are
  // counted from 1, so step 2 marks "Door" and leaves "Safe" pending.
  expect((await chats.get(chatId))?.messages.slice(1)).toMatchObject([
    { role: 'plan', text: 'Big bank', planStatus: 'approved', planStatuses: ['pending', 'done'] },
  ])
})

test('a new page finds all that the old one had not stored, each row once, and takes over from there', async () => {
  const { chatId, agent, stored } = await runInChat()
  const session: AgentEvent = { type: 'session', sessionId: 's' }
  agent.tell(session, says('One'), CALL)
  // Plays the page's part: it stored event 2, the text, and left before it stored event 3, the
  // tool call. The id must have the recorder's form, since catching up starts from the last event
  // whose row is found by that prefix.
  await chats.appendMessage({ chatId, clientId: `${rowIdPrefix('run-a', 2)}assistant`, role: 'assistant', text: 'One' })
  await runStreams.inject('run-a', { id: 'message-1', text: 'Red' }, false)
  runStreams.leave(window.page)
  // The run goes on without a page. Being read turns message-1 into a user row; the messages
  // injected after this stay unread.
  agent.tell(RESULT, { type: 'user-message-consumed', messageIds: ['message-1'] })
  // The answer to the first offer got lost.
  for (let i = 0; i < 2; i += 1) await runStreams.inject('run-a', { id: 'message-2', text: 'Blue' }, false)
  await runStreams.inject('run-a', { id: 'message-3', text: 'No, stop' }, true)
  expect(runStreams.runningChats()).toEqual([chatId])

  // From here on the page stores the rows again, which is why "Two" is missing from the stored
  // ones below.
  const joined = await runStreams.join(chatId, window.page)
  agent.tell(says('Two'))
  await soon()
  // The model reads an urgent message first.
  expect(joined).toMatchObject({ isAnswered: true, unread: [{ id: 'message-3' }, { id: 'message-2', text: 'Blue' }] })
  expect(await stored()).toEqual(['assistant: One', 'tool-call: edit_script', 'tool-result: Applied', 'user: Red'])
  // The sequence number from the join divides what the page has been given from what is still to
  // come. The session is sent to it once more after that point.
  const later = received.filter(({ seq = 0 }) => seq > (joined?.seq ?? 0))
  expect(later.map(({ event }) => event)).toEqual([session, says('Two')])
})

test('the time that a card waits without a page is told to the next page, or stored with the next row', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { chatId, agent } = await runInChat()
  agent.tell({ type: 'review-requested', toolUseID: 'use', review: {} } as never)
  vi.advanceTimersByTime(20_000)
  // Joining tells the page of the wait so far but does not use it up: the 20 seconds count again
  // for the row below.
  expect(await runStreams.join(chatId, window.page)).toMatchObject({ pausedMs: 20_000 })
  runStreams.leave(window.page)
  vi.advanceTimersByTime(10_000)
  agent.tell({ type: 'review-resolved', toolUseID: 'use', outcome: 'cancelled' } as never, RESULT, { type: 'stopped' })
  agent.end()
  await runStreams.settled()
  // The result carries the whole wait since the opening message, 20 + 10 seconds, including the
  // part during which a page was there. The row for the stop has none, as no card has waited since
  // the result was stored.
  expect((await chats.get(chatId))?.messages.map(({ pausedMs }) => pausedMs)).toEqual([undefined, 30_000, undefined])
})

test.each([
  ['are stored', false, ['assistant: Done']],
  ['stay away when the turn was undone', true, []],
])('the last events of a run that a page took with it %s', async (_, isUndone, rows) => {
  const { chatId, agent, stored } = await runInChat()
  agent.tell(says('Done'), done())
  agent.end()
  // Undoing the turn removes the opening message, and with it the run id that would let the
  // recorder catch up.
  if (isUndone) await chats.truncateFrom(chatId, 'opening')
  // The page was sent both events but stored neither, and the run is already over. Leaving is what
  // makes the recorder catch up.
  runStreams.leave(window.page)
  await runStreams.settled()
  expect(await stored()).toEqual(rows)
  // The length also shows that the opening message has not come back after the undo.
  expect((await chats.get(chatId))?.messages.length).toBe(isUndone ? 0 : 2)
})

test('a page that was reloaded while the run ended finds all of its rows', async () => {
  const { chatId, agent, stored } = await runInChat()
  agent.tell(says('One'))
  runStreams.leave(window.page)
  agent.tell(CALL, RESULT, says('Two'), done())
  agent.end()
  // The run is over, so there is nothing to join. The rows are read right after this without
  // `settled`, so the join has to wait until they are stored.
  expect(await runStreams.join(chatId, window.page)).toBeUndefined()
  const rows = ['assistant: One', 'tool-call: edit_script', 'tool-result: Applied', 'assistant: Two']
  expect(await stored()).toEqual(rows)
})

test('a page that answers again stores its runs itself, and decides whether their chats are unread', async () => {
  const [early, late] = [await runInChat('run-a'), await runInChat('run-b')]
  // While the page hangs, the recorder stores the events and marks a chat as unread when its run
  // is done.
  runStreams.pageHangs(window.page)
  early.agent.tell(says('One'), done())
  late.agent.tell(says('One'))
  await soon()
  expect((await chats.get(early.chatId))?.unread).toBe(true)
  // Takes back the unread mark of the first chat. The second run finishes after this, so neither
  // its last text nor a mark is stored for it here.
  runStreams.pageAnswers(window.page)
  late.agent.tell(says('Two'), done())
  await soon()
  for (const { chatId, stored } of [early, late]) {
    expect(await stored()).toEqual(['assistant: One'])
    expect((await chats.get(chatId))?.unread).toBeUndefined()
  }
})

test('a page that was replaced while it hung does not store the run before it joins', async () => {
  const { agent, stored } = await runInChat()
  runStreams.pageHangs(window.page)
  runStreams.leave(window.page)
  // The answer comes after the page has left its runs. It must not hand them back, or nobody would
  // store "One" until the page joins.
  runStreams.pageAnswers(window.page)
  agent.tell(says('One'))
  await soon()
  expect(await stored()).toEqual(['assistant: One'])
})

test('deleting a chat stops its run, and names the session that it wrote', async () => {
  const { chatId, agent } = await runInChat()
  agent.tell({ type: 'session', sessionId: 'written' })
  // The session id is known only from the event above. The run has already ended when the call
  // returns, so nothing is left in `working`.
  expect(await runStreams.forgetChat(chatId)).toEqual(['written'])
  expect(working.size).toBe(0)
})

test('words travel in batches and keep their place', async () => {
  // Here all timers are faked, as the batches depend on them, so the test advances the clock
  // instead of using `soon`.
  vi.useFakeTimers()
  await run()
  const word = (text: string): AgentEvent => ({ type: 'text-delta', text })
  working
    .get('run-1')
    ?.tell(word('a'), word('b'), { type: 'thinking-delta', text: 'c' }, { type: 'text-start' }, word('d'))
  await vi.advanceTimersByTimeAsync(49)
  // "a" and "b" travel as one. A delta of another kind or another event sends off what has
  // gathered before it, which keeps the order; "d" has nothing after it and waits for the timer.
  expect(received.map(({ event }) => ('text' in event ? event.text : event.type))).toEqual(['ab', 'c', 'text-start'])
  // The 50th millisecond releases the last batch.
  await vi.advanceTimersByTimeAsync(1)
  expect(received.at(-1)?.event).toEqual(word('d'))
  vi.useRealTimers()
})
