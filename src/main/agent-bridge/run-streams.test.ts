import { beforeEach, expect, test, vi } from 'vitest'
import { createMemoryShell, type MemoryShell } from '../../platform/memory/shell.ts'
import type { MemoryWindow } from '../../platform/memory/window.ts'
import type { AgentEvent, AgentEventEnvelope, RunMeter, RunRequest } from '../../shared/agent-events.ts'
import type { AppendMessageRequest } from '../../shared/chats.ts'
import type { AgentRunRequest } from '../agent/run-request.ts'
import { createEventDelivery } from './event-delivery.ts'
import { createRunLogs } from './run-logs.ts'
import type { ChooseRoute } from './run-route.ts'
import { createRunStreams } from './run-streams.ts'

const meter: RunMeter = {
  tokens: { input: 3, output: 2, cacheRead: 0, cacheCreation: 0, total: 5 },
  dollarsAuthoritative: null,
  dollarsSdkEstimate: null,
}
const done = (finalText = ''): AgentEvent => ({
  type: 'done',
  finalText,
  meter,
  numTurns: 1,
  durationMs: 70,
  usedTools: false,
})
const says = (text: string): AgentEvent => ({ type: 'assistant-text', text })

let shell: MemoryShell
let window: MemoryWindow
let received: AgentEventEnvelope[]
let working: Map<string, { request: AgentRunRequest; tell(...events: AgentEvent[]): void; end(): void }>
let counted: unknown[]
let stored: AppendMessageRequest[]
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
  stored = []
  chooseRoute = async () => ({})
  runStreams = createRunStreams({
    core: async () => ({
      isConnected: () => true,
      state: {
        stop(_, runId) {
          const run = working.get(runId ?? '')
          run?.tell({ type: 'stopped' })
          run?.end()
          return run !== undefined
        },
      },
      runs: {
        run: (request, send) =>
          new Promise((end) => {
            working.set(request.runId, {
              request,
              tell: (...events) => events.forEach(send),
              end() {
                working.delete(request.runId)
                end(meter)
              },
            })
          }),
        say: () => false,
        stopSubagent: async () => false,
      },
    }),
    isPackaged: true,
    chooseRoute: (...ask) => chooseRoute(...ask),
    runLogs: createRunLogs({ usage: { record: (news) => counted.push(news) }, stack: () => undefined }),
    deliver: createEventDelivery(),
    appendMessage: async (request) => stored.push(request),
    onRunCompleted: () => counted.push('first run'),
  })
})

test('runs without an id are numbered, and a completed one is counted', async () => {
  expect(await run()).toEqual({ runId: 'run-1' })
  expect(await run({ runId: ' ' })).toEqual({ runId: 'run-2' })
  working.get('run-2')?.tell(says('Hi'), done())
  working.get('run-2')?.end()
  await soon()

  expect(received.map(({ runId, event }) => [runId, event.type])).toEqual([
    ['run-2', 'assistant-text'],
    ['run-2', 'done'],
  ])
  expect(counted).toEqual(['first run', { runs: 1, activeMs: 70, model: 'm' }])
  expect(runStreams.hasActiveRuns()).toBe(true)
  expect(await runStreams.stop('run-1')).toBe(true)
  await soon()
  expect(runStreams.hasActiveRuns()).toBe(false)
  expect(counted).toHaveLength(2)
})

test('a failed result is followed by "done", and still counts as a failure', async () => {
  await run()
  working.get('run-1')?.tell({ type: 'error', message: 'Too many steps' }, done())
  working.get('run-1')?.end()
  await soon()
  expect(counted).toEqual([])
})

test('the first five pictures go along under their plain types', async () => {
  const picture = (mimeType: string, data = 'AA') => ({ mimeType, data })
  const images = [picture('image/svg+xml'), picture('image/png', ''), ...Array(6).fill(picture('image/jpg'))]
  await run({ images })
  expect(working.get('run-1')?.request.images).toEqual(Array(5).fill(picture('image/jpeg')))
  await expect(run({ images, model: 'stealth/cat-jam' })).rejects.toThrow('This model cannot read images.')
})

test('a chat has one run: the next one ends it, also while it is still starting', async () => {
  await run({ chatId: 'c1', runId: 'a' })
  await run({ chatId: 'c2', runId: 'other' })
  chooseRoute = async ({ runId }, signal) =>
    runId === 'b' ? new Promise((choose) => signal.addEventListener('abort', () => choose(undefined))) : {}
  const starting = run({ chatId: 'c1', runId: 'b' })
  await run({ chatId: 'c1', runId: 'c' })
  await starting
  await soon()

  expect([...working.keys()]).toEqual(['other', 'c'])
  expect(received.map(({ runId, event }) => `${runId} ${event.type}`)).toEqual(['a stopped', 'b stopped'])
})

test('a run can be stopped while the agent is still being loaded', async () => {
  chooseRoute = (_, signal) => new Promise((choose) => signal.addEventListener('abort', () => choose(undefined)))
  const starting = run({ runId: 'a' })
  expect(await runStreams.stop('a')).toBe(true)
  await starting
  expect(received.map(({ event }) => event.type)).toEqual(['stopped'])
})

test.each<[string, AgentEvent[], string[]]>([
  ['its texts', [says('One'), says('Two'), done('Two')], ['One', 'Two']],
  ['its last words', [done('All done')], ['All done']],
  ['nothing of a subagent', [{ type: 'assistant-text', text: 'Sub', parentToolUseId: 't' }, done()], []],
])('when the window is gone, the chat gets %s', async (_, events, texts) => {
  await run({ chatId: 'c1' })
  window.page.destroy()
  working.get('run-1')?.tell(...events)
  working.get('run-1')?.end()
  await runStreams.settled()
  expect(stored).toEqual(texts.map((text) => ({ chatId: 'c1', role: 'assistant', text, runId: 'run-1', model: 'm' })))
})

test('after a reload the page hears what it missed of the chats it opens; the others get it stored', async () => {
  const session: AgentEvent = { type: 'session', sessionId: 's' }
  await run({ chatId: 'opened' })
  await run({ chatId: 'left' })
  const [opened, left] = [working.get('run-1'), working.get('run-2')]
  opened?.tell(session, says('One'))
  runStreams.leave(window.page)
  opened?.tell(says('Two'))
  left?.tell(says('Unheard'), done('Unheard'))
  await soon()
  received.length = 0

  runStreams.join('opened', window.page)
  opened?.tell(says('Three'), done('Three'))
  runStreams.join('opened', window.page)
  opened?.end()
  left?.end()
  await runStreams.settled()
  expect(received.map(({ event }) => event)).toEqual([session, says('Two'), says('Three'), done('Three')])
  expect(stored).toMatchObject([{ chatId: 'left', text: 'Unheard' }])
})

test('words travel in batches and keep their place', async () => {
  vi.useFakeTimers()
  await run()
  const word = (text: string): AgentEvent => ({ type: 'text-delta', text })
  working
    .get('run-1')
    ?.tell(word('a'), word('b'), { type: 'thinking-delta', text: 'c' }, { type: 'text-start' }, word('d'))
  await vi.advanceTimersByTimeAsync(49)
  expect(received.map(({ event }) => ('text' in event ? event.text : event.type))).toEqual(['ab', 'c', 'text-start'])
  await vi.advanceTimersByTimeAsync(1)
  expect(received.at(-1)?.event).toEqual(word('d'))
  vi.useRealTimers()
})
