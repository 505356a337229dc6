import type { ChatKey } from '../keys.ts'

const MAX_CHATS = 50

/** Makes one value for each chat and keeps it. Beyond `MAX_CHATS`, the value that was made first is dropped. */
export function createPerChat<Thing>(make: () => Thing) {
  const things = new Map<ChatKey, Thing>()
  return (chatKey: ChatKey): Thing => {
    const known = things.get(chatKey)
    if (known) return known
    const [oldest] = things.keys()
    if (oldest !== undefined && things.size >= MAX_CHATS) things.delete(oldest)
    const thing = make()
    things.set(chatKey, thing)
    return thing
  }
}
