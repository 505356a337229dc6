import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { SESSION_NOT_READ } from '../../../shared/run-failures.ts'
import { agentFn } from '../../base/bridges.ts'
import { change, createStore } from '../../base/store.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'
import type { EventHandlers } from './run-events.ts'
import type { StoredChat } from './stored-chat.ts'

export interface SessionState {
  /** How full the agent's session is. Undefined while unknown. */
  contextTokens?: number
}

/** The agent's session after the rows from this index on are gone: kept, from the last run before them, or dropped. */
export function planSessionAfterRemoval(
  log: readonly LogEntry[],
  index: number,
): { keepSession: boolean; resumeAt?: string } {
  const turns = log.slice(0, index).filter(({ runId }) => runId)
  // Plan feedback lies inside its run, and there is no resume point in the middle of a run.
  if (turns.some(({ runId }) => runId === log[index]?.runId)) return { keepSession: true }
  const resumeAt = turns.findLast(({ chainUuid }) => chainUuid)?.chainUuid
  // A run that a crash cut off has no chain id. It is forgotten too, so that the agent cannot build on undone work. What
  // stands before a continuation is not undone.
  return resumeAt || log[index]?.kind === 'continuation' ? { keepSession: true, resumeAt } : { keepSession: false }
}

/** The agent's own memory of the chat, with which the next run goes on. */
export function createSession({ bridge, chat }: { bridge: Tesselyn; chat: StoredChat }) {
  const state = createStore<SessionState>({})
  let chatSessionId: string | undefined
  let chatResumeAt: string | undefined
  /** The current run has reported its session. */
  let sessionConfirmed = false

  const store = () => chat.write((chatId) => bridge.setAgentSessionId(chatId, chatSessionId ?? null, chatResumeAt))

  async function readContextTokens() {
    const asked = chatSessionId
    // Runs report the size themselves, and reading the session of a long chat takes seconds.
    if (!asked || state.get().contextTokens !== undefined) return
    try {
      const tokens = (await agentFn(bridge, 'getContextTokens')?.(asked))?.tokens
      if (asked === chatSessionId && tokens && state.get().contextTokens === undefined) {
        change(state, { contextTokens: tokens })
      }
    } catch {
      // The meter stays hidden until a run reports the size.
    }
  }

  return {
    state,

    load(storedId?: string, storedResumeAt?: string) {
      chatSessionId = storedId || undefined
      chatResumeAt = storedResumeAt
      // A run that an earlier page started has reported its session to that page.
      sessionConfirmed = true
      change(state, { contextTokens: undefined })
      void readContextTokens()
    },

    /** Where the next run goes on. */
    begin(): { sessionId?: string; resumeAt?: string } {
      sessionConfirmed = false
      return { sessionId: chatSessionId, resumeAt: chatSessionId ? chatResumeAt : undefined }
    },
    /** The next run goes on from this entry, because the chat does not show what the session holds after it. */
    resumeFrom(chainUuid?: string) {
      chatResumeAt = chainUuid
      void store()
    },

    events: {
      session({ sessionId }) {
        sessionConfirmed = true
        chatSessionId = sessionId
        chatResumeAt = undefined
        void store()
      },
      context: ({ tokens }) => change(state, { contextTokens: tokens }),
    } satisfies Partial<EventHandlers>,

    /** After a compaction the size is unknown. */
    forgetContextTokens: () => change(state, { contextTokens: undefined }),
    readContextTokens,

    /**
     * Drops the session after a failure that it may have caused, so that the next run starts fresh. One that the run has
     * opened is sound, however long the provider was silent, and one that was not read cannot have caused anything.
     */
    failed(message: string, reason?: string) {
      if (reason === 'disconnect' || SESSION_NOT_READ.test(message)) return
      const isSuspect = !sessionConfirmed || /No message found with message\.uuid/i.test(message)
      if (!chatSessionId || !isSuspect) return
      chatSessionId = undefined
      void store()
    },

    /**
     * Called when the rows from this index on are removed. The stored chat forgets its session with them, so it is
     * stored again.
     */
    rewind(rows: readonly LogEntry[], index: number) {
      const left = planSessionAfterRemoval(rows, index)
      chatResumeAt = left.resumeAt
      if (!left.keepSession) {
        chatSessionId = undefined
        change(state, { contextTokens: undefined })
      }
      void store()
    },
  }
}

export type Session = ReturnType<typeof createSession>
