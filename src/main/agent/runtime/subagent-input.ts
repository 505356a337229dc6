/** How the model and the runtime's messages call the tool that starts a subagent. */
export const SUBAGENT_RUNTIME_TOOL_NAME = 'Agent'

/** A subagent reports to the turn that waits for it, and works with the run's model in the run's folder. */
export function sanitizeAgentToolInput({
  isolation: _,
  model: __,
  ...input
}: Record<string, unknown>): Record<string, unknown> {
  return { ...input, run_in_background: false }
}
