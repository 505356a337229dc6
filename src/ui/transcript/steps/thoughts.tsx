/*
 * Renders a thought as a step that opens to its text, either finished with its duration or live
 * with words that change as time passes. In the live case the clock re-renders the label, while
 * the text is read from the store in a component of its own.
 */
import { type UIEvent, useContext, useEffect, useRef, useSyncExternalStore } from 'react'
import { useTickingNow } from '../../base/clock.ts'
import { AgentWorkingOrb } from '../../effects/orb/agent-working-orb.tsx'
import type { LiveStreamStore } from '../live-stream.ts'
import type { LogEntry } from '../log-entry.ts'
import { StreamedMessage } from '../message/streamed-message.tsx'
import { TranscriptActionsContext } from '../panel-context.ts'
import { Shimmer, TranscriptPeekStep, Words } from './step-row.tsx'
import { liveThoughtLabel, thoughtDurationLabel } from './thought-labels.ts'
import styles from './thoughts.module.css'

/** A finished thought. */
export const ThoughtRow = ({ entry }: { entry: LogEntry }) => (
  <TranscriptPeekStep
    body={
      <div className={styles.thought}>
        <StreamedMessage text={entry.text} animate={entry.live && !entry.streamed} revealId={entry.id} />
      </div>
    }
  >
    <Words lead="Thought" detail={thoughtDurationLabel(entry.durationMs)} />
  </TranscriptPeekStep>
)

export interface LiveThoughtProps {
  store: LiveStreamStore
  startedAt?: number
}

/** The thought that streams in right now. */
export function LiveThought({ store, startedAt }: LiveThoughtProps) {
  const { getActiveElapsed } = useContext(TranscriptActionsContext)
  // Without a start time the clock has nothing to count, and the label stays at plain “Thinking”.
  const now = useTickingNow(startedAt !== undefined)
  const { lead, detail, orb } = liveThoughtLabel(startedAt === undefined ? 0 : getActiveElapsed(startedAt, now))
  return (
    <TranscriptPeekStep glyph={<AgentWorkingOrb state={orb} />} body={<LiveThoughtFromStore store={store} />}>
      <Shimmer>
        <Words lead={lead} calm />
      </Shimmer>
      {detail}
    </TranscriptPeekStep>
  )
}

const FOLLOW_WITHIN_PX = 40

/** Stays at its end while the reader is there. */
function LiveThoughtFromStore({ store }: { store: LiveStreamStore }) {
  // Both functions are handed over detached from the store, so they must work without it as their
  // receiver.
  const text = useSyncExternalStore(store.subscribe, store.getThinking)
  const box = useRef<HTMLDivElement>(null)
  // A ref, because scrolling should not cause a render and the observer has to read the latest
  // value.
  const follows = useRef(true)

  useEffect(() => {
    const outer = box.current
    if (!outer?.firstElementChild) return
    const observer = new ResizeObserver(() => {
      if (follows.current) outer.scrollTop = outer.scrollHeight
    })
    // Watches the content, as that is what grows with the text; the box around it may keep its
    // height.
    observer.observe(outer.firstElementChild)
    return () => observer.disconnect()
  }, [])

  const look = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) => {
    // With a height of 500, a view of 200 and a scroll offset of 260, 40 px remain and the box
    // still follows; at 259 it stops until the reader scrolls back down.
    follows.current = scrollHeight - scrollTop - clientHeight <= FOLLOW_WITHIN_PX
  }
  return (
    <div ref={box} className={styles.thought} onScroll={look}>
      <StreamedMessage text={text} animate />
    </div>
  )
}
