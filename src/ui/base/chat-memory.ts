import { isFilledText, isRecord } from '../../shared/outside-data.ts'
import { readPrefRecord, writePref } from './prefs.ts'
import { sameItems } from './same-items.ts'

/** A value for each of the latest chats, kept across restarts. */
interface ChatMemory<Value> {
  /** Keys, the one written last at the end. */
  order: string[]
  values: Map<string, Value>
}

interface ChatMemoryOptions<Value> {
  prefKey: string
  /** The field of the stored record that holds the values. */
  field: string
  /** How many chats are remembered. */
  limit: number
  /** The stored value, or nothing when it is none. */
  parse: (stored: unknown) => Value | undefined
  /** Whether the value needs no entry. The chat is then dropped from the memory. */
  isEmpty: (value: Value) => boolean
}

function createChatMemory<Value>({ prefKey, field, limit, parse, isEmpty }: ChatMemoryOptions<Value>) {
  function read(): ChatMemory<Value> {
    const stored = readPrefRecord(prefKey)
    const values = new Map<string, Value>()
    for (const [key, value] of Object.entries(isRecord(stored[field]) ? stored[field] : {})) {
      const parsed = parse(value)
      if (parsed !== undefined) values.set(key, parsed)
    }
    const order = Array.isArray(stored.order) ? stored.order.filter((key) => typeof key === 'string') : []
    return { order, values }
  }

  const write = ({ order, values }: ChatMemory<Value>) =>
    writePref(prefKey, { order, [field]: Object.fromEntries(values) })

  const without = (order: string[], key: string) => order.filter((other) => other !== key)

  function forget(key: string): void {
    const { order, values } = read()
    if (values.delete(key)) write({ order: without(order, key), values })
  }

  return {
    read,
    forget,
    get: (key: string): Value | undefined => read().values.get(key),
    set(key: string, value: Value): void {
      if (isEmpty(value)) {
        forget(key)
        return
      }
      const { order, values } = read()
      values.set(key, value)
      const latest = [...without(order, key), key]
      for (const forgotten of latest.splice(0, latest.length - limit)) values.delete(forgotten)
      write({ order: latest, values })
    },
    /** Moves the chat's value, if it has one, to another chat. */
    move(from: string, to: string): void {
      if (from === to) return
      const { order, values } = read()
      const value = values.get(from)
      values.delete(from)
      const rest = without(order, from)
      const moves = value !== undefined && !isEmpty(value)
      if (moves) values.set(to, value)
      write({ order: moves ? [...without(rest, to), to] : rest, values })
    },
  }
}

/** Stands for the new chat, which has no id before its first message. */
const NEW_CHAT_DRAFT_KEY = '__new__'
type ChatId = string | null | undefined
const keyOf = (chatId: ChatId) => chatId || NEW_CHAT_DRAFT_KEY

const drafts = createChatMemory<string>({
  prefKey: 'composerDrafts',
  field: 'drafts',
  limit: 30,
  parse: (stored) => (typeof stored === 'string' ? stored : undefined),
  isEmpty: (text) => text === '',
})

export const readComposerDraft = (chatId: ChatId): string => drafts.get(keyOf(chatId)) ?? ''
export const writeComposerDraft = (chatId: ChatId, text: string): void => drafts.set(keyOf(chatId), text)
export const moveComposerDraft = (from: ChatId, to: ChatId): void => drafts.move(keyOf(from), keyOf(to))

const unfinishedMessages = createChatMemory<string[]>({
  prefKey: 'unfinishedMessages',
  field: 'messages',
  limit: 30,
  parse: (stored) => (Array.isArray(stored) ? stored.filter(isFilledText) : undefined),
  isEmpty: (texts) => texts.length === 0,
})

const MAX_UNFINISHED = 10

/** What stood in the composer until an earlier prompt took its place, the newest first. */
export const readUnfinishedMessages = (chatId: ChatId): string[] => unfinishedMessages.get(keyOf(chatId)) ?? []
export const writeUnfinishedMessages = (chatId: ChatId, texts: readonly string[]): void =>
  unfinishedMessages.set(keyOf(chatId), texts.slice(0, MAX_UNFINISHED))

const answeringDrafts = createChatMemory<boolean>({
  prefKey: 'answeringDrafts',
  field: 'answering',
  limit: 30,
  parse: (stored) => (typeof stored === 'boolean' ? stored : undefined),
  isEmpty: (isAnswer) => !isAnswer,
})

/** Whether the user began the draft while questions of the agent waited for him. */
export const readIsAnswer = (chatId: ChatId): boolean => answeringDrafts.get(keyOf(chatId)) ?? false
export const writeIsAnswer = (chatId: ChatId, isAnswer: boolean): void => answeringDrafts.set(keyOf(chatId), isAnswer)

/** The user's answers to the questions of a card, each under the id of its question. */
export interface QuestionAnswers {
  /** The chosen options. */
  selections: Readonly<Record<string, readonly string[] | undefined>>
  /** Typed answers. They stay while another option is chosen. */
  typed: Readonly<Record<string, string | undefined>>
}

/** A chat has one card at a time. */
interface UnsentAnswers extends QuestionAnswers {
  cardId: string
}

const isUnsentAnswers = (value: unknown): value is UnsentAnswers =>
  isRecord(value) && isFilledText(value.cardId) && isRecord(value.selections) && isRecord(value.typed)

const unsentAnswers = createChatMemory<UnsentAnswers>({
  prefKey: 'unsentAnswers',
  field: 'answers',
  limit: 30,
  parse: (stored) => (isUnsentAnswers(stored) ? stored : undefined),
  isEmpty: ({ selections, typed }) => [selections, typed].flatMap(Object.values).every((given) => !given?.length),
})

export const readUnsentAnswers = (chatId: ChatId): UnsentAnswers | undefined => unsentAnswers.get(keyOf(chatId))
export const writeUnsentAnswers = (chatId: ChatId, { cardId, selections, typed }: UnsentAnswers): void =>
  unsentAnswers.set(keyOf(chatId), { cardId, selections, typed })
export const forgetUnsentAnswers = (chatId: ChatId): void => unsentAnswers.forget(keyOf(chatId))

/** Returns the typed answers, and forgets them together with the chosen options. */
export function takeTypedAnswers(chatId: ChatId): string[] {
  const { typed = {} } = readUnsentAnswers(chatId) ?? {}
  forgetUnsentAnswers(chatId)
  return Object.values(typed).flatMap((text) => (text?.trim() ? text : []))
}

const expandedChecklists = createChatMemory<boolean>({
  prefKey: 'checklistExpanded',
  field: 'expanded',
  limit: 50,
  parse: (stored) => (typeof stored === 'boolean' ? stored : undefined),
  isEmpty: (expanded) => !expanded,
})

export const readChecklistExpanded = (chatId: ChatId): boolean => expandedChecklists.get(keyOf(chatId)) ?? false
export const writeChecklistExpanded = (chatId: ChatId, expanded: boolean): void =>
  expandedChecklists.set(keyOf(chatId), expanded)

const queues = createChatMemory<string[]>({
  prefKey: 'queuedMessages',
  field: 'queues',
  limit: 30,
  parse: (stored) => (Array.isArray(stored) ? stored.filter((text) => text === '' || isFilledText(text)) : undefined),
  isEmpty: (texts) => texts.length === 0,
})

const queuedImageCounts = createChatMemory<number[]>({
  prefKey: 'queuedImageCounts',
  field: 'counts',
  limit: 30,
  parse: (stored) => (Array.isArray(stored) && stored.every(Number.isInteger) ? stored : undefined),
  isEmpty: (counts) => counts.length === 0,
})

/** An empty text is a message of images only. */
export const readQueuedMessages = (chatId: ChatId): string[] =>
  ((chatId && queues.get(chatId)) || []).filter((text, i) => text || readQueuedImageCounts(chatId)[i])

/** How many images each queued message had, in the same order. The images themselves are too large to be kept here. */
export const readQueuedImageCounts = (chatId: ChatId): number[] => (chatId && queuedImageCounts.get(chatId)) || []

export function writeQueuedMessages(
  chatId: ChatId,
  texts: readonly string[],
  imageCounts: readonly number[] = [],
): void {
  if (!chatId) return
  if (!sameItems(readQueuedMessages(chatId), texts)) queues.set(chatId, [...texts])
  const counts = imageCounts.some(Boolean) ? imageCounts : []
  if (!sameItems(readQueuedImageCounts(chatId), counts)) queuedImageCounts.set(chatId, [...counts])
}

/** A text of the user on its way between the composer and the stored chat. */
export interface OutgoingText {
  /** The id of its row in the chat. */
  id: string
  text: string
  /** Missing while the chat is being made. */
  chatId?: string
  /**
   * "in" on its way into the chat, "out" on its way back to the user, "returned" when the user has it and only its row
   * is still on the way out.
   */
  way: 'in' | 'out' | 'returned'
  /** For a queued message that was handed to the agent: how many messages of the stored queue stand before it. */
  behind?: number
}

const isOutgoingText = (value: unknown): value is OutgoingText =>
  isRecord(value) && typeof value.id === 'string' && typeof value.text === 'string'

const outgoing = createChatMemory<OutgoingText[]>({
  prefKey: 'outgoingTexts',
  field: 'texts',
  limit: 30,
  parse: (stored) => (Array.isArray(stored) ? stored.filter(isOutgoingText) : undefined),
  isEmpty: (texts) => texts.length === 0,
})

export const readOutgoingTexts = (chatId: ChatId): OutgoingText[] => outgoing.get(keyOf(chatId)) ?? []
export const writeOutgoingTexts = (chatId: ChatId, texts: OutgoingText[]): void => outgoing.set(keyOf(chatId), texts)

/** The key under which a new chat remembers its texts until it has an id. */
export const newChatKey = (id: string): string => `new-${id}`
export const isNewChatKey = (key: string) => key === NEW_CHAT_DRAFT_KEY || key.startsWith(newChatKey(''))

const textMemories = [drafts, unfinishedMessages, unsentAnswers, queues, outgoing]

/** The keys of all new chats that have remembered texts. */
export const rememberedNewChats = (): string[] => [
  ...new Set(textMemories.flatMap((memory) => [...memory.read().values.keys()].filter(isNewChatKey))),
]

const allMemories = [...textMemories, queuedImageCounts, answeringDrafts]

/** Moves all remembered texts of the user to another chat. */
export function moveChatTexts(from: string, to: string): void {
  for (const memory of allMemories) memory.move(from, to)
}

/** Forgets all remembered texts of a chat. */
export function forgetChatTexts(key: string): void {
  for (const memory of allMemories) memory.forget(key)
}
