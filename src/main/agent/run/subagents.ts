/** The subagents that a run has at work, by the call that asked for them. */
export function createSubagents() {
  const tasks = new Map<string, string>()
  const stopped = new Set<string>()

  return {
    started: (toolUseId: string, taskId: string) => void tasks.set(toolUseId, taskId),
    ended: (toolUseId: string) => void tasks.delete(toolUseId),

    /** False when there is no such subagent any more. */
    async stop(toolUseId: string, stopTask: (taskId: string) => Promise<unknown>): Promise<boolean> {
      const taskId = tasks.get(toolUseId)
      if (taskId === undefined) return false
      tasks.delete(toolUseId)
      stopped.add(toolUseId)
      await stopTask(taskId)
      return true
    },

    /** True once for a call whose subagent the user has stopped: its result is no failure. */
    takeStopped: (toolUseId: string | undefined) => toolUseId !== undefined && stopped.delete(toolUseId),
  }
}

export type Subagents = ReturnType<typeof createSubagents>
