import type { CanUseTool } from '@anthropic-ai/claude-agent-sdk'
import { MUTATING_TOOL_KINDS, STUDIO_TOOL_NAMES } from '../../../shared/tool-names.ts'
import { PLAN_PARKED_MESSAGE } from '../../prompts/plan-messages.ts'
import { type ActiveRun, allow, deny } from '../core-state.ts'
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
}

/** Decides every call that is not read-only, whoever makes it: the main agent or one of its subagents. */
export const createPermissionCallback =
  ({ choices, gate, planMode }: PermissionCallbackOptions) =>
  ({ run, tools, attachPlanTools }: PermittedRun): CanUseTool =>
  async (name, input, { toolUseID: toolUseId, signal }) => {
    const call = { run, name, input, toolUseId, signal }
    // A proposal ends the turn, so its other calls must not run past it.
    if (planMode.isProposing(run)) return deny(PLAN_PARKED_MESSAGE)
    // The hook before the call has done the same. The runtime of today asks only there.
    if (name === SUBAGENT_RUNTIME_TOOL_NAME) return allow(sanitizeAgentToolInput(input))
    if (!tools.has(name)) return deny(`${name} not allowed in ${run.mode} mode`)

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
        if (typeof input.code === 'string' && writesScriptSource(input.code)) return deny(EXECUTE_SOURCE_WRITE_DENIAL)
    }
    if (!MUTATING_TOOL_KINDS.has(name)) return allow(input)
    const objection = planMode.objection(run.planKey)
    return objection ? deny(objection) : gate.reviewMutatingCall(call)
  }
