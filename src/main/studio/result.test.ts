import { expect, test } from 'vitest'
import {
  FOREIGN_PLUGIN_INTERCEPTION_MESSAGE,
  isAbsentToolThrow,
  isPlayState,
  normalize,
  parseStudioState,
  stripScriptReadLineNumbers,
} from './result.ts'

const text = (value: string) => ({ type: 'text', text: value })
const foreign = 'No Roblox Studio instance is connected for this place; forwarding is off.'

test.each([
  ['two texts and an image', { content: [text('a'), { type: 'image', data: 'x' }, text('b')] }, { text: 'ab' }],
  ['a caption and JSON', { content: [text('Studios: {"a":1}')] }, { json: { a: 1 } }],
  ['JSON in a quoted string', { content: [text('"{\\"a\\":1}"')] }, { json: { a: 1 } }],
  ['JSON and more text', { content: [text('{"a":1} done')] }, { ok: true, json: undefined }],
  ['a flag without text', { content: [], isError: true }, { channel: 'isError', error: 'tool reported isError' }],
  ['an inner location', { content: [text('SABuiltin.X:12: no')], isError: true }, { error: 'no' }],
  ['a JSON error', { content: [text('{"status":"error","message":"no"}')] }, { channel: 'json', error: 'no' }],
  ['a failure in words', { content: [text('  failed to run')] }, { channel: 'text', error: 'failed to run' }],
  ['a longer word', { content: [text('Failedness')] }, { ok: true }],
  [
    'another plugin, flagged too',
    { content: [text(foreign)], isError: true },
    { channel: 'foreign_plugin', error: FOREIGN_PLUGIN_INTERCEPTION_MESSAGE },
  ],
  ['a long text that quotes such a plugin', { content: [text(foreign.padEnd(1001))] }, { ok: true }],
])('a reply with %s', (_, reply, expected) => {
  expect(normalize(reply)).toMatchObject(expected)
})

test.each([
  ['Failed to parse command code: expected identifier', false],
  ['Error: attempt to index nil', false],
  ['Failed: 0, moved: 12', true],
  ['{"status":"error","count":3}', true],
])('code that was run and returned %s: %s', (returned, ok) => {
  expect(normalize({ content: [text(returned)] }, 'execute_luau').ok).toBe(ok)
})

test.each([
  [Object.assign(new Error('x'), { code: -32601 }), true],
  [new Error('Tool handler not found: upload_image'), true],
  [new Error('The tool `upload_image` is not enabled in Studio'), true],
  [new Error('socket closed'), false],
])('%s means a missing tool: %s', (error, absent) => {
  expect(isAbsentToolThrow(error)).toBe(absent)
})

test.each([
  ['Current Studio Mode: Edit\nAvailable DataModels: Edit', false, 'Edit'],
  ['Available DataModels: Edit, Server\nFocused DataModel in the viewport: Server', true, 'Server'],
  ['Current Studio Mode: Play', true, 'Edit'],
  ['something else', false, 'Edit'],
])('the state report %j', (report, playing, datamodelType) => {
  const state = parseStudioState(report)
  expect([isPlayState(state), state.datamodelType]).toEqual([playing, datamodelType])
})

test('a script is read without its line numbers, everything else untouched', () => {
  expect(stripScriptReadLineNumbers('  1→\tif a then\r\n  2→10→x\n  3→')).toBe('\tif a then\r\n10→x\n')
})
