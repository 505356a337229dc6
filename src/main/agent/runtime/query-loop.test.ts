import type { SDKMessage, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { expect, test } from 'vitest'
import type { AgentEvent } from '../../../shared/agent-events.ts'
import { sleep } from '../../../shared/timing.ts'
import { createConversation, userMessage } from './conversation.ts'
import { type QueryStart, runQueries } from './query-loop.ts'
import { createRunReader } from './run-reader.ts'

const message = (fields: object) => ({ uuid: 'entry', parent_tool_use_id: null, ...fields }) as unknown as SDKMessage
const session = (id = 's1') => message({ type: 'system', subtype: 'init', session_id: id })
const says = (text: string, error?: string) =>
  message({ type: 'assistant', error, message: { content: [{ type: 'text', text }] } })
const heard = (content: string) => message({ type: 'user', isReplay: true, message: { content } })
/** A message that the user sends to the run. Its id is its text. */
const ofUser = (text: string) => ({ id: text, text })
const calls = message({
  type: 'assistant',
  message: { content: [{ type: 'tool_use', id: 't1', name: 'x', input: {} }] },
})
const answers = message({ type: 'user', message: { content: [{ type: 'tool_result', tool_use_id: 't1' }] } })
const compacted = message({ type: 'system', subtype: 'compact_boundary' })
const worked = [session(), calls, answers]
const result = (fields: object = {}) =>
  message({
    type: 'result',
    subtype: 'success',
    is_error: false,
    result: 'Fine.',
    num_turns: 2,
    duration_ms: 5,
    ...fields,
  })
const answered = [session(), says('Fine.'), result()]
const stream = (event: object) => message({ type: 'stream_event', event })
const announced = stream({ type: 'message_start', message: { id: 'call-1' } })
/** Its words do not make it a failure of the network, which would pass. */
const NO_START = 'Claude Code process exited with code 1\nA network sandbox is required.'
const pings: Step[] = Array(5)
  .fill([(run: Simulation) => run.pass(100_000), stream({ type: 'ping' })])
  .flat()
const overloaded = [
  session(),
  says('API Error: 529', 'overloaded'),
  result({ is_error: true, result: 'API Error: 529' }),
]

type Step = SDKMessage | Error | 'silence' | ((run: Simulation) => unknown)
type Simulation = ReturnType<typeof simulate>

/** Plays one list of steps a query; silence passes on a clock that needs no time. */
function simulate(queries: Step[][], first: Partial<QueryStart> = {}) {
  const starts: (QueryStart & { input: Promise<string[]> })[] = []
  const events: AgentEvent[] = []
  const stop = new AbortController()
  const conversation = createConversation()
  let time = 0

  async function* play(steps: Step[], cut: Promise<void>): AsyncGenerator<SDKMessage, void> {
    for (const step of steps) {
      if (step === 'silence') await cut
      else if (step instanceof Error) throw step
      else if (typeof step === 'function') await step(simulation)
      else yield step
    }
  }

  const simulation = {
    starts,
    events,
    conversation,
    stop: () => stop.abort('user'),
    at: () => time,
    pass(ms: number) {
      time += ms
    },
    end: () =>
      runQueries({
        first: { prompt: userMessage('Build a shop'), ...first },
        promptAfresh: async ({ isBegun }) => userMessage(`Build a shop, ${isBegun ? 'begun' : 'from the start'}`),
        start(prompt, from) {
          starts.push({ ...from, input: read(prompt) })
          let end = () => {}
          const cut = new Promise<void>((done) => {
            end = done
          })
          const messages = play(queries[starts.length - 1] ?? ['silence'], cut)
          return { next: () => messages.next(), close: end, interrupt: async () => undefined }
        },
        reader: createRunReader(),
        conversation,
        signal: stop.signal,
        onNews: (news) => {
          if (news.type === 'user-heard') conversation.heard(news.text)
        },
        send: (event) => events.push(event),
        endedByHook: () => false,
        clock: {
          now: () => time,
          async sleep(ms, signal) {
            await new Promise(setImmediate)
            if (!signal?.aborted) time += Math.max(ms, 0)
          },
        },
      }),
  }
  return simulation
}

async function read(prompt: string | AsyncIterable<SDKUserMessage>): Promise<string[]> {
  if (typeof prompt === 'string') return [prompt]
  const texts: string[] = []
  for await (const { message } of prompt) texts.push(String(message.content))
  return texts
}

const waiting = { type: 'waiting', reason: 'provider' }
const failed = (status: number) => ({ type: 'error', message: `agent query failed: API Error: ${status}` })
const refused = (error_status: number | null, error: string, { attempt = 1, retry_delay_ms = 600 } = {}) =>
  message({ type: 'system', subtype: 'api_retry', error_status, error, attempt, retry_delay_ms })
/** The runtime's own retries, with the pauses that it makes. */
const retries = (status: number | null, error: string): Step[] =>
  [1, 2, 4, 8, 16, 32, 32, 32].flatMap((seconds) => [refused(status, error), (run) => run.pass(seconds * 1000)])
const EARLY = { type: 'failed', message: expect.stringContaining('Run ended early before the model finished') }
const CONTINUE = [expect.stringContaining('Continue from where you left off')]
const TASK = ['Build a shop']

test.each<[string, Step[][], { end: object; events?: object[]; inputs?: unknown[][]; at?: number }]>([
  [
    'a plain turn',
    [[session(), says('Hi'), result()]],
    { end: { type: 'finished', finalText: 'Fine.', turns: 2, durationMs: 5 }, inputs: [TASK] },
  ],
  [
    'an overloaded provider that recovers',
    [overloaded, overloaded, answered],
    { end: { type: 'finished', finalText: 'Fine.' }, events: [waiting, waiting], inputs: [TASK, TASK, TASK] },
  ],
  [
    'an overloaded provider that has got the request',
    [[session(), heard('Build a shop'), ...overloaded], answered],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, CONTINUE] },
  ],
  [
    'an overloaded provider after work was done',
    [
      [...worked, ...overloaded],
      [session(), says('Done'), result()],
    ],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, CONTINUE] },
  ],
  [
    'a provider that stays overloaded',
    [overloaded, overloaded, overloaded, overloaded],
    { end: { type: 'finished', finalText: 'API Error: 529' }, events: [waiting, waiting, waiting, failed(529)] },
  ],
  [
    'a refused key, which the runtime reports twice',
    [[session(), result({ is_error: true, result: 'API Error: 401' }), new Error('returned an error result')]],
    { end: { type: 'finished', finalText: 'API Error: 401' }, events: [failed(401)] },
  ],
  [
    'a refused key, which the runtime tries again and again',
    [[session(), ...[1, 2, 3].map((attempt) => refused(401, 'authentication_failed', { attempt })), 'silence']],
    { end: { type: 'failed', message: expect.stringContaining('API Error: 401') }, events: [waiting] },
  ],
  [
    'a provider that is overloaded for more than a minute',
    [[session(), ...retries(529, 'overloaded')]],
    {
      end: { type: 'failed', message: expect.stringContaining('API Error: 529 overloaded') },
      events: [waiting],
      at: 63_000,
    },
  ],
  [
    'a usage limit that ends in an hour',
    [[session(), refused(429, 'rate_limit', { retry_delay_ms: 3_600_000 })]],
    { end: { type: 'failed', message: expect.stringContaining('API Error: 429 rate_limit') }, at: 0 },
  ],
  [
    'no network for more than a minute',
    [[session(), ...retries(null, 'unknown')]],
    {
      end: { type: 'failed', message: expect.stringContaining('Could not reach') },
      events: [{ ...waiting, reason: 'network' }],
    },
  ],
  [
    'a provider that answers now and then',
    [
      [
        session(),
        ...retries(529, 'overloaded').slice(0, 10),
        calls,
        answers,
        ...retries(529, 'overloaded').slice(0, 10),
        says('Done'),
        result(),
      ],
    ],
    { end: { type: 'finished' }, events: [waiting, waiting], at: 62_000 },
  ],
  [
    'credit that runs out in the middle of the work',
    [[...worked, result({ is_error: true, result: 'API Error: 402' })]],
    { end: { type: 'finished' }, events: [failed(402)] },
  ],
  [
    'too many steps',
    [[session(), result({ subtype: 'error_max_turns', is_error: true, num_turns: 201 }), new Error('max turns')]],
    {
      end: { type: 'finished' },
      events: [
        {
          type: 'error',
          message:
            "Reached this run's step limit (200 steps) before finishing. Send another message to continue from here.",
        },
      ],
    },
  ],
  [
    'another failed result',
    [[session(), result({ subtype: 'error_during_execution', is_error: true })]],
    { end: { type: 'finished' }, events: [{ type: 'error', message: 'Run ended early (error_during_execution).' }] },
  ],
  [
    'a session that was never written',
    [
      [...worked, new Error('exited with code 1')],
      [
        result({
          subtype: 'error_during_execution',
          is_error: true,
          errors: ['No conversation found with session ID: s1'],
        }),
      ],
      [session('s2'), says('Done'), result()],
    ],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, CONTINUE, ['Build a shop, begun']] },
  ],
  [
    'a network that comes back',
    [[new TypeError('fetch failed')], answered],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, TASK] },
  ],
  [
    'a program that dies at once',
    [[new Error('exited with code 1')]],
    { end: { type: 'failed', message: 'agent query failed: exited with code 1' } },
  ],
  [
    'a program that cannot start',
    [
      [
        result({
          subtype: 'error_during_execution',
          is_error: true,
          errors: ['No sandbox'],
          startup_failure_reason: 'sandbox_required_unavailable',
        }),
        new Error(NO_START),
      ],
    ],
    { end: { type: 'failed', message: `agent query failed: ${NO_START}` }, events: [] },
  ],
  [
    'a program that dies at work',
    [
      [...worked, new Error('exited with code 1')],
      [session(), says('Done'), result()],
    ],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, CONTINUE] },
  ],
  [
    'a turn that never ends well',
    [worked, worked, worked, worked, worked],
    { end: EARLY, events: [], inputs: [TASK, CONTINUE, CONTINUE, CONTINUE, CONTINUE] },
  ],
  ['a new chat that ends before it has a session', [[]], { end: EARLY, inputs: [TASK] }],
  [
    'silence after a tool’s result',
    [
      [...worked, 'silence'],
      [session(), says('Done'), result()],
    ],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, CONTINUE], at: 240_000 },
  ],
  [
    'a provider that announces an answer and then only keeps the stream open',
    [[...worked, announced, ...pings, 'silence'], answered],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, CONTINUE], at: 500_000 },
  ],
  [
    'the same before any answer',
    [[session(), announced, ...pings, 'silence'], answered],
    { end: { type: 'finished' }, events: [waiting], inputs: [TASK, TASK], at: 500_400 },
  ],
  [
    'a model that thinks unseen for minutes',
    [
      [
        ...worked,
        announced,
        stream({ type: 'content_block_start', index: 0, content_block: { type: 'thinking' } }),
        ...pings,
        says('Done'),
        result(),
      ],
    ],
    { end: { type: 'finished' }, events: [], at: 500_000 },
  ],
  [
    'an answer that the runtime’s own result lacks',
    [[session(), says('Hi'), result({ result: '' })]],
    { end: { type: 'finished', finalText: 'Hi' }, events: [] },
  ],
  [
    'a turn without a word',
    [[session(), calls, answers, result({ result: '' })]],
    { end: { type: 'finished' }, events: [{ type: 'error', message: 'The model returned an empty reply.' }] },
  ],
  [
    'an end that the user asked for',
    [[session(), calls, (run) => run.stop(), 'silence']],
    { end: { type: 'stopped' }, events: [] },
  ],
])('%s', async (_, queries, expected) => {
  const run = simulate(queries)
  expect(await run.end()).toMatchObject(expected.end)
  if (expected.events) expect(run.events).toEqual(expected.events)
  if (expected.at) expect(run.at()).toBe(expected.at)
  if (expected.inputs) expect(await Promise.all(run.starts.map(({ input }) => input))).toEqual(expected.inputs)
})

test('a resumed chat whose session never opens gets a new one at the third try, then up', async () => {
  const run = simulate([], { sessionId: 'old', resumeAt: 'entry' })
  expect(await run.end()).toEqual({
    type: 'failed',
    reason: 'no-progress',
    message: expect.stringContaining('No response after 180s.'),
  })
  expect(run.starts.map(({ sessionId }) => sessionId)).toEqual(['old', 'old', undefined])
  expect(await run.starts[2]?.input).toEqual(['Build a shop, from the start'])
  expect(run.at()).toBe(3 * 180_000 + 2 * 400)
})

test('a chat keeps its session while only the provider is silent', async () => {
  const run = simulate([[session('old'), 'silence'], [session('old'), 'silence'], answered], { sessionId: 'old' })
  await run.end()
  expect(run.starts.map(({ sessionId }) => sessionId)).toEqual(['old', 'old', 'old'])
})

test('system messages do not count as progress, and a tool may take as long as it likes', async () => {
  const status = message({ type: 'system', subtype: 'status' })
  const idle = simulate([[session(), status, 'silence']])
  await idle.end()
  expect(idle.starts).toHaveLength(3)

  const hours: Step = () => sleep(50)
  const busy = simulate([[session(), calls, answers, calls, hours, answers, says('Done'), result()]])
  expect(await busy.end()).toMatchObject({ type: 'finished' })
  expect(busy.at()).toBe(0)
})

test('a long chat is summed up for as long as it takes, and only then the model is expected', async () => {
  const status = (status: string | null) => message({ type: 'system', subtype: 'status', status })
  let eventsMeanwhile: AgentEvent[] = []
  const minutes: Step = async (run) => {
    await sleep(50)
    eventsMeanwhile = [...run.events]
    run.pass(200_000)
  }
  const run = simulate([[session(), status('compacting'), minutes, status(null), 'silence'], answered])
  await run.end()
  expect(eventsMeanwhile).toEqual([])
  expect(run.events).toEqual([waiting])
  expect(run.at()).toBe(200_000 + 180_000 + 400)
})

test('messages of a request that failed are not sent again, and those behind it are', async () => {
  const run = simulate([
    [
      ...worked,
      ({ conversation }) => ['Red', 'Not blue', 'And tall'].map((text) => conversation.say(ofUser(text), false)),
      heard('Red\nNot blue'),
      ...overloaded,
    ],
    answered,
  ])
  await run.end()
  expect(run.events).toEqual([waiting, { type: 'user-message-consumed', messageIds: ['Red', 'Not blue'] }])
  expect(run.starts[1]).toMatchObject({ sessionId: 's1', resumeAt: 'entry' })
  expect(await run.starts[1]?.input).toEqual([...CONTINUE, 'And tall'])
})

test('the resume point holds until a query has answered', async () => {
  const resumePoints = async (cut: Step[]) => {
    const run = simulate([cut, answered], { sessionId: 'old', resumeAt: 'entry' })
    await run.end()
    return run.starts.map(({ resumeAt }) => resumeAt)
  }
  expect(await resumePoints([new Error('socket hang up')])).toEqual(['entry', 'entry'])
  expect(await resumePoints([session(), new Error('socket hang up')])).toEqual(['entry', undefined])
})

test('an interrupt opens the next query, followed by what the model had not heard', async () => {
  const run = simulate([
    [
      session(),
      calls,
      ({ conversation }) => {
        expect(conversation.say(ofUser(' Make it blue '), false)).toBe(true)
        expect(conversation.say(ofUser('blue'), false)).toBe(true)
        expect(conversation.say(ofUser('No, stop that'), true)).toBe(true)
      },
      'silence',
    ],
    [
      session(),
      heard('Make it blue'),
      ({ conversation }) => expect(conversation.say(ofUser('And now this'), true)).toBe(true),
      'silence',
    ],
    [
      session(),
      says('Yes'),
      result(),
      ({ conversation }) => expect(conversation.say(ofUser('Too late'), false)).toBe(false),
    ],
  ])
  expect(await run.end()).toMatchObject({ type: 'finished' })
  // Only one of the four has reached the model.
  expect(run.conversation.takeUnannounced()).toEqual([' Make it blue '])
  const interrupt = (text: string) => expect.stringMatching(new RegExp(`^${text}\n\n<system-reminder>The user sent`))
  expect(await run.starts[1]?.input).toEqual([interrupt('No, stop that'), 'Make it blue', 'blue'])
  expect(await run.starts[2]?.input).toEqual([interrupt('And now this'), interrupt('No, stop that'), 'blue'])
})

test.each([
  ['more', ['more', 'more and more\nmore']],
  ['more\nmore', ['more and more\nmore']],
  ['more and more\nmore', ['more', 'more']],
])('when the model has read %j, it still gets the equal messages that it has not read', async (content, unheard) => {
  const run = simulate([
    [
      session(),
      calls,
      ({ conversation }) => {
        for (const text of ['more', 'more', 'more and more\nmore']) conversation.say(ofUser(text), false)
      },
      heard(content),
      ({ conversation }) => conversation.say(ofUser('Stop that'), true),
      'silence',
    ],
    [session(), says('Yes'), result()],
  ])
  await run.end()
  expect((await run.starts[1]?.input)?.slice(1)).toEqual(unheard)
})

test('who says the same again at once is heard again', async () => {
  const run = simulate([
    [
      session(),
      ({ conversation }) => conversation.say(ofUser('Build a shop'), false),
      message({ type: 'user', isReplay: true, message: { content: 'Build a shop' } }),
      ({ conversation }) => conversation.say(ofUser('Stop that'), true),
      'silence',
    ],
    [session(), says('Yes'), result()],
  ])
  await run.end()
  expect((await run.starts[1]?.input)?.slice(1)).toEqual(['Build a shop'])
})

test.each([
  ['a new', {}],
  ['an earlier', { sessionId: 's1', resumeAt: 'entry' }],
])('an interrupt before %s session has opened waits for the next step like any message', async (_, from) => {
  const early: Step = ({ conversation }) => conversation.say(ofUser('Hello?'), true)
  const run = simulate([[early, session(), says('Hi'), result()]], from)
  await run.end()
  expect(await run.starts[0]?.input).toEqual(['Build a shop', 'Hello?'])
})

test('a compaction sends only its command, has no conversation and may take its time', async () => {
  const run = simulate(
    [[session(), ({ conversation }) => expect(conversation.say(ofUser('Hi'), false)).toBe(false), compacted, result()]],
    {
      prompt: '/compact',
      sessionId: 's1',
    },
  )
  expect(await run.end()).toMatchObject({ type: 'finished' })
  expect(await run.starts[0]?.input).toEqual(['/compact'])
})
