import type {
  HookCallback,
  Options,
  PostToolBatchHookInput,
  PostToolUseFailureHookInput,
  PostToolUseHookInput,
  PreToolUseHookInput,
  StopHookInput,
  SubagentStopHookInput,
  SyncHookJSONOutput,
} from '@anthropic-ai/claude-agent-sdk'
import { isRecord } from '../../../shared/outside-data.ts'
import { waitForCondition } from '../../../shared/timing.ts'
import { bareToolName } from '../../../shared/tool-names.ts'
import { PLAN_PARKED_MESSAGE } from '../../prompts/plan-messages.ts'
import { NOT_YET } from '../../tools/chat/chat-tools.ts'
import { createChecklistNudge, createRepeatGuard, type RunBudget } from '../checks/run-guards.ts'
import type { VerificationTracker } from '../checks/verification.ts'
import type { Checklists } from '../control/checklists.ts'
import type { PlanMode } from '../control/plan-mode.ts'
import type { PlayOwnership } from '../control/play-ownership.ts'
import type { ActiveRun, CoreState } from '../core-state.ts'
import type { RunReader } from '../runtime/run-reader.ts'
import { SUBAGENT_RUNTIME_TOOL_NAME, sanitizeAgentToolInput } from '../runtime/subagent-input.ts'
import type { RunContext } from './run-context.ts'

export interface TurnHooksOptions extends Pick<RunContext, 'takeFindings' | 'takeSuggested'> {
  state: CoreState
  run: ActiveRun
  reader: Pick<RunReader, 'finalTextFresh' | 'said' | 'hasReported'>
  verification: VerificationTracker
  budget: RunBudget
  planMode: PlanMode
  play: PlayOwnership
  checklists: Checklists
  /** The run only compacts its session: nobody expects an answer. */
  isCompaction?: boolean
}

type ToolHookInput = PreToolUseHookInput | PostToolUseHookInput | PostToolUseFailureHookInput

/** Stands in for the input of a call that the runtime refused: it plays no role there. */
const REFUSED_INPUT = { isRefused: true }
/** The runtime calls a hook while its last messages may still be on their way to the reader. */
const UNTIL_READ = { timeoutMs: 500, intervalMs: 20 }

const GO_ON: SyncHookJSONOutput = {}
const endTurn = (stopReason: string): SyncHookJSONOutput => ({ continue: false, stopReason })
const refuse = (reason: string): SyncHookJSONOutput => ({
  hookSpecificOutput: {
    hookEventName: 'PreToolUse',
    permissionDecision: 'deny',
    permissionDecisionReason: reason,
  },
})
const withInput = (updatedInput: Record<string, unknown>, permissionDecision?: 'allow'): SyncHookJSONOutput => ({
  hookSpecificOutput: { hookEventName: 'PreToolUse', updatedInput, permissionDecision },
})
const sendBack = (reason: string | undefined): SyncHookJSONOutput => (reason ? { decision: 'block', reason } : GO_ON)

const UNFINISHED = {
  main: 'You ended your turn without telling the user anything. If work remains, continue it with tool calls. Otherwise reply now with a short summary in the words the user used: the outcome and anything still unverified.',
  subagent:
    'You ended without a final message. Your final message is the only thing the main agent receives. Finish any remaining work with tool calls, then reply with your full report.',
}

/** Watches the tool calls of one run and the ends of its turns, over all of its queries. */
export function createTurnHooks({
  state,
  run,
  reader,
  verification,
  budget,
  planMode,
  play,
  checklists,
  takeFindings,
  takeSuggested,
  isCompaction = false,
}: TurnHooksOptions) {
  const repeats = createRepeatGuard()
  const nudge = createChecklistNudge()
  /** What the place was like when each call of a message began: a check vouches for nothing that changed since. */
  const verificationStarts = new Map<string, number>()
  let hasEnded = false
  /** Cleared when a turn ends normally: if only a subagent was stuck, the main agent goes on. */
  let whyStuck: string | undefined

  /** A subagent's failures do not count against the main agent. */
  const scopeOf = (agentId?: string) => (agentId ? `${agentId}:` : '')
  const watched = ({ tool_name, tool_input, agent_id }: ToolHookInput) => ({
    tool: bareToolName(tool_name),
    input: isRecord(tool_input) ? tool_input : undefined,
    scope: scopeOf(agent_id),
  })

  function verify(call: ToolHookInput, result: unknown) {
    const { tool, input } = watched(call)
    verification.onToolDone(tool, input, result, verificationStarts.get(call.tool_use_id))
  }

  function endStuck(reason: string): SyncHookJSONOutput {
    hasEnded = true
    whyStuck = reason
    return endTurn(reason)
  }

  function beforeTool(call: PreToolUseHookInput): SyncHookJSONOutput {
    verificationStarts.set(call.tool_use_id, verification.captureRevision())
    const { tool, input, scope } = watched(call)
    // The runtime has accepted a call of this tool.
    repeats.onSuccess(tool, REFUSED_INPUT, scope)
    const verdict = repeats.check(tool, input, scope)
    if (verdict.action === 'deny') return refuse(verdict.reason)
    // Ending the turn alone would still let this call run.
    if (verdict.action === 'stop') return { ...refuse(verdict.reason), ...endStuck(verdict.reason) }
    if (tool === 'activate_skill' && call.agent_id) return withInput({ ...input, for_subagent: true }, 'allow')
    // The runtime asks nobody's permission for a subagent, so this is the only place that sees its start.
    if (call.tool_name !== SUBAGENT_RUNTIME_TOOL_NAME) return GO_ON
    if (planMode.isProposing(run)) return refuse(PLAN_PARKED_MESSAGE)
    return withInput(sanitizeAgentToolInput(input ?? {}))
  }

  function afterFailure(call: PostToolUseFailureHookInput): SyncHookJSONOutput {
    const { tool, input, scope } = watched(call)
    const isPutOff = tool === 'suggest_next_steps' && call.error.includes(NOT_YET)
    if (!isPutOff) repeats.onFailure(tool, input, scope)
    takeFindings(call.tool_use_id)
    verify(call, { isError: true })
    return GO_ON
  }

  function afterTool(call: PostToolUseHookInput): SyncHookJSONOutput {
    const { tool, input, scope } = watched(call)
    const { tool_response: response, tool_use_id: toolUseId } = call
    const result = { content: response, structuredContent: takeFindings(toolUseId) }
    repeats.onSuccess(tool, input, scope)
    if (toolUseId) state.emitReview(run.id, { type: 'tool-settled', toolUseId })
    verify(call, result)
    if (tool === 'start_stop_play' && input?.is_start === false) play.released(run)
    if (call.agent_id) return GO_ON

    if (tool === 'suggest_next_steps') {
      if (takeSuggested() && reader.finalTextFresh) {
        hasEnded = true
        return endTurn('next steps shown')
      }
    } else {
      reader.finalTextFresh = false
    }
    const reminders = [nudge.onToolDone(tool, checklists.items(run.planKey)), budget.onToolDone(tool, input)].filter(
      Boolean,
    )
    if (reminders.length === 0) return GO_ON
    return { hookSpecificOutput: { hookEventName: 'PostToolUse', additionalContext: reminders.join('\n') } }
  }

  /**
   * After all calls of a message. Those that the runtime has refused itself never began: unknown tools, and calls that
   * were cut off at the model's token limit.
   */
  function afterCalls({ tool_calls: calls, agent_id }: PostToolBatchHookInput): SyncHookJSONOutput {
    const refused = calls.filter(({ tool_use_id }) => !verificationStarts.delete(tool_use_id))
    const reasons: string[] = []
    for (const tool of new Set(refused.map(({ tool_name }) => bareToolName(tool_name)))) {
      const verdict = repeats.check(tool, REFUSED_INPUT, scopeOf(agent_id))
      if (verdict.action === 'stop') return endStuck(verdict.reason)
      if (verdict.action === 'deny') reasons.push(verdict.reason)
      else repeats.onFailure(tool, REFUSED_INPUT, scopeOf(agent_id))
    }
    if (reasons.length === 0) return GO_ON
    return { hookSpecificOutput: { hookEventName: 'PostToolBatch', additionalContext: reasons.join('\n') } }
  }

  /** Sends a turn back once when it ended in silence or with a check still owed. */
  async function turnEnds({ stop_hook_active }: StopHookInput): Promise<SyncHookJSONOutput> {
    whyStuck = undefined
    if (stop_hook_active || isCompaction || planMode.isProposing(run) || run.abort.signal.aborted) return GO_ON
    if (!(await waitForCondition(() => reader.said === 'last', UNTIL_READ))) return sendBack(UNFINISHED.main)
    return sendBack(verification.demandVerification(budget.stats().elapsedMs))
  }

  async function subagentEnds({ stop_hook_active, agent_id }: SubagentStopHookInput): Promise<SyncHookJSONOutput> {
    if (stop_hook_active || run.abort.signal.aborted) return GO_ON
    return (await waitForCondition(() => reader.hasReported(agent_id), UNTIL_READ))
      ? GO_ON
      : sendBack(UNFINISHED.subagent)
  }

  const onEvent: HookCallback = async (event) => {
    switch (event.hook_event_name) {
      case 'PreToolUse':
        return beforeTool(event)
      case 'PostToolUse':
        return afterTool(event)
      case 'PostToolUseFailure':
        return afterFailure(event)
      case 'PostToolBatch':
        return afterCalls(event)
      case 'Stop':
        return turnEnds(event)
      case 'SubagentStop':
        return subagentEnds(event)
      default:
        return GO_ON
    }
  }
  const matcher = [{ hooks: [onEvent] }]

  return {
    hooks: {
      PreToolUse: matcher,
      PostToolUse: matcher,
      PostToolUseFailure: matcher,
      PostToolBatch: matcher,
      Stop: matcher,
      SubagentStop: matcher,
    } satisfies Options['hooks'],
    /** For calls that were refused before they ran, for which the runtime calls no hook. */
    onFaultyCall: (name: string, input: Record<string, unknown>, agentId?: string) =>
      repeats.onFailure(bareToolName(name), input, scopeOf(agentId)),
    /** A hook has ended a turn on purpose. */
    endedTurn: () => hasEnded,
    /** The turn was ended because the agent repeated a failing call. The runtime does not report this. */
    whyStuck: () => whyStuck,
  }
}
