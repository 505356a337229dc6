import { expect, test } from 'vitest'
import { type HarnessSide, harnessPrefix, summarizePlaytest } from './harness-protocol.ts'

const BOTH: HarnessSide[] = ['server', 'client']
const said = (side: HarnessSide, ...bodies: string[]) =>
  bodies.map((body) => `12:30 ${harnessPrefix('run', side)} ${body}`).join('\n')

const repeated = (passed: number, ...failures: string[]) =>
  `PLAYTEST_RESULTS ${JSON.stringify({ passed, failed: failures.length, failures })}`

test.each([
  ['passed', [1, 0], ['server'], said('server', 'PASS coins', 'PASS coins', 'PLAYTEST_DONE'), {}],
  [
    'passed',
    [2, 0],
    BOTH,
    `${said('server', 'PASS coins', 'PLAYTEST_DONE')}\n${said('client', 'PASS: coins', 'PLAYTEST_DONE now')}`,
    {},
  ],
  ['failed', [1, 2], ['server'], said('server', 'PASS a', 'FAIL', 'ERROR: b', 'PLAYTEST_DONE'), {}],
  [
    'incomplete',
    [0, 0],
    ['server'],
    said('server', 'PASS', 'PASS:', 'PASSED x', 'pass x', 'ERRORS: 0', 'PLAYTEST_DONE'),
    {},
  ],
  ['incomplete', [1, 0], ['server'], said('server', 'PASS a', 'playtest_done', 'PLAYTEST_DONE!'), {}],
  ['incomplete', [0, 0], ['server'], said('client', 'PASS a', 'PLAYTEST_DONE').replaceAll('run', 'other'), {}],
  ['not-tested', [0, 0], [], '[LINT] FLOATING x', {}],
  ['failed', [0, 0], [], '', { cleanupFailed: true }],
  ['incomplete', [1, 0], ['server'], said('server', 'PASS a', 'PLAYTEST_DONE'), { lintIncomplete: true }],
  ['incomplete', [1, 0], ['server'], said('server', 'PASS a', 'PLAYTEST_DONE'), { outputCut: true }],
  ['passed', [3, 0], ['server'], said('server', 'PASS a', repeated(3)), { outputCut: true }],
  ['failed', [3, 2], ['server'], said('server', 'FAIL a', repeated(3, 'FAIL a', 'FAIL b'), 'PASS c'), {}],
] as const)('%s with %j', (status, [passed, failed], sides, text, trouble) => {
  expect(summarizePlaytest(text, 'run', sides, trouble)).toMatchObject({ status, passed, failed })
})

test.each([
  [{ cleanupFailed: true, interrupted: true }, 'FAILED', 'Play stop or harness cleanup failed. Restore Edit mode'],
  [{ interrupted: true, lintIncomplete: true }, 'FAILED', 'The run was interrupted; do not report it as verified.'],
  [{ consoleUnavailable: true }, 'FAILED', 'Console evidence is unavailable; do not report it as verified.'],
  [{}, 'FAILED', 'Fix the reported failures, then rerun the affected checks and core loop.'],
])('the reason with %j', (trouble, status, reason) => {
  const { summary } = summarizePlaytest(said('server', 'FAIL a'), 'run', ['server'], trouble)
  expect(summary).toMatch(`Verification: ${status} (0 passed, 1 failed). ${reason}`)
})

test('sides that did not answer are named', () => {
  const verdict = summarizePlaytest(said('client', 'PLAYTEST_DONE'), 'run', BOTH)
  expect(verdict.missing).toEqual(BOTH)
  expect(verdict.summary).toBe(
    'Verification: INCOMPLETE (0 passed, 0 failed). Missing named PASS/FAIL assertions or PLAYTEST_DONE from: server, client. The run may have timed out or the harness did not execute.',
  )
})
