import { change, createStore } from '../../base/store.ts'
import { createLiveStreamStore } from '../../transcript/live-stream.ts'

/** A chat that nobody sees shows its text less often, and gets no frames when the whole window is hidden. */
const HIDDEN_STREAM_FLUSH_MS = 500

export interface LiveTextState {
  hasLiveText: boolean
  hasLiveThinking: boolean
  /** When the open thought began. */
  thinkingStartedAt?: number
}

/** The reply and the thought that the agent is writing. They become rows of the chat once they are whole. */
export function createLiveText({ isActive }: { isActive(): boolean }) {
  const shown = createLiveStreamStore()
  const state = createStore<LiveTextState>({ hasLiveText: false, hasLiveThinking: false })
  let reply = ''
  let thought = ''
  let cancelPush: (() => void) | undefined

  function push() {
    cancelPush = undefined
    shown.setText(reply)
    shown.setThinking(thought)
    change(state, { hasLiveText: reply !== '', hasLiveThinking: thought.trim() !== '' })
  }

  function schedulePush() {
    if (cancelPush) return
    if (isActive()) {
      const frame = requestAnimationFrame(push)
      cancelPush = () => cancelAnimationFrame(frame)
    } else {
      const timer = setTimeout(push, HIDDEN_STREAM_FLUSH_MS)
      cancelPush = () => clearTimeout(timer)
    }
  }

  function takeReply(): string {
    const text = reply
    reply = ''
    shown.setText('')
    change(state, { hasLiveText: false })
    return text
  }

  function takeThought(): { text: string; startedAt?: number } {
    const taken = { text: thought, startedAt: state.get().thinkingStartedAt }
    thought = ''
    shown.setThinking('')
    change(state, { hasLiveThinking: false, thinkingStartedAt: undefined })
    return taken
  }

  return {
    state,
    /** What the two views that show the texts listen to. */
    shown,

    startReply: () => void takeReply(),
    addReply(text: string) {
      reply += text
      schedulePush()
    },
    startThought() {
      takeThought()
      change(state, { thinkingStartedAt: Date.now() })
    },
    /** False when no thought is open. */
    addThought(text: string): boolean {
      if (state.get().thinkingStartedAt === undefined) return false
      thought += text
      schedulePush()
      return true
    },

    /** What was written so far. It is no longer live. */
    takeReply,
    takeThought,
    clear() {
      takeReply()
      takeThought()
    },
    close() {
      cancelPush?.()
      cancelPush = undefined
    },
  }
}

export type LiveText = ReturnType<typeof createLiveText>
