import type { SDKMessage } from '@anthropic-ai/claude-agent-sdk'
import { expect, test, vi } from 'vitest'
import { AUTO_CONTINUE_PROMPT } from '../../../shared/agent-events.ts'
import { STUDIO_TOOL_NAMES } from '../../../shared/tool-names.ts'
import { createRunReader, isModelProgress } from './run-reader.ts'

const message = (fields: object) => ({ parent_tool_use_id: null, ...fields }) as unknown as SDKMessage
const stream = (event: object, more = {}) => message({ type: 'stream_event', event, ...more })
const assistant = (content: object[], more: object = {}, call: object = {}) =>
  message({ type: 'assistant', uuid: 'entry-1', message: { id: 'call-1', content, ...call }, ...more })
const result = (block: object, more = {}) =>
  message({ type: 'user', message: { content: [{ type: 'tool_result', tool_use_id: 't1', ...block }] }, ...more })

const announced = (more = {}) => stream({ type: 'message_start', message: { id: 'call-1' } }, more)
const start = (type: string, index = 0, more = {}) =>
  stream({ type: 'content_block_start', index, content_block: { type } }, more)
const piece = (delta: object, index = 0) => stream({ type: 'content_block_delta', index, delta })
const stop = (index = 0) => stream({ type: 'content_block_stop', index })
const text = (text: string) => ({ type: 'text', text })
const toolUse = (name: string) => ({ type: 'tool_use', id: 't1', name, input: {} })
const userSays = (content: string) => message({ type: 'user', isReplay: true, message: { content } })
const brokenOff = stream({ type: 'message_stop' }, { abandoned_blocks: { from_block_index: 0 } })
const subagent = { parent_tool_use_id: 'agent-1' }

const BLOCKS = [text('a'), { type: 'image' }, text('[Image: source: /home/ann/Orvane/1.png]'), text('b')]

function newsOf(messages: SDKMessage[], now?: () => number) {
  const reader = createRunReader({ now })
  return messages.flatMap((message) => [...reader.read(message)])
}

test.each<[string, SDKMessage[], object[]]>([
  [
    'a session',
    [message({ type: 'system', subtype: 'init', session_id: 's1' })],
    [{ type: 'session', sessionId: 's1' }],
  ],
  [
    'a compaction',
    [message({ type: 'system', subtype: 'compact_boundary' })],
    [{ type: 'context-compacted', trigger: 'auto' }],
  ],
  [
    'a subagent’s task',
    [
      message({ type: 'system', subtype: 'task_started', task_id: 'k', tool_use_id: 't' }),
      message({ type: 'system', subtype: 'task_notification', task_id: 'k', tool_use_id: 't' }),
    ],
    [
      { type: 'subagent-started', toolUseId: 't', taskId: 'k' },
      { type: 'subagent-ended', toolUseId: 't' },
    ],
  ],
  [
    'a text in pieces, then whole',
    [
      announced(),
      start('text'),
      piece({ type: 'text_delta', text: 'Hi ' }),
      piece({ type: 'text_delta', text: '' }),
      assistant([text('Hi ')]),
      stop(),
    ],
    [
      { type: 'model-call-started' },
      { type: 'text-start' },
      { type: 'text-delta', text: 'Hi ' },
      { type: 'assistant-text', text: 'Hi' },
    ],
  ],
  [
    'an answer that breaks off and comes anew',
    [
      start('text'),
      piece({ type: 'text_delta', text: 'Hi th' }),
      stop(),
      brokenOff,
      message({
        type: 'system',
        subtype: 'api_retry',
        attempt: 1,
        retry_delay_ms: 600,
        error_status: null,
        error: 'unknown',
      }),
      assistant([text('Hi there')]),
    ],
    [
      { type: 'text-start' },
      { type: 'text-delta', text: 'Hi th' },
      { type: 'stream-abandoned' },
      { type: 'model-call-failed', status: null, error: 'unknown', attempt: 1, retryDelayMs: 600 },
      { type: 'assistant-text', text: 'Hi there' },
    ],
  ],
  [
    'a subagent’s words, which come whole only',
    [announced(subagent), assistant([text('Found it')], subagent)],
    [{ type: 'assistant-text', text: 'Found it', parentToolUseId: 'agent-1' }],
  ],
  [
    'a call without a name',
    [
      stream({ type: 'content_block_start', index: 0, content_block: { type: 'tool_use' } }),
      assistant([{ type: 'tool_use', input: 7 }]),
    ],
    [
      { type: 'tool-input-start', name: '?', toolUseId: '' },
      { type: 'tool-call', name: '?', input: 7, toolUseId: '' },
    ],
  ],
  ['the runtime’s own report of an error', [assistant([text('API Error: 500')], { error: 'server_error' })], []],
  [
    'the context, once for each size',
    [10, 10, 12].map((input_tokens) => assistant([], {}, { usage: { input_tokens, cache_read_input_tokens: 5 } })),
    [
      { type: 'context', tokens: 15 },
      { type: 'context', tokens: 17 },
    ],
  ],
  [
    'a result in blocks',
    [result({ content: BLOCKS, is_error: true })],
    [{ type: 'tool-outcome', toolUseId: 't1', isError: true, text: 'ab', content: BLOCKS }],
  ],
  ['the user’s own message, once the model has it', [userSays('hello')], [{ type: 'user-heard', text: 'hello' }]],
  [
    'a user message that is no result',
    [
      message({ type: 'user', message: { content: 'hello' } }),
      message({ type: 'user', message: { content: [text('x')] } }),
    ],
    [],
  ],
])('%s', (_, messages, news) => {
  expect(newsOf(messages)).toEqual(news)
})

test.each([
  ['before', ['whole', 'stop']],
  ['after', ['stop', 'whole']],
])('a thought that comes whole %s the end of its stream has the duration of the stream', (_, order) => {
  let clock = 1000
  const reader = createRunReader({ now: () => clock })
  const read = (message: SDKMessage) => [...reader.read(message)]
  read(start('thinking'))
  read(piece({ type: 'thinking_delta', thinking: 'Hmm' }))
  clock += 700
  const news = order.flatMap((step) => {
    const told = read(step === 'stop' ? stop() : assistant([{ type: 'thinking', thinking: 'Hmm' }]))
    clock += 50
    return told
  })
  expect(news).toEqual([{ type: 'thinking', text: 'Hmm', durationMs: 700 }])
})

test.each<[string, SDKMessage[], string]>([
  ['a text', [assistant([text('Done.')])], 'last'],
  ['a text that has only begun', [announced(), start('text')], 'last'],
  ['an empty text', [announced(), start('text'), stop()], 'nothing'],
  ['a thought', [assistant([{ type: 'thinking', thinking: 'Hmm' }])], 'nothing'],
  ['a text before a call', [assistant([text('I look.'), toolUse('x')]), result({ is_error: true })], 'before a call'],
  ['a call alone', [assistant([toolUse('x')]), result({})], 'nothing'],
  ['a plan', [assistant([toolUse(STUDIO_TOOL_NAMES.proposePlan)])], 'before a call'],
  ['a text that broke off', [announced(), assistant([text('Do')]), brokenOff], 'nothing'],
  ['a text before the user’s next message', [assistant([text('Done.')]), userSays('Blue')], 'nothing'],
  ['a text before it was told to go on', [assistant([text('Done.')]), userSays(AUTO_CONTINUE_PROMPT)], 'last'],
])('what the agent has said: %s', (_, messages, said) => {
  const reader = createRunReader()
  for (const message of messages) for (const _ of reader.read(message));
  expect(reader.said).toBe(said)
})

const thinks = piece({ type: 'thinking_delta', thinking: 'Hmm' })
const writes = (words: string, index = 1) => [start('text', index), piece({ type: 'text_delta', text: words }, index)]
const HALF = { type: 'assistant-text', text: 'I lo' }

test.each<[string, SDKMessage[], object[]]>([
  ['a thought', [start('thinking'), thinks], [{ type: 'thinking', text: 'Hmm', durationMs: 0 }]],
  [
    'a text after a thought that came whole',
    [start('thinking'), thinks, assistant([{ type: 'thinking', thinking: 'Hmm' }]), stop(), ...writes('I lo')],
    [HALF],
  ],
  ['nothing after a whole text', [...writes('I look.'), assistant([text('I look.')]), stop(1)], []],
  ['a text whose whole is held back', [...writes('I lo'), stop(1)], [HALF]],
  ['a text while a subagent reports', [...writes('I lo'), assistant([text('Found it.')], subagent)], [HALF]],
  ['nothing after a text that broke off', [...writes('I lo'), brokenOff], []],
])('an interruption leaves %s', (_, messages, unfinished) => {
  const reader = createRunReader({ now: () => 0 })
  for (const message of messages) for (const _ of reader.read(message));
  expect(reader.unfinished()).toEqual(unfinished)
})

test('an answer that comes whole, without a stream, has begun as well', () => {
  const news = newsOf([announced(), brokenOff, assistant([text('Done.')])])
  expect(news.map(({ type }) => type)).toEqual(['stream-abandoned', 'model-call-started', 'assistant-text'])
})

test('a subagent has reported once it speaks after its last call', () => {
  const reader = createRunReader()
  const hasReported = (message: SDKMessage) => {
    for (const _ of reader.read(message));
    return reader.hasReported('task-1')
  }
  const steps = [
    message({ type: 'system', subtype: 'task_started', task_id: 'task-1', tool_use_id: 'agent-1' }),
    assistant([text('I look.')], subagent),
    assistant([toolUse('x')], subagent),
    assistant([text('Found it.')], { parent_tool_use_id: 'agent-2' }),
    assistant([text('Found it.')], subagent),
  ]
  expect(steps.map(hasReported)).toEqual([false, true, false, false, true])
})

test('what a model call has used is known at its end', () => {
  const news = [
    announced(),
    assistant([text('Done.')], {}, { usage: { input_tokens: 0, output_tokens: 0 } }),
    stream({ type: 'message_delta', usage: { input_tokens: 70, cache_read_input_tokens: 30, output_tokens: 5 } }),
  ]
  const reader = createRunReader()
  expect(news.flatMap((message) => [...reader.read(message)]).at(-1)).toEqual({ type: 'context', tokens: 100 })
  expect(reader.usage.total()).toMatchObject({ input_tokens: 70, output_tokens: 5 })
})

test('words that were said before are an answer all the same', () => {
  const reader = createRunReader()
  const read = (message: SDKMessage) => [...reader.read(message)]
  read(assistant([text('Done.')]))
  read(assistant([toolUse('x')]))
  expect([...reader.mainInFlight]).toEqual(['t1'])
  read(result({ content: 'ok' }))
  reader.finalTextFresh = false
  expect(reader).toMatchObject({ awaitingModelAfterTool: true, usedTools: true })

  expect(read(assistant([text('Done.')]))).toEqual([{ type: 'assistant-text', text: 'Done.' }])
  expect(reader).toMatchObject({
    awaitingModelAfterTool: false,
    finalTextFresh: true,
    lastAssistantText: 'Done.',
    chainUuid: 'entry-1',
  })
  expect(reader.mainInFlight.size).toBe(0)
})

test('a message that a newer runtime may send is skipped and logged', () => {
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const kinds = [
    { type: 'hologram' },
    ...['hologram', 'session_title_changed'].map((subtype) => ({ type: 'system', subtype })),
  ]
  expect(newsOf(kinds.map(message))).toEqual([])
  expect(log).toHaveBeenCalledTimes(2)
  log.mockRestore()
})

test.each([
  ['a model call that is announced', announced(), false],
  ['a call’s input on its way', piece({ type: 'input_json_delta' }), true],
  ['a signature', piece({ type: 'signature_delta' }), false],
  ['a hidden thought', start('redacted_thinking'), true],
  ['a subagent’s stream', start('text', 0, subagent), false],
  ['a subagent’s call', assistant([{ type: 'tool_use' }], subagent), true],
  ['a subagent’s error', assistant([text('API Error')], { ...subagent, error: 'overloaded' }), false],
  ['an empty text', assistant([text(' ')]), false],
  ['a tool’s result', result({}), false],
  ['a system message', message({ type: 'system', subtype: 'status' }), false],
])('progress: %s', (_, message, progress) => {
  expect(isModelProgress(message)).toBe(progress)
})
