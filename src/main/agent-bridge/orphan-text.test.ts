import { expect, test } from 'vitest'
import type { AgentEvent } from '../../shared/agent-events.ts'
import { createOrphanTextBuffer } from './orphan-text.ts'

const say = (text: string, parentToolUseId?: string): AgentEvent => ({ type: 'assistant-text', text, parentToolUseId })
const done = { type: 'done', finalText: 'All done.' } as AgentEvent

test.each<[string, [AgentEvent, boolean][], string[]]>([
  [
    'heard everything',
    [
      [say('One'), true],
      [done, true],
    ],
    [],
  ],
  [
    'missed some texts',
    [
      [say('One'), true],
      [say('Two'), false],
      [say(' '), false],
      [say('Three'), false],
      [done, false],
    ],
    ['Two', 'Three'],
  ],
  [
    'missed only the end',
    [
      [say('One'), true],
      [done, false],
    ],
    ['All done.'],
  ],
  [
    'missed a subagent',
    [
      [say('Aside', 'call'), false],
      [done, true],
    ],
    ['All done.'],
  ],
  [
    'missed what was no text',
    [
      [{ type: 'text-start' }, false],
      [{ type: 'stopped' }, false],
    ],
    [],
  ],
])('a window that %s', (_, events, stored) => {
  const buffer = createOrphanTextBuffer()
  for (const [event, delivered] of events) buffer.note(event, delivered)
  expect(buffer.drain()).toEqual(stored)
})
