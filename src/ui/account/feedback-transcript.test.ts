/*
 * Runs one chat through feedbackTranscript that holds both ways a skip can end: by the hidden
 * tool's result, or by another entry that comes before it.
 */
import { expect, test } from 'vitest'
import { feedbackTranscript } from './feedback-transcript.ts'

test('the transcript clips results, indents subagents and leaves loaded skills out', () => {
  const ofSubagent = { parentToolUseId: 'agent' }
  const rows: [string, string, object?][] = [
    ['user', ' Build '],
    ['tool-call', 'mcp__orvane__activate_skill'],
    ['thinking', 'Hm'],
    ['tool-result', 'The skill'],
    ['tool-call', 'mcp__orvane__script_read', ofSubagent],
    ['tool-result', 'x'.repeat(601), { ...ofSubagent, toolError: true }],
    ['tool-call', 'activate_skill'],
    ['error', 'Lost', ofSubagent],
    ['tool-result', 'Late'],
    ['assistant', ' '],
    ['assistant', 'Done'],
  ]
  const messages = rows.map(([role, text, more]) => ({ id: '', createdAt: 0, role, text, ...more }))
  // "Late" is expected because "Lost" ended the skip. The 601 characters are one over the limit,
  // so one is cut.
  expect(feedbackTranscript(messages).split('\n\n')).toEqual([
    'User: Build',
    '  [tool] script_read',
    `  [error] ${'x'.repeat(600)}…`,
    '[error] Lost',
    '[result] Late',
    'Orvane: Done',
  ])
})
