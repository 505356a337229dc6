import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { ActiveDurationTracker } from '../../../shared/active-time.ts'
import type { LeftByUndo } from '../../../shared/chats.ts'
import type { Outcome } from '../../../shared/outcome.ts'
import { newId } from '../../base/new-id.ts'
import { change, createStore } from '../../base/store.ts'
import type { LogEntry, LogKind } from '../../transcript/log-entry.ts'
import { reorderStrandedToolResults } from '../../transcript/tool-results.ts'
import type { DraftKey } from './draft-key.ts'
import { failureRow, messageOfRow, openCalls, type RowFields, settlingRow } from './log-rows.ts'
import type { Outbox } from './outbox.ts'
import { stripErrorLikeAssistants } from './repeated-errors.ts'
import type { Session } from './session.ts'
import type { StoredChat } from './stored-chat.ts'

export interface ChatLogOptions {
  bridge: Tesselyn
  chat: StoredChat
  session: Session
  outbox: Outbox
  draftKey: DraftKey
  time: ActiveDurationTracker
  /** Links the chat to the open place, in which a run begins, and returns that place. */
  tieToPlace(): { placeKey?: string; placeName?: string }
  /** The stored chat has changed. */
  onStored(): void
  /** These rows have left the chat. */
  onRemoved(removed: readonly LogEntry[]): void
}

/** The rows of the chat, on screen at once and stored behind it, in the same order. */
export function createChatLog(options: ChatLogOptions) {
  const { bridge, chat, session, outbox, draftKey, time, tieToPlace, onStored, onRemoved } = options
  const state = createStore<{ log: LogEntry[] }>({ log: [] })
  const rows = () => state.get().log
  const show = (log: LogEntry[]) => change(state, { log })
  const replace = (id: string, row: (old: LogEntry) => LogEntry) =>
    show(rows().map((old) => (old.id === id ? row(old) : old)))

  /** Writes a change to the stored chat. */
  async function store<Answer>(send: (chatId: string) => Promise<Answer>): Promise<Outcome<{ answer: Answer }>> {
    const stored = await chat.write(send)
    if (stored.ok) onStored()
    return stored
  }

  let idPrefix: string | undefined
  const nextId = (role: string) => (idPrefix ? idPrefix + role : newId())

  const storedIds = new Set<string>()
  /** Index from which rows are being removed. */
  let leavingFrom = Number.POSITIVE_INFINITY

  /** A chat that holds only system rows is not listed, so its drafts go back under a new-chat key. */
  function updateHome() {
    const { chatId } = chat.state.get()
    const isSeen = ({ id, kind }: LogEntry, i: number) => i < leavingFrom && kind !== 'system' && storedIds.has(id)
    if (chatId && rows().some(isSeen)) draftKey.list(chatId)
    else draftKey.unlist()
  }

  async function persist(message: ReturnType<typeof messageOfRow>, id: string) {
    const stored = await store((chatId) => bridge.appendChatMessage({ ...message, chatId }))
    if (!stored.ok) return outbox.markFailed(id)
    storedIds.add(id)
    updateHome()
    // Without an answer the chat was deleted, and its texts with it.
    outbox.markDelivered(id)
    const storedId = stored.answer?.messages.at(-1)?.id
    if (storedId && storedId !== id) replace(id, (row) => ({ ...row, id: storedId }))
  }

  function storeRow(row: LogEntry) {
    // The user's own request moves the chat to the open place. A compaction does not, nor what is said to a run later:
    // that row names no model.
    const isRequest = row.kind === 'user' && row.model
    void persist({ ...messageOfRow(row), ...(isRequest && tieToPlace()) }, row.id)
  }

  /** Changes a row on screen; `send` tells the stored chat about it. */
  function changeRow(id: string, fields: Partial<LogEntry>, send: (chatId: string) => Promise<unknown>) {
    replace(id, (row) => ({ ...row, ...fields }))
    void chat.write(send)
  }

  /** The log's length when there is no such row. */
  function indexOf(rowId: string): number {
    const index = rows().findIndex(({ id }) => id === rowId)
    return index < 0 ? rows().length : index
  }

  async function truncateStored(index: number, lasting?: LeftByUndo): Promise<Outcome> {
    const [first, ...others] = rows().slice(index)
    if (!first || !chat.state.get().chatId) return { ok: true }
    // Later user rows may still be in the outbox. The caller has already marked the texts that go back to the composer.
    for (const { id, kind } of others) if (kind === 'user') outbox.markDelivered(id)
    const removed = await store((chatId) => bridge.truncateChatFrom(chatId, first.id, lasting))
    if (removed.ok) outbox.forget(first.id)
    return removed
  }

  function hide(index: number, count: number) {
    session.rewind(rows(), index)
    const removed = rows().slice(index, index + count)
    show(rows().toSpliced(index, count))
    onRemoved(removed)
  }

  /** When a new row is made, and the pause before it. Stored with the row, it keeps a turn's duration as it is. */
  function timesOf(kind: LogKind): Pick<LogEntry, 'createdAt' | 'pausedMs'> {
    const createdAt = Date.now()
    const lastAt = rows().reduce((latest, row) => Math.max(latest, row.createdAt), 0)
    const restedMs = kind === 'continuation' ? createdAt - lastAt : time.pausedMs(lastAt, createdAt)
    const pausedMs = kind === 'user' ? 0 : restedMs
    return { createdAt, ...(pausedMs > 0 && { pausedMs }) }
  }

  function appendLog(kind: LogKind, text: string, fields: RowFields = {}, id = nextId(kind)) {
    // A cancelled review and the run both report a result for the call; the first one counts.
    const isAnswered = () => rows().findLast(({ toolUseId }) => toolUseId === fields.toolUseId)?.kind === 'tool-result'
    if (kind === 'tool-result' && fields.toolUseId && isAnswered()) return
    const row: LogEntry = { ...fields, id, kind, text, live: kind !== 'thinking', ...timesOf(kind) }
    const log = [...rows(), row]
    show(kind === 'tool-result' ? reorderStrandedToolResults(log) : log)
    storeRow(row)
  }

  return {
    state,
    rows,
    load(log: LogEntry[]) {
      show(log)
      for (const { id } of log) storedIds.add(id)
      updateHome()
    },

    appendLog,
    /** The rows that `work` adds get the ids under which the main process would store them. */
    withRowIds(prefix: string | undefined, work: () => void) {
      idPrefix = prefix
      try {
        work()
      } finally {
        idPrefix = undefined
      }
    },

    /** Stored among the rows. On screen only the error with which a turn failed leaves a line. */
    storeError(text: string, fields: { rawError: string; retryTask?: string; runId?: string }) {
      const id = nextId('error')
      const row = failureRow(rows(), { ...fields, id, text, createdAt: Date.now() })
      if (row) show([...rows(), row])
      void persist({ ...fields, clientId: id, role: 'error', text }, id)
    },

    changeRow,

    /** Where in its session the run ended, so that a later one can go on from there. */
    setChainUuid(runId: string, chainUuid?: string) {
      const row = rows().findLast((one) => one.runId === runId)
      if (row && chainUuid) changeRow(row.id, { chainUuid }, (id) => bridge.setMessageChainUuid(id, row.id, chainUuid))
    },

    /** Removes replies that only repeat the error, which the notice already shows. */
    dropRepliesOf: (rawError: string) => show(stripErrorLikeAssistants(rows(), rawError)),

    /** The run is over: no call of it is left without a result, but for the plan that waits for the user. */
    settleOpenToolCalls(cutOffText: string, planParkedToolUseId?: string) {
      for (const call of openCalls(rows())) {
        const { id, kind, text, ...fields } = settlingRow(call, cutOffText)
        if (call.toolUseId !== planParkedToolUseId) appendLog(kind, text, fields, id)
      }
    },

    /** Takes the rows from this one on out of the chat. */
    removeFrom(id: string) {
      const index = indexOf(id)
      void truncateStored(index)
      hide(index, rows().length - index)
      updateHome()
    },

    /**
     * The same, but everything stays as it is when the stored chat cannot be changed. `lasting` are the removed calls
     * whose changes an undo has left, or may have left, in the place.
     */
    async tryRemoveFrom(id: string, lasting?: LeftByUndo): Promise<Outcome> {
      const index = indexOf(id)
      // Rows that arrive during the truncation stay.
      const count = rows().length - index
      leavingFrom = index
      updateHome()
      const removed = await truncateStored(index, lasting)
      if (removed.ok) hide(index, count)
      leavingFrom = Number.POSITIVE_INFINITY
      updateHome()
      return removed
    },
  }
}

export type ChatLog = ReturnType<typeof createChatLog>
