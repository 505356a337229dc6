import type { DiffCounts } from '../shared/agent-events.ts'

/** The accounting around a run. */
export interface RunHooks {
  onToolCall(runId: string, toolUseId: string, name: string, atMs: number): void
  onToolResult(runId: string, toolUseId: string, result: ToolResultSummary, atMs: number): void
  onReviewOutcome(runId: string, toolUseId: string, outcome: 'auto' | 'approved' | 'rejected'): void
  onShapeEvent(
    /** "playtest_ran" is a whole `playtest`: the usage figures count it, and telemetry does not send it. */
    kind: 'playtest_started' | 'playtest_stopped' | 'playtest_ran' | 'skill_activated',
    extra?: { skill_id: string },
  ): void
}

/** The text of an error may name scripts and folders. Only its class leaves this computer. */
export interface ToolResultSummary {
  ok: boolean
  errorText?: string
  linesRead?: number
  diffStat?: DiffCounts
  editCount?: number
}
