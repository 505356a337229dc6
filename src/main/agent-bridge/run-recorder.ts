import type { ActiveDurationTracker } from '../../shared/active-time.ts'
import type { EarlyEnd, MidRunMessage, RunEvent } from '../../shared/agent-events.ts'
import { type AppendMessageRequest, type ChatMessage, RUN_DISCONNECTED, RUN_STOPPED } from '../../shared/chats.ts'
import { type PlanEvent, planChange, rowIdPrefix, rowOfEvent } from '../../shared/run-rows.ts'
import type { ChatStore } from '../chats/chat-store.ts'

export type RecorderChats = Pick<
  ChatStore,
  'get' | 'appendMessage' | 'setAgentSessionId' | 'setMessageChainUuid' | 'setPlanDocument' | 'setUnread'
>

export interface RecordedRun {
  runId: string
  chatId?: string
  task: string
}

export interface JournalEntry {
  seq: number
  event: RunEvent
  /** The messages of the user that the model has read with this event. */
  messages?: MidRunMessage[]
  /** What was streaming in when the run ended. */
  partial?: { reply: string; thought: string; thoughtMs: number }
}

type Row = Omit<AppendMessageRequest, 'chatId'>

/** Stores the events of a run in its chat, as the chat's panel does while there is one. */
export function createRunRecorder(
  { runId, chatId = '', task }: RecordedRun,
  chats: RecorderChats,
  time: ActiveDurationTracker,
) {
  let hasMarkedUnread = false

  /** How long the run's cards have waited for the user since the chat's last row. */
  async function pausedSinceLastRow(): Promise<number | undefined> {
    const last = (await chats.get(chatId))?.messages.at(-1)
    return (last && time.pausedMs(last.createdAt)) || undefined
  }

  async function store({ seq, event, messages = [], partial }: JournalEntry): Promise<void> {
    const chat = await chats.get(chatId)
    if (!chat) return
    const lastRow = (fits: (message: ChatMessage) => boolean) => chat.messages.findLast(fits)

    async function append(row: Row) {
      const pausedMs = await pausedSinceLastRow()
      await chats.appendMessage({ clientId: rowIdPrefix(runId, seq) + row.role, ...row, pausedMs, chatId })
    }

    async function storePlan(event: PlanEvent) {
      const plans = chat?.messages.filter(({ role }) => role === 'plan') ?? []
      const change = planChange(event, plans)
      if (change?.row) await chats.setPlanDocument(chatId, change.row.id, change.fields)
      else if (change) await append({ role: 'plan', text: change.fields.planSummary, ...change.fields })
    }

    async function markCutOff(text: string) {
      const { thought = '', reply = '', thoughtMs } = partial ?? {}
      if (thought.trim()) await append({ role: 'thinking', text: thought.trim(), durationMs: thoughtMs })
      if (reply.trim()) await append({ role: 'assistant', text: reply.trim() })
      await append({ role: 'system', text })
    }

    async function storeResumePoint({ chainUuid, isResumePoint }: EarlyEnd) {
      if (isResumePoint) await chats.setAgentSessionId(chatId, chat?.agentSessionId ?? null, chainUuid)
      const row = lastRow((message) => message.role !== 'error' && message.runId === runId)
      if (row && chainUuid) await chats.setMessageChainUuid(chatId, row.id, chainUuid)
    }

    switch (event.type) {
      case 'session':
        return void (await chats.setAgentSessionId(chatId, event.sessionId))
      case 'assistant-text':
        return append({ role: 'assistant', text: event.text, parentToolUseId: event.parentToolUseId })
      case 'thinking': {
        const { type, ...fields } = event
        return append({ role: type, ...fields })
      }
      case 'tool-result':
        // When a card is taken away, the page may have stored a result for its call already.
        if (event.toolUseId && lastRow((row) => row.toolUseId === event.toolUseId)?.role === 'tool-result') return
        return append(rowOfEvent(event))
      case 'tool-call':
      case 'ui-screenshot':
      case 'ui-motion':
      case 'suggest-next-steps':
      case 'offer-action':
      case 'show-result':
        return append(rowOfEvent(event))
      case 'user-message-consumed':
        for (const { id, text } of messages) await append({ clientId: id, role: 'user', text, midRun: true })
        return
      case 'context-compacted':
        if (lastRow((row) => row.role === 'compaction' && row.runId === runId)) return
        return append({ role: 'compaction', text: event.trigger })

      case 'plan-updated':
      case 'plan-needs-build':
      case 'plan-approved':
      case 'plan-discarded':
      case 'plan-progress':
        return storePlan(event)

      case 'stopped':
        await markCutOff(RUN_STOPPED)
        return storeResumePoint(event)
      case 'error':
        if (event.reason === 'disconnect') await markCutOff(RUN_DISCONNECTED)
        await append({ role: 'error', text: event.message, rawError: event.message, retryTask: task, runId })
        return storeResumePoint(event)
      case 'done':
        return storeResumePoint(event)

      // These change only what is on screen.
      case 'text-start':
      case 'text-delta':
      case 'thinking-start':
      case 'thinking-delta':
      case 'stream-abandoned':
      case 'tool-input-start':
      case 'tool-settled':
      case 'context':
      case 'waiting':
      case 'review-requested':
      case 'review-resolved':
      case 'plan-mode':
      case 'checklist-set':
      case 'checklist-cleared':
        return
      default:
        event satisfies never
    }
  }

  return {
    pausedSinceLastRow,

    /** An event that no page has seen. */
    async store(entry: JournalEntry) {
      await store(entry)
      if (entry.event.type !== 'done' && entry.event.type !== 'error') return
      hasMarkedUnread = true
      await chats.setUnread(chatId, true)
    },

    /** Removes the unread mark set while the page did not respond: from now on the page marks the chat itself. */
    async takeBackUnread() {
      if (hasMarkedUnread) await chats.setUnread(chatId, false)
      hasMarkedUnread = false
    },

    /** Events that went to a page which is gone. It stored them in order, so its last row tells how far it got. */
    async catchUp(entries: readonly JournalEntry[], { hasEnded }: { hasEnded: boolean }) {
      const { messages = [] } = (await chats.get(chatId)) ?? {}
      // The user has taken the turn back since.
      if (hasEnded && messages.findLast((row) => row.runId && row.role !== 'error')?.runId !== runId) return
      const ownIds = messages.flatMap(({ id }) => (id.startsWith(runId) ? id : []))
      const last = entries.findLastIndex(({ seq }) => ownIds.some((id) => id.startsWith(rowIdPrefix(runId, seq))))
      for (const entry of entries.slice(Math.max(0, last))) await store(entry)
    },
  }
}
