import type { AgentEvent } from '../../shared/agent-events.ts'
import type { ReviewEvent } from '../../shared/reviews.ts'

/**
 * Collects what the agent said while nobody was listening. The window stores what it shows; when it was closed during
 * a run, the main process stores the rest, so that the answer is in the chat later on.
 */
export function createOrphanTextBuffer() {
  const missed: string[] = []
  let missedAny = false
  let finalText = ''

  return {
    note(event: AgentEvent | ReviewEvent, delivered: boolean): void {
      if (event.type === 'done') finalText = event.finalText
      if (delivered) return
      missedAny = true
      if (event.type === 'assistant-text' && !event.parentToolUseId && event.text.trim()) missed.push(event.text)
    },

    /** The texts that were missed since it was last asked. */
    drain(): string[] {
      if (missedAny && missed.length === 0 && finalText.trim()) missed.push(finalText)
      missedAny = false
      return missed.splice(0)
    },
  }
}
