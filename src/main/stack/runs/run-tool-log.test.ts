import { expect, test } from 'vitest'
import { classifyRunError, classifyToolError } from './error-classes.ts'
import { createRunToolLog, runFinishedFlags } from './run-tool-log.ts'

test('every call becomes a row, also one that never got its result', () => {
  const log = createRunToolLog()
  log.onReviewOutcome('edit', 'approved')
  log.onToolCall('edit', 'mcp__orvane__edit_script', 100)
  log.onToolCall('luau', 'mcp__orvane__execute_luau', 110)
  log.onToolCall('open', 'Agent', 120)
  log.onToolCall('edit', 'repeated', 130)
  log.onReviewOutcome('luau', 'rejected')
  log.onToolResult('luau', { ok: false, errorText: 'Rejected by user: no' }, 150)
  log.onToolResult('edit', { ok: true, diffStat: { added: 3, removed: 2 }, editCount: 2 }, 160.4)
  log.onToolResult('edit', { ok: false }, 170)
  log.onToolResult('never called', { ok: true }, 170)

  const rows = log.rows(200)
  expect(rows.map(Object.values)).toEqual([
    [0, 'mcp__orvane__edit_script', true, null, 60, 'approved', 2, 5],
    [1, 'mcp__orvane__execute_luau', false, 'denied', 40, 'rejected', null, null],
    [2, 'Agent', false, 'unknown', 80, null, null, null],
  ])
  expect(runFinishedFlags(rows)).toEqual({
    tool_count: 3,
    had_edit: true,
    had_execute: true,
    had_playtest: false,
    had_ui: false,
    had_subagent: true,
    review_reject_count: 1,
  })
})

test.each([
  [500, 500, 'tool'],
  [600, 501, '_truncated'],
])('%i calls give %i rows, the last of them "%s"', (calls, count, tool_name) => {
  const log = createRunToolLog()
  for (let call = 0; call < calls; call += 1) log.onToolCall(`${call}`, 'tool', 0)
  expect(log.rows(0).at(-1)).toMatchObject({ seq: count - 1, tool_name })
})

test.each([
  ['transport error calling x: MCP error -32001', 'timeout'],
  ['edit_script is not allowed in Ask mode', 'denied'],
  ['SyntaxError: old_string', 'syntax_error'],
  ['The edit passed syntax validation but old_string was not found', 'invalid_input'],
  ['Tool handler not found: script_read', 'disconnected'],
  ['Script not found', 'not_found'],
  ['', 'unknown'],
])('the tool error "%s" is %s', (text, code) => {
  expect(classifyToolError(text)).toBe(code)
})

test.each([
  ['API Error: 529 Overloaded', 'overloaded'],
  ['API Error: 503 network', 'server_error'],
  ['API Error: 400 context_length exceeded', 'context_too_long'],
  ['Invalid API key', 'auth'],
  ['API Error: 403 Key limit exceeded (total limit)', 'out_of_credit'],
  ['Claude Code native binary not found at /Users/401/claude.', 'program_not_started'],
  ['No response after 180s', 'no_progress'],
  ['Took 4290 steps', 'other'],
])('the run error "%s" is %s', (text, kind) => {
  expect(classifyRunError(text)).toBe(kind)
})
