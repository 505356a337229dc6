/**
 * Code in a running game can only answer through the Output window. What a test prints there carries a prefix of its
 * own run and side, so that nothing else is taken for its answer.
 */
import { luauString } from '../studio/luau.ts'

/** Begins the report of a playtest. */
export const VERDICT_PREFIX = 'Verification: '

export type HarnessSide = 'server' | 'client'

export interface PlaytestVerdict {
  status: 'passed' | 'failed' | 'incomplete' | 'not-tested'
  passed: number
  failed: number
  /** Sides that did not finish, or asserted nothing. */
  missing: HarnessSide[]
  summary: string
}

export interface PlaytestTrouble {
  interrupted?: boolean
  consoleUnavailable?: boolean
  cleanupFailed?: boolean
  lintIncomplete?: boolean
}

const PASS = /^PASS[\s:]\s*\S/
const FAIL = /^FAIL(?:[\s:]|$)/
/** Also what the wrapper reports when the test throws. */
const ERROR = /^ERROR(?:[\s:]|$)/
const DONE = /^PLAYTEST_DONE(?:\s|$)/
const SHOT = 'PLAYTEST_SHOT'

export const harnessPrefix = (runId: string, side: HarnessSide) => `[ORVANE_TEST:${runId}:${side}]`

/**
 * Luau that runs the test with its prefix on everything it prints, and reports when it throws. The test starts on the
 * first line, so that its errors name its own lines.
 */
export function instrumentHarness(code: string, runId: string, side: HarnessSide): string {
  const prefix = luauString(harnessPrefix(runId, side))
  const printers = ['print', 'warn'].map((name) => `local function ${name}(...) harness.${name}(${prefix}, ...) end`)
  return `do local harness = { print = print, warn = warn } harness.test = function() ${printers.join(' ')} ${code}
end
local succeeded, problem = xpcall(harness.test, function(thrown) return debug.traceback(tostring(thrown), 2) end)
if not succeeded then harness.warn(${prefix}, "ERROR", problem) end
end`
}

/** What the sides printed, in order. */
function harnessOutput(text: string, runId: string, sides: readonly HarnessSide[]) {
  return text.split('\n').flatMap((line) =>
    sides.flatMap((side) => {
      const prefix = harnessPrefix(runId, side)
      const start = line.indexOf(prefix)
      return start < 0 ? [] : [{ side, body: line.slice(start + prefix.length).trim() }]
    }),
  )
}

/** True when a side reported an error, as a test that threw does. */
export const harnessThrew = (text: string, runId: string, sides: readonly HarnessSide[]): boolean =>
  harnessOutput(text, runId, sides).some(({ body }) => ERROR.test(body))

/** How often the tests asked for a screenshot. */
export const screenshotRequests = (text: string, runId: string, sides: readonly HarnessSide[]): number =>
  harnessOutput(text, runId, sides).filter(({ body }) => body === SHOT).length

export function summarizePlaytest(
  text: string,
  runId: string,
  expected: readonly HarnessSide[],
  trouble: PlaytestTrouble = {},
): PlaytestVerdict {
  const counted = new Set<string>()
  const asserted = new Set<HarnessSide>()
  const done = new Set<HarnessSide>()
  let passed = 0
  let failed = 0
  for (const { side, body } of harnessOutput(text, runId, expected)) {
    // A test that asserts in a loop says the same over and over.
    if (counted.has(`${side} ${body}`)) continue
    counted.add(`${side} ${body}`)
    if (DONE.test(body)) done.add(side)
    const isPass = PASS.test(body)
    const isFailure = FAIL.test(body) || ERROR.test(body)
    if (isPass || isFailure) asserted.add(side)
    if (isPass) passed += 1
    if (isFailure) failed += 1
  }
  const missing = expected.filter((side) => !done.has(side) || !asserted.has(side))

  const status = statusOf(failed, expected, missing, trouble)
  const reason = reasonFor(status, failed, missing, trouble)
  const summary = `${VERDICT_PREFIX}${status.toUpperCase()} (${passed} passed, ${failed} failed). ${reason}`
  return { status, passed, failed, missing, summary }
}

function statusOf(
  failed: number,
  expected: readonly HarnessSide[],
  missing: HarnessSide[],
  trouble: PlaytestTrouble,
): PlaytestVerdict['status'] {
  if (failed > 0 || trouble.cleanupFailed) return 'failed'
  if (trouble.interrupted || trouble.consoleUnavailable || trouble.lintIncomplete) return 'incomplete'
  if (expected.length === 0) return 'not-tested'
  return missing.length > 0 ? 'incomplete' : 'passed'
}

function reasonFor(
  status: PlaytestVerdict['status'],
  failed: number,
  missing: HarnessSide[],
  trouble: PlaytestTrouble,
): string {
  if (status === 'passed') {
    return 'Only the reported assertions passed. This does not prove player controls, visual quality or fun.'
  }
  if (status === 'not-tested') {
    return 'No gameplay assertions were supplied. Booting and geometry lint are not a gameplay test.'
  }
  if (trouble.cleanupFailed) {
    return 'Play stop or harness cleanup failed. Restore Edit mode before making more changes.'
  }
  if (trouble.interrupted) return 'The run was interrupted; do not report it as verified.'
  if (trouble.lintIncomplete) return 'The geometry check did not finish; inspect the output and rerun it.'
  if (trouble.consoleUnavailable) return 'Console evidence is unavailable; do not report it as verified.'
  if (failed > 0) return 'Fix the reported failures, then rerun the affected checks and core loop.'
  return `Missing named PASS/FAIL assertions or PLAYTEST_DONE from: ${missing.join(', ')}. The run may have timed out or the harness did not execute.`
}
