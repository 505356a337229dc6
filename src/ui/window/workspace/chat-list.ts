import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { ChatGroup } from '../../../shared/chats.ts'
import { ipcTry } from '../../base/ipc-retry.ts'
import { createStore } from '../../base/store.ts'
import { applyLiveChatTitles, type LiveTitles } from './live-titles.ts'
import { reuseUnchanged } from './reuse-unchanged.ts'

/** A working chat reports many changes a second. */
const CHAT_UPDATED_THROTTLE_MS = 600
/** Older than any list, so that every live title shows. */
const BEFORE_ANY_LIST = -1

export interface ChatListState {
  groups: ChatGroup[]
  /** The first answer is there, also when it was a failure. */
  hasArrived: boolean
}

/** The stored chats by project, as the sidebar shows them. */
export function createChatList(bridge: Tesselyn, activeProjectId: () => string) {
  const store = createStore<ChatListState>({ groups: [], hasArrived: false })
  const liveTitles: LiveTitles = new Map()
  let epoch = 0
  let planned: ReturnType<typeof setTimeout> | undefined

  const titled = (groups: ChatGroup[], fetchedEpoch: number): ChatGroup[] =>
    liveTitles.size === 0
      ? groups
      : groups.map((group) => ({ ...group, chats: applyLiveChatTitles(group.chats, liveTitles, fetchedEpoch) }))

  async function refresh(): Promise<ChatGroup[]> {
    const askedAt = epoch
    const answer = titled(await ipcTry(() => bridge.listChatsByProject(activeProjectId()), []), askedAt)
    // While a chat works, the list is read again every moment, and mostly nothing has changed.
    const groups = reuseUnchanged(store.get().groups, answer)
    if (groups !== store.get().groups) store.set({ ...store.get(), groups })
    return groups
  }

  return {
    store,
    refresh,
    /** Many calls within a moment make one refresh. */
    refreshSoon() {
      planned ??= setTimeout(() => {
        planned = undefined
        void refresh()
      }, CHAT_UPDATED_THROTTLE_MS)
    },
    /** Loads the first list. The window opens also when that fails. */
    async load(projectId: string): Promise<void> {
      const askedAt = epoch
      try {
        store.set({ groups: titled(await bridge.listChatsByProject(projectId), askedAt), hasArrived: true })
      } catch (cause) {
        console.warn('[app] failed to load chat history', cause)
        store.set({ ...store.get(), hasArrived: true })
      }
    },
    /** Returns the operation that ends it. */
    followRenames(): () => void {
      const stop = bridge.onChatRenamed(({ chatId, title }) => {
        epoch += 1
        liveTitles.set(chatId, { title, epoch })
        store.set({ ...store.get(), groups: titled(store.get().groups, BEFORE_ANY_LIST) })
      })
      return () => {
        stop()
        clearTimeout(planned)
        planned = undefined
      }
    },
  }
}

export type ChatList = ReturnType<typeof createChatList>

export const chatIdsOf = (groups: readonly ChatGroup[]): Set<string> =>
  new Set(groups.flatMap(({ chats }) => chats.map(({ id }) => id)))

export const titleOf = (groups: readonly ChatGroup[], chatId: string | null): string | undefined =>
  groups.flatMap(({ chats }) => chats).find(({ id }) => id === chatId)?.title
