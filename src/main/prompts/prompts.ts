import type { ChatKey } from '../keys.ts'
import { createChatEphemeralStore } from '../skills/chat-skills.ts'
import { renderStudioContextBlock } from './place-snapshot.ts'
import { buildSubagentDefinitions } from './subagents.ts'
import { buildSystemPrompt } from './system-prompt.ts'
import { createTurnContextTracker } from './turn-context.ts'

/** All that the model is told beside the user's own words. */
export function createPrompts() {
  const turns = createTurnContextTracker()
  const skills = createChatEphemeralStore()

  return {
    system: buildSystemPrompt,
    subagents: buildSubagentDefinitions,
    studio: renderStudioContextBlock,
    turns,
    skills,

    /** Drops what is kept for a deleted chat. */
    forget(chatKey: ChatKey) {
      turns.reset(chatKey)
      skills.clear(chatKey)
    },
  }
}

export type Prompts = ReturnType<typeof createPrompts>
