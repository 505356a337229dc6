/*
 * Checks how shapeOfTurn divides a turn's rows into work, answer, pictures, cards and notices, and
 * how the time worked is counted. Small builders on top of the shared fixtures make the rows, and
 * two situations, ended and running, stand for the state of the turn. A table covers the choice
 * between answer and remark through outline, which reduces a shape to two strings; the tests after
 * it look at single fields.
 */
import { expect, test } from 'vitest'
import { call, failure, result, row, thought } from '../../testing/log-rows-fixture.ts'
import type { LogEntry } from '../log-entry.ts'
import { shapeOfTurn, type TurnSituation, workedMs, workStartedAt } from './turn-shape.ts'

const said = (text: string) => row('assistant', text)
const luau = () => [call('execute_luau'), result()]
const stopped = () => row('system', 'Stopped')
const shot = row('ui-screenshot')
const nextSteps = (id: string) => row('suggest-next-steps', '', { id, tasks: [] })
/**
 * An empty list of blocks is enough to make this row a card, as shapeOfTurn only asks whether the
 * list is there.
 */
const resultCard = row('suggest-next-steps', '', { id: 'card', resultBlocks: [] })

/**
 * The base that the other situations spread and change, so each case names only what differs from
 * a finished turn.
 */
const ended: TurnSituation = { inProgress: false, continued: false, worksOn: false }
const running: TurnSituation = { ...ended, inProgress: true }

/** The work as the kinds of its rows, the reply as its text, and "…" where the turn ends without a word. */
function outline(block: LogEntry[], situation: TurnSituation) {
  // A reply hides endsSilently here: the "…" shows only when there is no reply, and undefined
  // means neither an answer nor a line in its place.
  const { work, reply, endsSilently } = shapeOfTurn(block, situation)
  return [work.map(({ kind }) => kind).join(' '), reply?.text ?? (endsSilently ? '…' : undefined)]
}

// Each case gives its name, the rows, the situation, the kinds of the work rows joined by spaces,
// and the expected answer. An empty string in the fourth place means that no row is left as work,
// for example because the only words became the answer.
test.each<[string, LogEntry[], TurnSituation, string, string | undefined]>([
  ['words after work are the answer', [...luau(), said('Done')], ended, 'tool-call tool-result', 'Done'],
  ['so are words before it, when none follow', [said('A'), ...luau()], ended, 'tool-call tool-result', 'A'],
  [
    'one in two messages has two paragraphs',
    [...luau(), said('A.'), said('B.')],
    ended,
    'tool-call tool-result',
    'A.\n\nB.',
  ],
  ['what came twice is said once', [said('Hi'), said('Hi')], ended, '', 'Hi'],
  ['a remark that the answer repeats goes', [said('Hi'), ...luau(), said('Hi')], ended, 'tool-call tool-result', 'Hi'],
  ['thoughts after the answer do not hide it', [said('Hi'), thought()], ended, 'thinking', 'Hi'],
  ['work alone needs a last word', luau(), ended, 'tool-call tool-result', '…'],
  [
    'not so a question',
    [call('ask_question', {}, { toolUseId: 'q' }), result('', { toolUseId: 'q' })],
    ended,
    'tool-call tool-result',
    undefined,
  ],
  ['nor a failure', [call('execute_luau'), failure('no')], ended, 'tool-call tool-result', undefined],
  ['nor a turn with a card', [...luau(), resultCard], ended, 'tool-call tool-result', undefined],
  [
    'while a turn works, words are a remark',
    [...luau(), said('Hm')],
    running,
    'tool-call tool-result assistant',
    undefined,
  ],
  ['without any work they are the answer', [said('Hi')], running, '', 'Hi'],
  ['unless work is announced', [said('Hi')], { ...running, worksOn: true }, 'assistant', undefined],
  [
    'a plan that waits lets them be the answer',
    [said('Look'), call('propose_plan', {}, { toolUseId: 'p' })],
    { ...running, worksOn: true, planParkedToolUseId: 'p' },
    '',
    'Look',
  ],
  ['a continued turn has no answer yet', [said('Hi')], { ...ended, continued: true }, 'assistant', undefined],
  [
    'a stopped turn keeps its remarks',
    [said('Hi'), ...luau(), stopped()],
    ended,
    'assistant tool-call tool-result',
    undefined,
  ],
  ['a stopped compaction is no work', [row('compaction', 'manual', { runId: 'r' }), stopped()], ended, '', undefined],
  ['hidden calls are no work', [call('task_list'), result(), said('Hi')], ended, '', 'Hi'],
])('%s', (_, block, situation, work, answer) => {
  expect(outline(block, situation)).toEqual([work, answer])
})

test('pictures stand under the answer, once there is one', () => {
  // With an answer the picture moves out of the work, which leaves the call and its result.
  // Without one, in the next case, it stays among the steps and makes three.
  expect(shapeOfTurn([...luau(), shot, said('Look')], ended)).toMatchObject({ media: [shot], work: { length: 2 } })
  expect(shapeOfTurn([...luau(), shot], running)).toMatchObject({ media: [], work: { length: 3 } })
})

test('every card shows, but only the newest next steps', () => {
  const { suggestions } = shapeOfTurn([nextSteps('a'), resultCard, nextSteps('b'), said('Hi'), nextSteps('c')], ended)
  // The cards come before the next steps whatever their order in the log. Of the three rows of
  // next steps only the last, "c", is kept.
  expect(suggestions.map(({ id }) => id)).toEqual(['card', 'c'])
})

test('a stop shows with the work, or by itself when there was none', () => {
  // The notice is dropped because the work has two rows, and stoppedAt tells of the stop instead.
  // With no work the notice has to stay, or nothing would show it.
  expect(shapeOfTurn([...luau(), stopped()], ended)).toMatchObject({ notices: [], stoppedAt: expect.any(Number) })
  expect(shapeOfTurn([stopped()], ended).notices).toHaveLength(1)
  const broken = shapeOfTurn([...luau(), row('system', 'Stopped: Studio disconnected')], ended)
  expect(broken).toMatchObject({ notices: { length: 1 }, stoppedAt: undefined })
})

test('what a failed turn said on the way is not its answer', () => {
  // A system row at the end that is not the plain stop marks the turn as failed. As there is work
  // too, the early words stay a remark among the steps.
  const block = [said('I will look.'), ...luau(), row('system', 'Failed: The model is busy.')]
  expect(outline(block, ended)).toEqual(['assistant tool-call tool-result', undefined])
})

test('a stop counts the subagents that it cut off', () => {
  const [first, second] = [call('Agent', {}, { toolUseId: 'a' }), call('Agent', {}, { toolUseId: 'b' })]
  const answers = [result('Seven doors', { toolUseId: 'a' }), result('Run stopped', { toolUseId: 'b' })]
  // Call "b" has a result, but one that says the run was stopped, so it does not count as
  // answered. Without the stop row the count is 0, whatever the results say.
  expect(shapeOfTurn([first, second, ...answers, stopped()], ended).cutOff).toBe(1)
  expect(shapeOfTurn([first, second, ...answers], ended).cutOff).toBe(0)
})

test('work begins with the first thought', () => {
  const early = { ...thought('a', 5000), createdAt: 10_000 }
  // The thought was logged at 10000 and took 5000, so it began at 5000, before the words at 8000.
  // The order of the rows does not matter.
  expect(workStartedAt([{ ...said('b'), createdAt: 8000 }, early])).toBe(5000)
  expect(workStartedAt([])).toBe(0)
})

test('only the pauses between the first step and the end are taken off the time worked', () => {
  const at = (createdAt: number, pausedMs: number) => row('tool-call', 'glob', { createdAt, pausedMs })
  const work = [at(10_000, 9000), at(42_000, 30_000)]
  // From 10000 to 44000 is 34000. The pauses of 30000 and 500 come off, which leaves 3500. The
  // 9000 on the first row and the 5000 on the row after the end do not count.
  expect(workedMs([...work, at(44_000, 500), at(50_000, 5000)], work, 44_000)).toBe(3500)
})
