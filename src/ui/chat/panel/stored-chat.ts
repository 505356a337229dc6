import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { errorMessage, type Outcome, refuse } from '../../../shared/outcome.ts'
import { createQueue } from '../../../shared/queue.ts'
import { ipcRetry } from '../../base/ipc-retry.ts'
import { change, createStore } from '../../base/store.ts'

export interface StoredChatOptions {
  bridge: Pick<Tesselyn, 'createChat'>
  chatId?: string
  /** Where a new chat is filed, and the place it starts in. */
  filing(): Parameters<Tesselyn['createChat']>[0]
  /** Brings along what belongs to the new chat already. */
  moveIn(chatId: string): Promise<void>
  onCreated(chatId: string): void
}

export interface StoredChatState {
  chatId?: string
  /** A change of the chat is not stored yet. */
  isSaving: boolean
}

/** The chat as the application keeps it. A new one is made with the first thing that is written into it. */
export function createStoredChat({ bridge, chatId, filing, moveIn, onCreated }: StoredChatOptions) {
  const state = createStore<StoredChatState>({ chatId, isSaving: false })
  let writes = 0
  const inOrder = createQueue()
  let creation: Promise<string> | undefined

  async function create(): Promise<string> {
    try {
      const { id } = await ipcRetry(() => bridge.createChat(filing()))
      await moveIn(id)
      change(state, { chatId: id })
      onCreated(id)
      return id
    } finally {
      creation = undefined
    }
  }

  /** All callers who ask while the chat is being created get the same one. */
  async function ensureChatId(): Promise<string> {
    const known = state.get().chatId
    if (known) return known
    creation ??= create()
    return creation
  }

  return {
    state,
    ensureChatId,

    /** Writes go out one after the other, so that a change always finds the row that it is about. */
    async write<Answer>(send: (chatId: string) => Promise<Answer>): Promise<Outcome<{ answer: Answer }>> {
      writes += 1
      change(state, { isSaving: true })
      try {
        return {
          ok: true,
          answer: await inOrder(async () => {
            const id = await ensureChatId()
            return ipcRetry(() => send(id))
          }),
        }
      } catch (cause) {
        console.warn('[chat] persist failed', { chatId: state.get().chatId, cause })
        return refuse(errorMessage(cause))
      } finally {
        writes -= 1
        if (writes === 0) change(state, { isSaving: false })
      }
    },
  }
}

export type StoredChat = ReturnType<typeof createStoredChat>
