import type { DiffCounts } from '../../../shared/agent-events.ts'
import { bareToolName } from '../../../shared/tool-names.ts'
import { classifyToolError } from './error-classes.ts'

const DEFAULT_MAX_TOOL_ROWS = 500

type ReviewOutcome = 'auto' | 'approved' | 'rejected'

/** One tool call of a run, without its content. */
export interface RunToolRow {
  seq: number
  tool_name: string
  ok: boolean
  error_code: string | null
  duration_ms: number
  review_outcome: ReviewOutcome | null
  edit_count: number | null
  lines_changed: number | null
}

interface ToolResult {
  ok: boolean
  errorText?: string
  diffStat?: DiffCounts
  editCount?: number
}

/** A call that has no result, because the run ended first, is reported like this. */
const UNANSWERED = {
  ok: false,
  error_code: 'unknown',
  duration_ms: 0,
  review_outcome: null,
  edit_count: null,
  lines_changed: null,
} as const

/** The backend takes whole numbers that are not negative. */
export const wholeCount = (value: number): number => (Number.isFinite(value) ? Math.max(0, Math.round(value)) : 0)

/** Collects one run's tool calls for its finish. */
export function createRunToolLog() {
  const calls = new Map<string, { name: string; atMs: number; review?: ReviewOutcome; result?: Partial<RunToolRow> }>()
  /** A review can be decided before the stream shows its call. */
  const earlyReviews = new Map<string, ReviewOutcome>()
  let isTruncated = false

  return {
    onToolCall(toolUseId: string, name: string, atMs: number): void {
      if (calls.has(toolUseId)) return
      if (calls.size >= DEFAULT_MAX_TOOL_ROWS) isTruncated = true
      else calls.set(toolUseId, { name, atMs, review: earlyReviews.get(toolUseId) })
      earlyReviews.delete(toolUseId)
    },

    onToolResult(toolUseId: string, { ok, errorText, diffStat, editCount }: ToolResult, atMs: number): void {
      const call = calls.get(toolUseId)
      if (!call) return
      call.result ??= {
        ok,
        error_code: ok ? null : classifyToolError(errorText),
        duration_ms: wholeCount(atMs - call.atMs),
        edit_count: editCount === undefined ? null : wholeCount(editCount),
        lines_changed: diffStat ? wholeCount(diffStat.added) + wholeCount(diffStat.removed) : null,
      }
    },

    onReviewOutcome(toolUseId: string, outcome: ReviewOutcome): void {
      const call = calls.get(toolUseId)
      if (call) call.review = outcome
      else if (earlyReviews.size < DEFAULT_MAX_TOOL_ROWS) earlyReviews.set(toolUseId, outcome)
    },

    rows(nowMs: number): RunToolRow[] {
      const rows = [...calls.values()].map(({ name, atMs, review = null, result }, seq) => ({
        seq,
        tool_name: name,
        ...UNANSWERED,
        duration_ms: wholeCount(nowMs - atMs),
        review_outcome: review,
        ...result,
      }))
      return isTruncated ? [...rows, { seq: rows.length, tool_name: '_truncated', ...UNANSWERED }] : rows
    },
  }
}

export type RunToolLog = ReturnType<typeof createRunToolLog>

/** What kinds of work a run did, for analytics. */
export function runFinishedFlags(rows: readonly RunToolRow[]) {
  const used = (...names: string[]) => rows.some(({ tool_name }) => names.includes(bareToolName(tool_name)))
  return {
    tool_count: rows.length,
    had_edit: used('edit_script'),
    had_execute: used('execute_luau'),
    had_playtest: used('start_stop_play', 'play_input', 'playtest', 'click_gui'),
    had_ui: used(
      'visual_check',
      'share_ui_screenshot',
      'share_play_motion',
      'activate_skill',
      'deploy_layout_template',
    ),
    had_subagent: used('Agent', 'Task'),
    review_reject_count: rows.filter(({ review_outcome }) => review_outcome === 'rejected').length,
  }
}
