import type { WebPage } from '../../platform/shell.ts'
import { createActiveDurationTracker } from '../../shared/active-time.ts'
import { isFromModel, type JoinedRun, type MidRunMessage, type RunEvent } from '../../shared/agent-events.ts'
import { createQueue } from '../../shared/queue.ts'
import type { DeliverEvent } from './event-delivery.ts'
import { createRunRecorder, type JournalEntry, type RecordedRun, type RecorderChats } from './run-recorder.ts'

/** What a page that joins the run is told again: the last event of each of these kinds. */
const STANDING_KINDS: Partial<Record<RunEvent['type'], string>> = {
  session: 'session',
  context: 'context',
  'checklist-set': 'checklist',
  'checklist-cleared': 'checklist',
}

export interface RunJournalOptions {
  run: RecordedRun
  /** The page that asked for the run. */
  page: WebPage
  deliver: DeliverEvent
  chats: RecorderChats
}

/**
 * Numbers the events of a run and sends them to the page, which stores them in the chat. From the moment that page is
 * gone until another one joins, they are stored here, beginning with those that the page had not stored yet. The same
 * holds while the page hangs.
 */
export function createRunJournal({ run, deliver, chats, ...options }: RunJournalOptions) {
  const time = createActiveDurationTracker()
  const recorder = createRunRecorder(run, chats, time)
  const inOrder = createQueue()
  const entries: JournalEntry[] = []
  const standing = new Map<string, RunEvent>()
  /** Handed to the run, and not yet read by the model. It reads an urgent message before the others. */
  const unread: MidRunMessage[] = []
  /** The text that streams in right now. */
  const partial = { reply: '', thought: '' }
  let thoughtStartedAt = 0
  let { page } = options
  let seq = 0
  let isLive = true
  let isAnswered = false
  let isAskerGone = false
  /** The events go on to the page, which handles them once it answers again. */
  let isPageHanging = false
  let writer: 'page' | 'main' | 'nobody' = 'page'

  const record = (write: () => Promise<void>) =>
    void inOrder(write).catch((cause) => console.warn('[agent] run not stored', { runId: run.runId, cause }))

  function takeOver() {
    isPageHanging = false
    if (writer !== 'page') return
    writer = 'main'
    isAskerGone = true
    const [sent, hasEnded] = [[...entries], !isLive]
    record(() => recorder.catchUp(sent, { hasEnded }))
  }

  function notePartial(event: RunEvent) {
    const { type } = event
    // Subagents may speak while the agent still writes.
    if ('parentToolUseId' in event && event.parentToolUseId) return
    if (type === 'text-delta') partial.reply += event.text
    if (type === 'thinking-delta' && !partial.thought) thoughtStartedAt = Date.now()
    if (type === 'thinking-delta') partial.thought += event.text
    const isAbandoned = type === 'stream-abandoned' || type === 'tool-call'
    if (isAbandoned || type === 'text-start' || type === 'assistant-text') partial.reply = ''
    if (isAbandoned || type === 'thinking-start' || type === 'thinking') partial.thought = ''
  }

  function takeUnread(messageId: string): MidRunMessage[] {
    const at = unread.findIndex(({ id }) => id === messageId)
    return at < 0 ? [] : unread.splice(at, 1)
  }

  function send(event: RunEvent) {
    seq += 1
    if (!deliver(page, { runId: run.runId, seq, event })) takeOver()
    notePartial(event)
    isAnswered ||= isFromModel(event)
    if (event.type === 'text-delta' || event.type === 'thinking-delta') return
    if (event.type === 'review-requested') time.setPaused('review', true)
    if (event.type === 'review-resolved') time.setPaused('review', false)
    const kind = STANDING_KINDS[event.type]
    if (kind) standing.set(kind, event)

    const entry: JournalEntry = { seq, event }
    if (event.type === 'user-message-consumed') entry.messages = event.messageIds.flatMap(takeUnread)
    if (event.type === 'done' || event.type === 'stopped' || event.type === 'error') {
      isLive = false
      entry.partial = { ...partial, thoughtMs: time.elapsed(thoughtStartedAt) }
    }
    entries.push(entry)
    if (writer === 'main') record(() => recorder.store(entry))
  }

  return {
    chatId: run.chatId,
    send,
    isLive: () => isLive,
    /** How long the run's cards have waited for the user. */
    pausedMs: () => time.pausedMs(0),
    sessionId(): string | undefined {
      const event = standing.get('session')
      return event?.type === 'session' ? event.sessionId : undefined
    },
    hasUnread: (messageId: string) => unread.some(({ id }) => id === messageId),
    addUnread: (message: MidRunMessage, isUrgent: boolean) =>
      void (isUrgent ? unread.unshift(message) : unread.push(message)),

    /** The run did not start. The page that asked for it learns that from its call, any other from an event. */
    refuse(message: string) {
      if (isAskerGone) send({ type: 'error', message })
      isLive = false
    },

    /** This page, by default the run's current one, stores no more events: from now on they are stored here. */
    leave(left = page) {
      if (left === page) takeOver()
    },

    pageHangs(hanging: WebPage) {
      if (hanging !== page || writer !== 'page') return
      takeOver()
      isPageHanging = true
    },
    /**
     * A page that had stopped responding responds again, and stores the events from now on. A document that was loaded
     * meanwhile has to join the run instead.
     */
    pageAnswers(answering: WebPage) {
      if (answering !== page || writer !== 'main' || !isPageHanging) return
      isPageHanging = false
      isAskerGone = false
      writer = 'page'
      record(recorder.takeBackUnread)
    },

    /** Resolves once the stored chat holds all that came before; the later events are this page's to store. */
    async join(next: WebPage): Promise<JoinedRun | undefined> {
      takeOver()
      const joined =
        isLive && writer === 'main' ? { runId: run.runId, seq, unread: [...unread], isAnswered } : undefined
      if (joined) {
        page = next
        writer = 'page'
        const { reply, thought } = partial
        for (const event of [...standing.values()]) send(event)
        if (thought) for (const event of streamOf('thinking', thought)) send(event)
        if (reply) for (const event of streamOf('text', reply)) send(event)
      }
      const pausedMs = await inOrder(recorder.pausedSinceLastRow)
      return joined && { ...joined, pausedMs }
    },

    /** The chat has gone on to another run, or is deleted: no row of this one belongs at its end any more. */
    close() {
      writer = 'nobody'
    },
    stored: () => inOrder(async () => {}),
  }
}

export type RunJournal = ReturnType<typeof createRunJournal>

const streamOf = (kind: 'text' | 'thinking', text: string): RunEvent[] => [
  { type: `${kind}-start` },
  { type: `${kind}-delta`, text },
]
