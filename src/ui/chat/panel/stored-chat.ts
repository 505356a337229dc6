import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { errorMessage, type Outcome, refuse } from '../../../shared/outcome.ts'
import { createQueue } from '../../../shared/queue.ts'
import { ipcRetry } from '../../shell/ipc-retry.ts'
import { change, createStore } from '../../shell/store.ts'

export interface StoredChatOptions {
  bridge: Pick<Tesselyn, 'createChat'>
  chatId?: string
  /** Where a new chat is filed, and the place it starts in. */
  filing(): Parameters<Tesselyn['createChat']>[0]
  /** Brings along what belongs to the new chat already. */
  moveIn(chatId: string): Promise<void>
  onCreated(chatId: string): void
}

/** The chat as the application keeps it. A new one is made with the first thing that is written into it. */
export function createStoredChat({ bridge, chatId, filing, moveIn, onCreated }: StoredChatOptions) {
  const state = createStore<{ chatId?: string }>({ chatId })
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

  /** Everybody who asks while the chat is being made waits for the same one. */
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
    write: <Answer>(send: (chatId: string) => Promise<Answer>): Promise<Outcome<{ answer: Answer }>> =>
      inOrder(async () => {
        try {
          const id = await ensureChatId()
          return { ok: true, answer: await ipcRetry(() => send(id)) }
        } catch (cause) {
          console.warn('[chat] persist failed', { chatId: state.get().chatId, cause })
          return refuse(errorMessage(cause))
        }
      }),
  }
}

export type StoredChat = ReturnType<typeof createStoredChat>
