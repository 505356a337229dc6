/**
 * What the run loop and the modules around it share: the active runs, the Studio link, the events and the queue of
 * place changes. What only one module needs (parked reviews, plan drafts, the Play holder …) lives in that module.
 */

import type { PermissionResult } from '@anthropic-ai/claude-agent-sdk'
import type { AgentEventEnvelope } from '../../shared/agent-events.ts'
import { CALL_STOPPED } from '../../shared/chats.ts'
import { createQueue } from '../../shared/queue.ts'
import type { ReviewEvent } from '../../shared/reviews.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import type { ChatKey, PlanKey, RunId, StudioWindowId } from '../keys.ts'
import type { RunHooks } from '../run-hooks.ts'
import type { StudioClient } from '../studio/client.ts'

/** Runs without a stored chat share one plan, one checklist and one card at a time. */
export const planKeyOf = (chatId?: string | null) => (chatId || '__draft__') as PlanKey

export type StopReason = 'user' | 'disconnect'

export interface ActiveRun {
  readonly id: RunId
  readonly chatId?: string
  readonly chatKey: ChatKey
  readonly planKey: PlanKey
  readonly mode: 'ask' | 'agent'
  /** The Studio window at the run's start. The run's changes never reach another window. */
  readonly windowId: StudioWindowId | null
  /** The user lets everything run unasked; a run without a chat has no stored permission to say so. */
  readonly allowAll: boolean
  /** A development run that goes on while Studio is away. */
  readonly withoutStudio: boolean
  /** Aborted with a `StopReason`. */
  readonly abort: AbortController
}

export const readAbortReason = (run: ActiveRun): StopReason =>
  run.abort.signal.reason === 'disconnect' ? 'disconnect' : 'user'

/** A tool call of the model that may need the user. */
export interface ToolCall {
  run: ActiveRun
  /** With its server's prefix, as in `STUDIO_TOOL_NAMES`. */
  name: string
  input: Record<string, unknown>
  toolUseId: string
  /** Fires when the run is stopped or the current query is cut. */
  signal: AbortSignal
}

export const allow = (input: Record<string, unknown>): PermissionResult => ({ behavior: 'allow', updatedInput: input })
export const deny = (message: string): PermissionResult => ({ behavior: 'deny', message })
/** For what is wrong with the call itself: the same one would be refused again. */
export const denyFaulty = (message: string) => ({ behavior: 'deny', message, isFaulty: true }) as const
/** Also ends the query, so that the model does not go on after a stop. */
export const runStopped = (): PermissionResult => ({ behavior: 'deny', message: CALL_STOPPED, interrupt: true })

export function createCoreState({ hooks }: { hooks?: RunHooks } = {}) {
  const listeners = new Set<(news: AgentEventEnvelope) => void>()

  const state = {
    /** From a run's start until just before its last event. */
    runs: new Map<RunId, ActiveRun>(),
    studio: undefined as StudioClient | undefined,
    snapshot: undefined as AgentSnapshot | undefined,

    runGone: (run: ActiveRun, signal?: AbortSignal) =>
      run.abort.signal.aborted || signal?.aborted === true || state.runs.get(run.id) !== run,

    /** Stops one run, or all. After the loss of Studio, runs that need none go on. Returns whether any was stopped. */
    stop(reason: StopReason, runId?: RunId): boolean {
      const targets = [...state.runs.values()].filter(
        (run) =>
          (runId === undefined || run.id === runId) &&
          !run.abort.signal.aborted &&
          !(reason === 'disconnect' && run.withoutStudio),
      )
      for (const run of targets) run.abort.abort(reason)
      return targets.length > 0
    },

    /**
     * Runs edits of scripts, approvals and undos one at a time, but not the tools that change instances, run Luau or insert
     * assets. A step must never wait for the user.
     */
    queueEdit: createQueue(),

    emitReview(runId: string, event: ReviewEvent) {
      for (const listener of listeners) {
        try {
          listener({ runId, event })
        } catch (cause) {
          console.warn('[agent] event not delivered', { runId, type: event.type, cause })
        }
      }
    },
    onReviewEvent(listener: (news: AgentEventEnvelope) => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },

    /** Accounting can neither fail nor delay a run. */
    account(tell: (hooks: RunHooks) => void) {
      try {
        if (hooks) tell(hooks)
      } catch (cause) {
        console.warn('[agent] accounting failed', cause)
      }
    },
  }
  return state
}

export type CoreState = ReturnType<typeof createCoreState>
