/*
 * Checks both ways of telling that the game runs: by the state Studio reports and by the tool
 * calls in a chat's log.
 */
import { expect, test } from 'vitest'
import { deriveInPlayFromLog, isStudioPlayMode } from './play-state.ts'

// A 'Server' data model is enough even in mode 'Edit', and the mode is matched without regard to
// blanks or capitals.
test.each([
  ['Edit', ['Edit', 'Server'], true],
  [' Play ', ['Edit'], true],
  ['Edit', ['Edit'], false],
  ['unknown', [], false],
  ['', [], false],
])('Studio in mode "%s" with %j', (mode, availableDataModels, inPlay) => {
  expect(isStudioPlayMode({ mode, availableDataModels })).toBe(inPlay)
})

/**
 * Without `start` the input's `is_start` is undefined, which the code takes for a stop.
 */
const call = (toolUseId: string, start?: boolean, parentToolUseId?: string) => ({
  kind: 'tool-call',
  text: 'start_stop_play',
  toolUseId,
  toolInput: { is_start: start },
  parentToolUseId,
})
const result = (toolUseId: string, toolError = false) => ({ kind: 'tool-result', text: '', toolUseId, toolError })

// Only a result without an error changes the outcome, so a failed stop leaves Play on.
test.each([
  ['started', [call('1', true), result('1')], true],
  ['started, and the stop failed', [call('1', true), result('1'), call('2', false), result('2', true)], true],
  ['started and stopped', [call('1', true), result('1'), call('2'), result('2')], false],
  ['a start that failed', [call('1', true), result('1', true)], false],
  ['a start without an answer yet', [call('1', true)], false],
  ["a subagent's start", [call('1', true, 'task'), result('1')], false],
])('Play after %s', (_, rows, inPlay) => {
  expect(deriveInPlayFromLog(rows)).toBe(inPlay)
})
