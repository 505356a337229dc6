/*
 * Checks how a run is cut into stretches in and out of the game, which of them deserve a card, and
 * what the card's header and console say. Small builders make the calls, and a call built without
 * an answer counts as still running. The later tables feed raw result text to the parsers, chiefly
 * to see that the tool's own lines are neither counted as errors nor shown.
 */
import { expect, test } from 'vitest'
import { call, failure, result, thought } from '../../testing/log-rows-fixture.ts'
import type { RunItem } from './action-op.ts'
import {
  playRealmFromCall,
  playSegmentWantsCard,
  playSessionHeader,
  playtestErrorCount,
  playtestOutput,
  segmentRunItemsForPlay,
} from './play-session.ts'
import { buildActionOp } from './step-model.ts'

const action = (...[row, answer]: Parameters<typeof buildActionOp>): RunItem => ({
  kind: 'action',
  op: buildActionOp(row, answer),
})
/**
 * Without an answer the start is still under way, which segmentRunItemsForPlay already treats as a
 * running game.
 */
const start = (answer?: ReturnType<typeof result>) => action(call('start_stop_play', { is_start: true }), answer)
const stop = (answer?: ReturnType<typeof result>) => action(call('start_stop_play', { is_start: false }), answer)
const input = () => action(call('play_input'), result())
const read = () => action(call('script_read'), result())
/**
 * Only a missing text leaves the playtest running; an empty one would give it a result.
 */
const playtest = (text?: string, more = {}) =>
  action(call('playtest', more), text === undefined ? undefined : result(text))
const think: RunItem = { kind: 'thought', entry: thought() }

/** Each segment in short: "play" or "plain", how many items, and "!" while the game runs. */
const outline = (items: RunItem[], generating?: boolean) =>
  segmentRunItemsForPlay(items, generating)
    .map(({ play, live, items: held }) => `${play ? 'play' : 'plain'} ${held.length}${live ? '!' : ''}`)
    .join(', ')

// A failed start is itself a play item but does not open the game, so the input after it is plain.
// A failed stop leaves the game open, so what follows joins it. A second stop finds the game
// closed but still joins, because the segment before it is play.
test.each<[string, RunItem[], string]>([
  [
    'what happens in the game stays together',
    [read(), start(result()), think, input(), stop(result()), read()],
    'plain 1, play 4, plain 1',
  ],
  ['a game that runs on is live', [start(result()), input()], 'play 2!'],
  ['a start that failed opens nothing', [start(failure('busy')), input()], 'play 1, plain 1'],
  ['a stop that failed leaves the game running', [start(result()), stop(failure('busy')), input()], 'play 3!'],
  ['a second stop joins the first', [start(result()), stop(result()), stop(result())], 'play 3'],
  ['a stop alone is plain', [stop(result())], 'plain 1'],
  ['a running playtest is live', [read(), playtest(), read()], 'plain 1, play 1!, plain 1'],
])('%s', (_, items, expected) => {
  expect(outline(items)).toBe(expected)
  // Once nothing is being generated the cuts stay the same, but no segment is live, even if its
  // playtest never got a result.
  expect(outline(items, false)).toBe(expected.replaceAll('!', ''))
})

// Two calls are enough for a card. A single call needs to be a playtest that still runs or ran to
// its end, so a lone start, a playtest that failed without a verdict and another server's tool of
// the same name get none.
test.each<[RunItem[], boolean]>([
  [[start(result())], false],
  [[start(result()), input()], true],
  [[playtest()], true],
  [[playtest('fine')], true],
  [[action(call('playtest'), failure('no'))], false],
  [[action(call('mcp__other__playtest'), result())], false],
])('%#: a segment wants a card: %s', (items, wants) => {
  expect(playSegmentWantsCard(items)).toBe(wants)
})

// The tool's own lines tell of the error below them, which must not count twice.
const head = `Verification: FAILED (1 passed, 1 failed). Fix the error.
playtest (12.4s, your harness script threw (see the error below)):`

// In "with errors" 12.4 seconds round to 12, the verdict gives one failed check, and only the two
// lines below the tool's header count as errors. A failed result with a verdict still counts as a
// playtest that ran; its failed check then stands alone, as "no errors" beside it would mislead.
// Without a time in the text the timeout from the input is used, even when it is a string.
test.each<[string, RunItem[], boolean, string]>([
  ['running', [playtest()], true, 'Playtest running live'],
  ['cut off', [playtest()], false, 'Playtest finished ok'],
  ['failed', [action(call('playtest'), failure('no'))], false, 'Playtest did not run error'],
  [
    'with errors',
    [playtest(`${head}\nMain:3: nil value\n[ERROR] Boom`)],
    false,
    'Playtest for 12s · 1 check failed · 2 errors error',
  ],
  [
    'without',
    [playtest('Verification: PASSED (1 passed, 0 failed).\nplaytest (12s):')],
    false,
    'Playtest for 12s · no errors ok',
  ],
  ['that did not pass', [action(call('playtest'), failure(head))], false, 'Playtest for 12s · 1 check failed error'],
  ['timed by its input', [playtest('Boom error', { timeout_seconds: '8' })], false, 'Playtest for 8s · 1 error error'],
  ['untimed', [playtest('ready')], false, 'Playtest no errors ok'],
  ['a session', [start(result()), input()], true, 'Play in session live'],
  ['a session that ended', [start(result()), stop(result())], false, 'Play done ok'],
])('the header of a playtest %s', (_, items, live, expected) => {
  const { lead, detail, status } = playSessionHeader(items, live)
  expect(`${lead} ${detail} ${status}`).toBe(expected)
})

// Stack lines only say where an error came from, so the first row counts its two messages and not
// the trace between them. Words such as "terror" or "cannot", a passed check and the tool's own
// lines must not count, even where they contain "error" or "failed".
test.each([
  ["Nothing was chosen\nStack Begin\nScript 'Shop', Line 2\nStack End\nWorkspace.Shop:5: sold out", 2],
  ["Infinite yield possible on 'Door'\nStack Begin\nScript 'Shop', Line 2\nStack End", 0],
  ["[ORVANE_TEST:1:server] PASS can't pay without coins\nscreenshot at PLAYTEST_SHOT #1 failed: covered", 0],
  ["stack traceback: error\nScript 'Main', Line 3: error\nStack End error\nMain:1: nil", 1],
  ['terror in the mirror', 0],
  ['You cannot afford this', 0],
  ['Harness scripts removed. An error note', 0],
  [undefined, 0],
])('%j holds %i errors', (text, errors) => {
  expect(playtestErrorCount(text)).toBe(errors)
})

// Only the end mark, with the id right after "checked:", is removed; the lint line with a space
// there is a finding and stays. The header is found at the start of any line, so a verdict above
// it survives. A check's mark shrinks to the side it ran on.
test.each([
  ['playtest (3s, fine):\nready\n\nHarness scripts removed. Mind them.', 'ready'],
  ['[LINT] checked 20 parts\n[LINT] checked:5fa6-41\nready', '[LINT] checked 20 parts\nready'],
  ['Playtest (3s):\n\nharness scripts removed.', ''],
  [
    'Verification: PASSED\n\nplaytest (3s):\n[ORVANE_TEST:96c5-0b:server] PASS: open',
    'Verification: PASSED\n\n[server] PASS: open',
  ],
])('%j leaves the output %j', (text, output) => {
  expect(playtestOutput(text)).toBe(output)
})

// A realm given in the input comes first, but "Edit" is no side of the running game. Without a
// usable one, only the tools that act as the player imply the client.
test.each([
  ['play_input', { datamodel_type: 'Server' }, 'Server'],
  ['play_input', { datamodel_type: 'Edit' }, undefined],
  ['user_mouse_input', {}, 'Client'],
])('%s with %j ran on the %s', (tool, given, realm) => {
  expect(playRealmFromCall(call(tool, given))).toBe(realm)
})
