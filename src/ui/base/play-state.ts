/*
 * Works out whether the game runs, either from Studio's reported state or from a chat's log. The
 * log is walked once from the oldest row, and each call waits under its id until its result
 * arrives.
 */
import type { StudioState } from '../../shared/studio.ts'

/** Whether Studio runs the game. */
export function isStudioPlayMode(state?: Pick<StudioState, 'mode' | 'availableDataModels'> | null): boolean {
  if (!state) return false
  if (state.availableDataModels.some((name) => /^(server|client)$/i.test(name))) return true
  return state.mode.toLowerCase().includes('play')
}

interface PlayRow {
  kind: string
  text: string
  toolUseId?: string
  toolInput?: unknown
  toolError?: boolean
  parentToolUseId?: string
}

/** Whether the chat's own agent put Studio into Play and did not take it out again. */
export function deriveInPlayFromLog(rows: readonly PlayRow[]): boolean {
  const asked = new Map<string, boolean>()
  let inPlay = false
  for (const { kind, text, toolUseId, toolInput, toolError, parentToolUseId } of rows) {
    if (parentToolUseId || !toolUseId) continue
    if (kind === 'tool-call' && text === 'start_stop_play') {
      // Only a true `is_start` is a start; a missing input or field counts as a stop.
      asked.set(toolUseId, (toolInput as { is_start?: unknown } | undefined)?.is_start === true)
    } else if (kind === 'tool-result') {
      const start = asked.get(toolUseId)
      // Compared with undefined because false is a stop that awaits its result.
      if (start === undefined) continue
      asked.delete(toolUseId)
      // A call that failed leaves the state as the last successful one set it.
      if (!toolError) inPlay = start
    }
  }
  return inPlay
}
