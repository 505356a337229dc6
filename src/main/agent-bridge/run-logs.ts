import { createHash } from 'node:crypto'
import type { AgentEvent, RunMeter } from '../../shared/agent-events.ts'
import type { ReviewEvent } from '../../shared/reviews.ts'
import { bareToolName } from '../../shared/tool-names.ts'
import type { RunHooks } from '../run-hooks.ts'
import { classifyRunError } from '../stack/runs/error-classes.ts'
import type { RunFinishInput } from '../stack/runs/run-records.ts'
import { createRunToolLog, type RunToolLog, runFinishedFlags } from '../stack/runs/run-tool-log.ts'
import type { getStack } from '../stack/stack.ts'
import type { UsageStatsStore } from '../stores/usage-store.ts'

/** A run that has started and is not finished yet. */
export interface OpenRun {
  runId: string
  model: string
  mode: 'ask' | 'agent'
  chatId?: string
  /** The backend's own id of a metered run. */
  billingRunId?: string
  providerKind?: 'openrouter' | 'gateway'
}

export interface RunSummary {
  outcome: RunFinishInput['outcome']
  meter: RunMeter | null
  turns: number
  durationMs: number
  /** How long its cards have waited for the user. */
  pausedMs: number
}

export interface RunLogsOptions {
  usage: Pick<UsageStatsStore, 'record'>
  stack: typeof getStack
}

/** Keeps account of the runs: on this machine, for the user's statistics, and at the backend for those it meters. */
export function createRunLogs({ usage, stack }: RunLogsOptions) {
  const open = new Map<string, OpenRun & { log: RunToolLog; errorKind?: string }>()
  /** The finish reports that are on their way to the backend. */
  const reports = new Set<Promise<void>>()
  /** The kind of each waiting review, by tool-use id. */
  const pendingReviewKinds = new Map<string, string>()
  const logOf = (runId: string) => open.get(runId)?.log

  const hooks: RunHooks = {
    onToolCall(runId, toolUseId, name, atMs) {
      usage.record({ tool: bareToolName(name) })
      logOf(runId)?.onToolCall(toolUseId, name, atMs)
    },
    onToolResult(runId, toolUseId, result, atMs) {
      const { ok, linesRead, diffStat } = result
      if (ok && linesRead) usage.record({ linesRead })
      if (ok && diffStat) usage.record({ linesAdded: diffStat.added, linesRemoved: diffStat.removed, scriptEdits: 1 })
      logOf(runId)?.onToolResult(toolUseId, result, atMs)
    },
    onReviewOutcome(runId, toolUseId, outcome) {
      logOf(runId)?.onReviewOutcome(toolUseId, outcome)
    },
    onShapeEvent(kind, extra) {
      if (kind === 'playtest_started' || kind === 'playtest_ran') usage.record({ playtests: 1 })
      const telemetry = stack()?.telemetry
      if (kind === 'playtest_started') telemetry?.capturePlaytestStarted()
      else if (kind === 'playtest_stopped') telemetry?.capturePlaytestStopped()
      else if (extra) telemetry?.captureSkillActivated(extra)
    },
  }

  return {
    hooks,

    open(run: OpenRun, hasImages: boolean) {
      open.set(run.runId, { ...run, log: createRunToolLog() })
      stack()?.telemetry.captureRunStarted({ mode: run.mode, model: run.model, has_images: hasImages })
    },

    /** Reports cards by their kind only, and failures as a text without secrets and paths. */
    note(runId: string, event: AgentEvent | ReviewEvent) {
      const { telemetry } = stack() ?? {}
      if (event.type === 'error') {
        const run = open.get(runId)
        if (run) run.errorKind = classifyRunError(event.message)
        telemetry?.captureError('agent_run_error', { name: 'AgentRunError', message: event.message })
      } else if (event.type === 'review-requested') {
        pendingReviewKinds.set(event.toolUseID, event.review.kind)
        telemetry?.captureReviewRequested({ kind: event.review.kind })
      } else if (event.type === 'review-resolved') {
        const kind = pendingReviewKinds.get(event.toolUseID) ?? 'unknown'
        pendingReviewKinds.delete(event.toolUseID)
        telemetry?.captureReviewResolved({ kind, outcome: event.outcome })
      }
    },

    list: (): OpenRun[] => [...open.values()],

    /** Records and reports the run's end. A second call for the same run does nothing. */
    finishRun(runId: string, { outcome, meter, turns, durationMs, pausedMs }: RunSummary): void {
      const run = open.get(runId)
      if (!run) return
      open.delete(runId)
      const { model, chatId, billingRunId, providerKind = 'openrouter', log, errorKind } = run
      const tools = log.rows(Date.now())
      const { input, output, cacheRead, cacheCreation } = meter?.tokens ?? NO_TOKENS
      const dollars = meter?.dollarsAuthoritative ?? null
      if (outcome === 'completed') usage.record({ runs: 1, activeMs: Math.max(0, durationMs - pausedMs), model })

      const { telemetry, runs } = stack() ?? {}
      telemetry?.captureRunFinished({
        outcome,
        duration_ms: durationMs,
        turns,
        ...runFinishedFlags(tools),
        error_kind: errorKind,
      })
      telemetry?.captureAiGeneration({
        traceId: billingRunId ?? runId,
        sessionHash: chatId ? createHash('sha256').update(chatId).digest('hex') : null,
        model,
        inputTokens: input,
        outputTokens: output,
        cacheReadTokens: cacheRead,
        cacheCreationTokens: cacheCreation,
        totalCostUsd: dollars,
        latencySeconds: durationMs / 1000,
        isError: outcome !== 'completed',
        provider: providerKind,
      })
      if (!billingRunId || !runs) return
      const report = runs.finish(billingRunId, {
        outcome,
        turns,
        durationMs,
        tokensIn: input,
        tokensOut: output,
        cacheRead,
        cacheWrite: cacheCreation,
        clientCostUsd: dollars,
        tools,
      })
      reports.add(report)
      void report.finally(() => reports.delete(report))
    },

    /** Settles when the backend knows of every finished run. */
    async reported() {
      await Promise.all(reports)
    },
  }
}

export type RunLogs = ReturnType<typeof createRunLogs>

const NO_TOKENS = { input: 0, output: 0, cacheRead: 0, cacheCreation: 0 }
