import type { ChatKey } from '../keys.ts'
import { createChatEphemeralStore } from '../skills/chat-skills.ts'
import type { SkillLibrary } from '../skills/skill-library.ts'
import { renderStudioContextBlock } from './place-snapshot.ts'
import { buildSubagentDefinitions, type SubagentsRequest } from './subagents.ts'
import { buildSystemPrompt, type SystemPromptRequest } from './system-prompt.ts'
import { createTurnContextTracker } from './turn-context.ts'

/** All that the model is told beside the user's own words. */
export function createPrompts(library: SkillLibrary) {
  const turns = createTurnContextTracker()
  const skills = createChatEphemeralStore()

  return {
    system: (request: SystemPromptRequest) => buildSystemPrompt(request, library),
    subagents: (request: SubagentsRequest) => buildSubagentDefinitions(request, library),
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
