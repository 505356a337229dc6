import { randomUUID } from 'node:crypto'
import {
  type AppendMessageRequest,
  type ChatMessage,
  type ChatRecord,
  type LeftByUndo,
  NEW_CHAT_TITLE,
  type PlanDocumentPatch,
  RUN_STOPPED,
  UNCONNECTED_ID,
  UNCONNECTED_NAME,
  type UntoldChanges,
} from '../../shared/chats.ts'
import { isRecord } from '../../shared/outside-data.ts'
import type { PlanStepStatus } from '../../shared/plans.ts'
import { cutHead } from '../../shared/text.ts'
import type { StoreFolder } from '../stores/json-store.ts'
import { createListStore } from '../stores/list-store.ts'
import { hasVisibleMessages } from './chat-summaries.ts'
import { provisionalChatTitle } from './chat-titles.ts'

const TITLE_MAX = 80
/** An id that the page gave a message; with it the page can send again what may have arrived. */
const CLIENT_ID_RE = /^[A-Za-z0-9_-]{6,80}$/
/** A chat that ends with one of these was cut off in the middle of a run. */
const IN_FLIGHT_ROLES = new Set(['user', 'tool-call', 'tool-result', 'thinking'])
/** These follow a run that is over. */
const AFTER_RUN_ROLES = new Set(['system', 'error', 'plan-mode'])

interface ChatStoreOptions extends StoreFolder {
  onFailing?(isFailing: boolean): void
  now?: () => number
}

/** Every chat of the user with all its messages. A record that was handed out never changes. */
export function createChatStore({ dataFolder, onHeld, onFailing, now = Date.now }: ChatStoreOptions) {
  const store = createListStore<ChatRecord>({
    dataFolder,
    fileName: 'chat-history.json',
    field: 'chats',
    readItem: readChat,
    onLoad: (chats) => chats.filter(hasVisibleMessages).map(markInterrupted).map(closePendingPlans),
    joinMs: 400,
    onHeld,
    onFailing,
    log: {
      unread: '[chatStore] failed to read store, starting empty:',
      unwritten: '[chatStore] failed to write store:',
    },
  })

  const changeMessage = (chatId: string, messageId: string, edit: (message: ChatMessage) => ChatMessage) =>
    store.changeOne(chatId, (chat) => {
      const messages = chat.messages.map((message) => (message.id === messageId ? edit(message) : message))
      return messages.every((message, at) => message === chat.messages[at]) ? chat : { ...chat, messages }
    })

  return {
    list: store.load,
    flush: store.flush,
    isFailing: store.isFailing,
    get: store.get,
    delete: store.delete,
    changeAll: store.changeAll,

    create: (given: { projectId?: string; projectName?: string; placeKey?: string; placeName?: string }) =>
      store.change((chats, save) => {
        const createdAt = now()
        const chat: ChatRecord = {
          id: randomUUID(),
          projectId: given.projectId || UNCONNECTED_ID,
          projectName: given.projectName || given.projectId || UNCONNECTED_NAME,
          title: NEW_CHAT_TITLE,
          placeKey: given.placeKey || undefined,
          placeName: given.placeName || undefined,
          createdAt,
          updatedAt: createdAt,
          messages: [],
        }
        save([chat, ...chats])
        return chat
      }),

    /** The same client id again adds nothing and answers the chat as it was with that message. */
    appendMessage: ({ chatId, clientId, placeKey, placeName, role, text, ...extras }: AppendMessageRequest) =>
      store.change((chats, save) => {
        const chat = chats.find(({ id }) => id === chatId)
        if (!chat) return undefined
        const ownId = typeof clientId === 'string' && CLIENT_ID_RE.test(clientId) ? clientId : undefined
        const stored = ownId ? chat.messages.findIndex(({ id }) => id === ownId) : -1
        if (stored >= 0) return { ...chat, messages: chat.messages.slice(0, stored + 1) }

        const own = { id: ownId ?? randomUUID(), role, text, createdAt: now(), chainUuid: undefined }
        // The page may send a whole stored row again; the store's own fields override its values.
        const message: ChatMessage = { ...extras, ...own }
        const next = { ...chat, updatedAt: message.createdAt, messages: [...chat.messages, message] }
        if (role === 'user') {
          if (chat.title === NEW_CHAT_TITLE) next.title = provisionalChatTitle(text)
          if (placeKey) {
            next.placeKey = placeKey
            next.placeName = placeName || chat.placeName
          }
        }
        save([next, ...chats.filter((other) => other !== chat)])
        return next
      }),

    setAgentSessionId: (chatId: string, sessionId: string | null, agentResumeAt?: string) =>
      store.changeOne(chatId, (chat) => {
        const agentSessionId = sessionId?.trim() || undefined
        const { agentSessions = [] } = chat
        const isNew = agentSessionId !== undefined && !agentSessions.includes(agentSessionId)
        return {
          ...chat,
          agentSessionId,
          agentResumeAt,
          ...(isNew && { agentSessions: [...agentSessions, agentSessionId] }),
        }
      }),

    /** Adds to what the agent has yet to learn. */
    noteUntoldChanges: (chatId: string, changes: UntoldChanges) =>
      store.changeOne(chatId, (chat) => ({ ...chat, untoldChanges: [...(chat.untoldChanges ?? []), changes] })),

    /** The agent has learned everything, with the message that began this run. */
    markChangesTold: (chatId: string, runId: string) =>
      store.changeOne(chatId, ({ untoldChanges: toldChanges, ...chat }) => {
        const message = chat.messages.find((one) => one.runId === runId) ?? chat.messages.at(-1)
        return { ...chat, messages: chat.messages.map((one) => (one === message ? { ...one, toldChanges } : one)) }
      }),

    setMessageChainUuid: (chatId: string, messageId: string, chainUuid: string) =>
      changeMessage(chatId, messageId, (message) => ({ ...message, chainUuid })),

    setPlanStatuses: (chatId: string, messageId: string, planStatuses: PlanStepStatus[]) =>
      changeMessage(chatId, messageId, (message) => ({ ...message, planStatuses })),

    setPlanDocument: (chatId: string, messageId: string, partial: PlanDocumentPatch) =>
      changeMessage(chatId, messageId, (message) => ({
        ...message,
        ...Object.fromEntries(Object.entries(partial).filter(([, value]) => value !== undefined)),
        text: partial.planSummary ?? message.planSummary ?? message.text,
      })),

    setMessageDurationMs: (chatId: string, messageId: string, durationMs: number) =>
      changeMessage(chatId, messageId, (message) =>
        message.durationMs === durationMs ? message : { ...message, durationMs },
      ),

    /**
     * Drops a message and all after it. The agent's session goes too, for it still remembers them. `lasting` are the
     * dropped calls whose changes an undo has left, or may have left, in the place.
     */
    truncateFrom: (chatId: string, messageId: string, lasting: LeftByUndo = {}) =>
      store.changeOne(chatId, (chat) => {
        const at = chat.messages.findIndex(({ id }) => id === messageId)
        if (at < 0) return chat
        const dropped = chat.messages.slice(at)
        const isDropped = (runId?: string) => runId !== undefined && dropped.some((message) => message.runId === runId)
        const untoldChanges = [...dropped.flatMap(({ toldChanges = [] }) => toldChanges), ...(chat.untoldChanges ?? [])]
          .filter(({ runId }) => !isDropped(runId))
          .concat(Object.values(lasting).some(({ length }) => length > 0) ? lasting : [])
        const messages = chat.messages.slice(0, at)
        return { ...chat, messages, untoldChanges, agentSessionId: undefined, updatedAt: now() }
      }),

    rename: (chatId: string, title: string) => store.changeOne(chatId, (chat) => withTitle(chat, title)),

    /** Renames the chat if it still has the given title, and answers nothing if not. */
    renameFrom: (chatId: string, oldTitle: string, title: string) =>
      store.changeOne(chatId, (chat) => (chat.title === oldTitle ? withTitle(chat, title) : undefined)),

    setUnread: (chatId: string, unread: boolean) =>
      store.changeOne(chatId, (chat) =>
        (chat.unread ?? false) === unread ? chat : { ...chat, unread: unread || undefined },
      ),

    async moveChat(chatId: string, projectId: string, projectName: string): Promise<boolean> {
      if (!projectId) return false
      const moved = await store.changeOne(chatId, (chat) => ({
        ...chat,
        projectId,
        projectName: projectId === UNCONNECTED_ID ? UNCONNECTED_NAME : projectName.trim() || chat.projectName,
      }))
      return moved !== undefined
    },

    /** Chats of a place under its old keys get the new one. */
    rekeyPlace: (fromKeys: readonly string[], placeKey: string, placeName?: string): Promise<number> =>
      store.changeAll((chat) =>
        chat.placeKey && chat.placeKey !== placeKey && fromKeys.includes(chat.placeKey)
          ? { ...chat, placeKey, placeName: placeName || chat.placeName }
          : chat,
      ),

    async renameProject(projectId: string, projectName: string): Promise<number> {
      const name = projectName.trim()
      if (!name || !projectId || projectId === UNCONNECTED_ID) return 0
      return store.changeAll((chat) =>
        chat.projectId === projectId && chat.projectName !== name ? { ...chat, projectName: name } : chat,
      )
    },

    async rekeyProject(fromProjectIds: string[], toProjectId: string, projectName: string): Promise<number> {
      const target = toProjectId.trim()
      const name = projectName.trim()
      if (!target || !name) return 0
      const sources = new Set(fromProjectIds.map((id) => id.trim()))
      for (const id of ['', UNCONNECTED_ID, target]) sources.delete(id)
      return store.changeAll((chat) =>
        sources.has(chat.projectId)
          ? { ...chat, projectId: target, projectName: target === UNCONNECTED_ID ? UNCONNECTED_NAME : name }
          : chat,
      )
    },
  }
}

export type ChatStore = ReturnType<typeof createChatStore>

/** Nothing in the window could show a message that lacks one of these. */
const isMessage = (value: unknown): value is ChatMessage =>
  isRecord(value) &&
  typeof value.role === 'string' &&
  typeof value.text === 'string' &&
  Number.isFinite(value.createdAt)

function readChat(entry: unknown, leftOut: () => void): ChatRecord | undefined {
  if (!isRecord(entry) || typeof entry.id !== 'string' || !Array.isArray(entry.messages)) return undefined
  const messages = entry.messages.filter(isMessage)
  if (messages.length < entry.messages.length) leftOut()
  const text = (value: unknown, otherwise: string) => (typeof value === 'string' ? value : otherwise)
  return {
    ...entry,
    id: entry.id,
    projectId: text(entry.projectId, UNCONNECTED_ID),
    projectName: text(entry.projectName, UNCONNECTED_NAME),
    title: text(entry.title, NEW_CHAT_TITLE),
    createdAt: Number(entry.createdAt) || 0,
    updatedAt: Number(entry.updatedAt) || 0,
    messages,
  }
}

function withTitle(chat: ChatRecord, title: string): ChatRecord {
  const trimmed = title.trim()
  if (!trimmed) return chat
  return { ...chat, title: trimmed.length > TITLE_MAX ? `${cutHead(trimmed, TITLE_MAX)}…` : trimmed }
}

/** A run that a quit or a crash cut off ends with a visible stop. */
function markInterrupted(chat: ChatRecord): ChatRecord {
  const last = chat.messages.at(-1)
  const opening = chat.messages.findLast(
    ({ role, midRun, runId }) =>
      (role === 'user' && !midRun) || (runId && (role === 'compaction' || role === 'continuation')),
  )
  // A run that came to its end has left its chain entry, whatever its last row is.
  if (!last || opening?.chainUuid) return chat
  // Older messages name no run and have no chain entry; only their last row tells.
  const isCutOff = opening?.runId ? !AFTER_RUN_ROLES.has(last.role) : IN_FLIGHT_ROLES.has(last.role)
  if (!isCutOff) return chat
  const { createdAt } = last
  return { ...chat, messages: [...chat.messages, { id: randomUUID(), role: 'system', text: RUN_STOPPED, createdAt }] }
}

/** A plan can be built only while the application that proposed it runs. */
function closePendingPlans(chat: ChatRecord): ChatRecord {
  const isPending = ({ planStatus }: ChatMessage) => planStatus === 'pending'
  if (!chat.messages.some(isPending)) return chat
  return {
    ...chat,
    messages: chat.messages.map((one) => (isPending(one) ? { ...one, planStatus: 'unanswered' } : one)),
  }
}
