import type { ChatKey } from '../keys.ts'
import type { SkillPart } from './skill-library.ts'

const skillKey = (name: string, layout = '') => `${name}::${layout}`

/** The skill texts that each chat has loaded, oldest first. They are gone when the application ends. */
export function createChatEphemeralStore() {
  const chats = new Map<ChatKey, Map<string, SkillPart>>()
  /** Loaded before a compaction, so the session may no longer hold their texts. */
  const unseen = new WeakSet<SkillPart>()

  return {
    /** `first` when the agent needs the text: the chat did not have the skill before, or was compacted since. */
    activate(chatKey: ChatKey, name: string, layout: string | undefined, text: string): { first: boolean } {
      const skills = chats.get(chatKey) ?? new Map<string, SkillPart>()
      chats.set(chatKey, skills)
      const key = skillKey(name, layout)
      const known = skills.get(key)
      if (known?.text !== text) {
        // A skill whose text has changed moves to the end, as the newest.
        skills.delete(key)
        skills.set(key, { name, ...(layout && { layout }), text })
      }
      return { first: !known || unseen.delete(known) }
    },

    /** After a compaction, activating a loaded skill returns its text once more. */
    markCompacted(chatKey: ChatKey) {
      for (const skill of chats.get(chatKey)?.values() ?? []) unseen.add(skill)
    },

    deactivate(chatKey: ChatKey, { name, layout }: Pick<SkillPart, 'name' | 'layout'>) {
      chats.get(chatKey)?.delete(skillKey(name, layout))
    },

    list: (chatKey: ChatKey): SkillPart[] => [...(chats.get(chatKey)?.values() ?? [])],
    clear: (chatKey: ChatKey) => void chats.delete(chatKey),
  }
}

export type ChatEphemeralStore = ReturnType<typeof createChatEphemeralStore>
