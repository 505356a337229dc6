import type { CanUseTool, PermissionResult } from '@anthropic-ai/claude-agent-sdk'
import { MUTATING_TOOL_KINDS, STUDIO_TOOL_NAMES } from '../../../shared/tool-names.ts'
import { PLAN_PARKED_MESSAGE } from '../../prompts/plan-messages.ts'
import { type ActiveRun, allow, deny, denyFaulty, type ToolCall } from '../core-state.ts'
import { SUBAGENT_RUNTIME_TOOL_NAME, sanitizeAgentToolInput } from '../runtime/subagent-input.ts'
import type { Choices } from './choices.ts'
import { EXECUTE_SOURCE_WRITE_DENIAL, writesScriptSource } from './luau-source-writes.ts'
import type { AttachPlanTools, PlanMode } from './plan-mode.ts'
import type { ReviewGate } from './review-gate.ts'

export interface PermissionCallbackOptions {
  choices: Choices
  gate: ReviewGate
  planMode: PlanMode
}

/** The run whose calls are decided, and what it may do. */
export interface PermittedRun {
  run: ActiveRun
  /** Names of every tool that the run's mode offers. */
  tools: ReadonlySet<string>
  attachPlanTools: AttachPlanTools
  /** A call was refused for a fault of its own. The runtime calls no hook for refused calls. */
  onFaultyCall(name: string, input: ToolCall['input'], agentId?: string): void
}

/** Decides every call that is not read-only, of the main agent and of its subagents. */
export function createPermissionCallback({ choices, gate, planMode }: PermissionCallbackOptions) {
  async function decide(call: ToolCall, { tools, attachPlanTools }: PermittedRun): Promise<PermissionResult> {
    const { run, name, input } = call
    // A proposal ends the turn, so its other calls must not run past it.
    if (planMode.isProposing(run)) return deny(PLAN_PARKED_MESSAGE)
    // Today's runtime asks no permission for subagents. Another version that asks gets the same input here as from the
    // hook before the call.
    if (name === SUBAGENT_RUNTIME_TOOL_NAME) return allow(sanitizeAgentToolInput(input))
    if (!tools.has(name)) return denyFaulty(`${name} not allowed in ${run.mode} mode`)

    switch (name) {
      case STUDIO_TOOL_NAMES.askQuestion:
        return choices.parkAskQuestion(call)
      case STUDIO_TOOL_NAMES.pickAsset:
        return choices.parkAssetPick(call)
      case STUDIO_TOOL_NAMES.enterPlanMode:
        return planMode.parkPlanModeSwitch(call, attachPlanTools)
      case STUDIO_TOOL_NAMES.proposePlan:
        return planMode.parkProposePlan(call)
      case STUDIO_TOOL_NAMES.executeLuau:
        if (typeof input.code === 'string' && writesScriptSource(input.code))
          return denyFaulty(EXECUTE_SOURCE_WRITE_DENIAL)
    }
    if (!MUTATING_TOOL_KINDS.has(name)) return allow(input)
    const objection = planMode.objection(run.planKey)
    return objection ? deny(objection) : gate.reviewMutatingCall(call)
  }

  return (permitted: PermittedRun): CanUseTool =>
    async (name, input, { toolUseID: toolUseId, signal, agentID }) => {
      const decision = await decide({ run: permitted.run, name, input, toolUseId, signal }, permitted)
      if (!('isFaulty' in decision) || decision.behavior !== 'deny') return decision
      permitted.onFaultyCall(name, input, agentID)
      return deny(decision.message)
    }
}
