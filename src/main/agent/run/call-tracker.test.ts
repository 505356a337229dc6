import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MAY_HAVE_RUN } from '../../studio/result.ts'
import { errorResult, textResult } from '../../tools/tool-result.ts'
import type { ActiveRun } from '../core-state.ts'
import { createCallTracker } from './call-tracker.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** The runtime's word that the subagent's call has ended. */
const ENDED = { type: 'tool-outcome' as const, toolUseId: 'agent', isError: false, content: [] }

/** A run with one call, whose tool answers when the test says so. */
function startRun(name: string) {
  const run = { abort: new AbortController() } as ActiveRun
  const told: string[] = []
  const calls = createCallTracker({
    run,
    send(event) {
      if (event.type !== 'tool-result') return told.push(event.type)
      told.push(`${event.outcomeUnknown ? 'unknown' : event.isError ? 'error' : 'done'}: ${event.preview}`)
    },
    describe: async ({ isError, text }) => ({ type: 'tool-result', isError, preview: text }),
  })
  const call = { name, input: {}, toolUseId: 'use' }
  let answer = (_: CallToolResult) => {}
  const steps = {
    asked: () => calls.onCall({ type: 'tool-call', ...call }),
    begins: () =>
      calls.track(call, () => {
        told.push('ran')
        return new Promise((resolve) => {
          answer = resolve
        })
      }),
    succeeds: () => answer(textResult('Deleted')),
    'loses its reply': () => answer(errorResult(`closed. ${MAY_HAVE_RUN}`)),
    'runtime says interrupted': () =>
      calls.onOutcome({ type: 'tool-outcome', toolUseId: 'use', isError: true, text: 'Interrupted', content: [] }),
    stop() {
      run.abort.abort('user')
      void calls.close()
    },
    'runtime says done': () =>
      calls.onOutcome({ type: 'tool-outcome', toolUseId: 'use', isError: false, text: 'Deleted', content: [] }),
    'query cut': calls.cutQuery,
    'Studio is slow': () => vi.advanceTimersByTime(5000),
  }
  return { steps, told, calls }
}

type Step = keyof ReturnType<typeof startRun>['steps']

test.each<[string, Step[], string[]]>([
  ['delete_instance', ['asked', 'stop', 'begins'], ['tool-call', 'error: Run stopped']],
  ['delete_instance', ['asked', 'query cut', 'begins'], ['tool-call', 'error: Run stopped']],
  ['delete_instance', ['asked', 'begins', 'stop', 'succeeds'], ['tool-call', 'ran', 'done: Deleted']],
  ['delete_instance', ['begins', 'succeeds', 'stop'], ['ran', 'tool-call', 'done: Deleted']],
  [
    'delete_instance',
    ['asked', 'begins', 'query cut', 'Studio is slow', 'succeeds', 'stop'],
    ['tool-call', 'ran', 'done: Deleted'],
  ],
  [
    'delete_instance',
    ['asked', 'begins', 'runtime says interrupted', 'succeeds'],
    ['tool-call', 'ran', 'done: Deleted'],
  ],
  [
    'delete_instance',
    ['asked', 'begins', 'stop', 'Studio is slow', 'succeeds'],
    ['tool-call', 'ran', 'unknown: No result recorded'],
  ],
  [
    'delete_instance',
    ['asked', 'begins', 'loses its reply', 'stop'],
    ['tool-call', 'ran', `unknown: Error: closed. ${MAY_HAVE_RUN}`],
  ],
  // The provider gives the second call the id of the first.
  [
    'delete_instance',
    ['asked', 'begins', 'succeeds', 'runtime says done', 'begins', 'asked', 'stop', 'succeeds'],
    ['tool-call', 'ran', 'done: Deleted', 'ran', 'tool-call', 'done: Deleted'],
  ],
  ['script_read', ['asked', 'begins', 'stop'], ['tool-call', 'ran', 'error: Run stopped']],
])('%s: %j', async (tool, story, expected) => {
  const { steps, told } = startRun(tool)
  for (const step of story) {
    void steps[step]()
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(told).toEqual(expected)
})

test.each<[Step[], object | undefined]>([
  [['asked', 'begins', 'query cut', 'succeeds'], { made: ['delete_instance {} → Deleted'], unknown: [] }],
  [
    ['asked', 'begins', 'runtime says interrupted', 'succeeds'],
    { made: ['delete_instance {} → Deleted'], unknown: [] },
  ],
  [['asked', 'begins', 'query cut'], { made: [], unknown: ['delete_instance {}'] }],
  [['asked', 'begins', 'loses its reply', 'stop'], { made: [], unknown: ['delete_instance {}'] }],
  [['asked', 'begins', 'succeeds', 'runtime says done', 'stop'], undefined],
  [['asked', 'query cut', 'begins'], undefined],
])('the session does not know of the change after %j', async (story, untold) => {
  const { steps, calls } = startRun('delete_instance')
  for (const step of story) {
    void steps[step]()
    await vi.advanceTimersByTimeAsync(0)
  }
  const taken = calls.takeUntold()
  await vi.advanceTimersByTimeAsync(3000)
  expect(await taken).toEqual(untold)
})

test.each<[string, (calls: ReturnType<typeof startRun>['calls']) => unknown, boolean]>([
  ['reports', (calls) => calls.onOutcome({ ...ENDED, text: 'I have deleted it.' }), true],
  ['fails', (calls) => calls.onOutcome({ ...ENDED, isError: true, text: 'API Error: 402' }), false],
  ['is cut off', (calls) => calls.cutQuery(), false],
])('when a subagent %s, its changes are known to the agent or told later', async (_, end, isKnown) => {
  const { calls } = startRun('read_instance')
  const change = { name: 'delete_instance', input: {}, toolUseId: 'change', parentToolUseId: 'agent' }
  calls.onCall({ type: 'tool-call', name: 'Agent', input: {}, toolUseId: 'agent' })
  calls.onCall({ type: 'tool-call', ...change })
  await calls.track(change, async () => textResult('Deleted'))
  await calls.onOutcome({ ...ENDED, toolUseId: 'change', parentToolUseId: 'agent', text: 'Deleted' })
  await end(calls)
  expect(await calls.takeUntold()).toEqual(
    isKnown ? undefined : { made: ['delete_instance {} → Deleted'], unknown: [] },
  )
})
