import type { ToolResultSummary } from '../../run-hooks.ts'

/** Opens and settles metered runs at the backend. */
export interface RunReporter {
  /** Keeps trying for a while, and tells each time why it waits. */
  start(input: RunStartInput, onWaiting: (reason: 'startup' | 'network') => void): Promise<RunStartResult>
  /** Collects a run's tool calls for its finish. */
  createToolLog(): RunToolLog
  /** Never rejects, and ignores a run that it does not hold. */
  finish(runId: string, input: RunFinishInput): Promise<void>
}

export interface RunStartInput {
  runId?: string
  projectKey: string | null
  chatId: string | null
  model: string
  mode: 'ask' | 'agent'
  signal?: AbortSignal
}

export type RunStartResult =
  | { ok: true; runId: string; provider: 'openrouter' | 'gateway'; baseUrl: string; authToken: string }
  /** The run goes over the user's own key. */
  | { ok: 'unmetered'; runId: string; message: string }
  | { ok: false; reason: string; message: string }

export interface RunFinishInput {
  outcome: 'completed' | 'aborted' | 'error'
  turns: number
  durationMs: number
  tokensIn: number
  tokensOut: number
  cacheRead: number
  cacheWrite: number
  clientCostUsd: number | null
  tools: RunToolRow[]
}

export interface RunToolLog {
  onToolCall(toolUseId: string, toolName: string, atMs: number): void
  onToolResult(toolUseId: string, result: ToolResultSummary, atMs: number): void
  onReviewOutcome(toolUseId: string, outcome: 'auto' | 'approved' | 'rejected'): void
  rows(nowMs: number): RunToolRow[]
}

/** One tool call of a run, without its content. */
export interface RunToolRow {
  seq: number
  tool_name: string
  ok: boolean
  error_code: string | null
  duration_ms: number
  review_outcome: 'auto' | 'approved' | 'rejected' | null
  edit_count: number | null
  lines_changed: number | null
}
