import type { CanUseTool } from '@anthropic-ai/claude-agent-sdk'
import { AUTO_APPROVED_TOOL_NAMES } from '../../../shared/tool-names.ts'
import type { CallHandler } from '../../tools/tool.ts'
import { textResult } from '../../tools/tool-result.ts'

/**
 * Runs a call only after Orvane has decided about it. Hooks in machine-wide settings for the runtime can answer its
 * question in Orvane's place; the call is then decided here, before it reaches its tool.
 */
export function createPermittedCalls(decide: CanUseTool) {
  const permitted = new Set<string>()

  return {
    /** For the runtime's questions. */
    canUseTool: (async (name, input, call) => {
      const decision = await decide(name, input, call)
      if (decision?.behavior === 'allow') permitted.add(call.toolUseID)
      return decision
    }) satisfies CanUseTool,

    /** Wraps the handler of the tool with this name. */
    guard(name: string, run: CallHandler): CallHandler {
      if (AUTO_APPROVED_TOOL_NAMES.includes(name)) return run
      return async (input, call) => {
        const { toolUseId: toolUseID, signal } = call
        if (permitted.delete(toolUseID)) return run(input, call)
        const decision = await decide(name, input, { toolUseID, signal, requestId: toolUseID })
        if (decision?.behavior === 'allow') return run(decision.updatedInput ?? input, call)
        return { ...textResult(decision?.message ?? ''), isError: true }
      }
    },
  }
}
