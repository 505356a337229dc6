import type { ChatKey } from '../agent/core-state.ts'
import type { SkillPart } from '../tools/skill-tool.ts'

const keyOf = (name: string, layout = '') => `${name}::${layout}`

/** The skill texts that each chat has loaded, oldest first. They are gone when the application ends. */
export function createChatSkills() {
  const chats = new Map<ChatKey, Map<string, SkillPart>>()

  return {
    /** `first` when the chat did not have the skill before. */
    activate(chatKey: ChatKey, name: string, layout: string | undefined, text: string): { first: boolean } {
      const skills = chats.get(chatKey) ?? new Map<string, SkillPart>()
      chats.set(chatKey, skills)
      const key = keyOf(name, layout)
      const known = skills.get(key)
      if (known?.text !== text) {
        // A text that changed is the newest.
        skills.delete(key)
        skills.set(key, { name, ...(layout && { layout }), text })
      }
      return { first: !known }
    },

    deactivate(chatKey: ChatKey, { name, layout }: Pick<SkillPart, 'name' | 'layout'>) {
      chats.get(chatKey)?.delete(keyOf(name, layout))
    },

    list: (chatKey: ChatKey): SkillPart[] => [...(chats.get(chatKey)?.values() ?? [])],
    clear: (chatKey: ChatKey) => void chats.delete(chatKey),
  }
}

export type ChatSkills = ReturnType<typeof createChatSkills>
