/** Guards that watch one run and push back without the user. Each lives as long as its run. */

import { isCompleted } from '../../../shared/checklist.ts'
import { isRecord } from '../../../shared/outside-data.ts'
import type { TodoItem } from '../../../shared/plans.ts'
import { FAILING_CALL_REPEATED } from '../../../shared/run-failures.ts'

const reminder = (text: string) =>
  `<system-reminder>${text} Do not mention this reminder to the user.</system-reminder>`

type ToolInput = Record<string, unknown>

/** Keys keep their order: only a playtest repeated word for word counts as the same. */
function plainText(input: ToolInput = {}): string {
  try {
    return JSON.stringify(input)
  } catch {
    return ''
  }
}

const BUDGET_MINUTES = [20, 45, 90]
const BUDGET_TOOL_CALLS = [60, 120, 200]
const PLAY_RUN_LIMIT = 3

/** Reminds the model to come to an end when a turn gets long or starts Play again and again. */
export function createRunBudget({
  minutes = BUDGET_MINUTES,
  toolCalls = BUDGET_TOOL_CALLS,
  playRunLimit = PLAY_RUN_LIMIT,
  now = Date.now,
} = {}) {
  const startedAt = now()
  const playtests = new Map<string, number>()
  let toolCount = 0
  let playRuns = 0
  let minuteMarks = minutes
  let callMarks = toolCalls
  let warnedOfPlay = false
  let warnedOfRepeat = false

  return {
    /** The reminder that is due after a finished call of the main agent. */
    onToolDone(toolName: string, input?: ToolInput): string | undefined {
      const due: string[] = []
      toolCount += 1
      const isPlaytest = toolName === 'playtest'
      if (isPlaytest || (toolName === 'start_stop_play' && input?.is_start === true)) playRuns += 1

      if (isPlaytest) {
        const key = plainText(input)
        const times = (playtests.get(key) ?? 0) + 1
        playtests.set(key, times)
        if (times >= 2 && !warnedOfRepeat) {
          warnedOfRepeat = true
          due.push(
            'You just ran a playtest with exactly the same input as an earlier one this turn. Running it again will give the same answer. Change the code or the check first, or stop and report what you have.',
          )
        }
      }

      if ((isPlaytest || toolName === 'start_stop_play') && playRuns >= playRunLimit && !warnedOfPlay) {
        warnedOfPlay = true
        due.push(
          `You have started Play ${playRuns} times this turn. Each start costs minutes. Do not start another one unless you changed something that can only be checked in Play, and then batch every check into that single run. Otherwise report your result and what is still unverified.`,
        )
      }

      const elapsed = (now() - startedAt) / 60_000
      const minutesAhead = minuteMarks.filter((mark) => mark > elapsed)
      const callsAhead = callMarks.filter((mark) => mark > toolCount)
      if (minutesAhead.length < minuteMarks.length || callsAhead.length < callMarks.length) {
        due.push(
          `This turn has been running for ${Math.round(elapsed)} minutes and ${toolCount} tool calls. Checkpoint now: finish only the step in front of you, do not start new features or scripts the user did not ask for, then reply with a short report (what is done, what you verified, what is left) and offer the next steps as a suggestion. The user can say continue.`,
        )
      }
      minuteMarks = minutesAhead
      callMarks = callsAhead

      return due.length > 0 ? reminder(due.join(' ')) : undefined
    },
    stats: () => ({ toolCount, playRuns, elapsedMs: now() - startedAt }),
  }
}

export type RunBudget = ReturnType<typeof createRunBudget>

const REPEAT_DENY_AFTER = 3
const REPEAT_STOP_AFTER = 4

function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null'
  const fields = Object.keys(value)
    .filter((key) => value[key] !== undefined)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${stableStringify(value[key])}`)
  return `{${fields.join(',')}}`
}

function fingerprint(tool: string, input: ToolInput = {}): string {
  try {
    return `${tool}:${stableStringify(input)}`
  } catch {
    return `${tool}:`
  }
}

export type RepeatVerdict = { action: 'allow' } | { action: 'deny' | 'stop'; reason: string }

/** Refuses a call that keeps failing unchanged. `scope` keeps a subagent's failures away from the main agent's. */
export function createRepeatGuard({ denyAfter = REPEAT_DENY_AFTER, stopAfter = REPEAT_STOP_AFTER } = {}) {
  const histories = new Map<string, { failures: number; refusals: number }>()

  return {
    check(tool: string, input?: ToolInput, scope = ''): RepeatVerdict {
      const history = histories.get(scope + fingerprint(tool, input))
      if (!history || history.failures < denyAfter) return { action: 'allow' }
      history.refusals += 1
      if (history.refusals >= stopAfter) {
        return {
          action: 'stop',
          reason: `${tool} ${FAILING_CALL_REPEATED} ${history.failures} times; the run was stopped.`,
        }
      }
      return {
        action: 'deny',
        reason: `This exact ${tool} call has already failed ${history.failures} times in a row with the same input, so it was not run again. Read the last error, change the arguments or use a different tool, or stop and tell the user what is blocking you. Do not repeat it unchanged.`,
      }
    },
    onFailure(tool: string, input?: ToolInput, scope = '') {
      const key = scope + fingerprint(tool, input)
      const history = histories.get(key) ?? { failures: 0, refusals: 0 }
      history.failures += 1
      histories.set(key, history)
    },
    onSuccess(tool: string, input?: ToolInput, scope = '') {
      histories.delete(scope + fingerprint(tool, input))
    },
  }
}

const NUDGE_EVERY = 15

/** Reminds the model of a checklist that it no longer keeps up to date. */
export function createChecklistNudge(every = NUDGE_EVERY) {
  let calls = 0

  return {
    onToolDone(toolName: string, items: TodoItem[] = []): string | undefined {
      const open = items.filter((item) => !isCompleted(item))
      if (toolName === 'task_list' || open.length === 0) {
        calls = 0
        return undefined
      }
      calls += 1
      if (calls < every) return undefined
      calls = 0
      const current = items.find((item) => item.status === 'in_progress')
      return reminder(
        `Your task_list has not been updated in the last ${every} tool calls (${open.length} of ${items.length} items still open${current ? `; in progress: "${current.content}"` : ''}). If you finished items, mark them completed now and set the next one in_progress, with exactly one in_progress. If the plan changed, replace the list.`,
      )
    },
  }
}
