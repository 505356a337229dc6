import { useMemo, useRef } from 'react'
import type { LogEntry } from '../log-entry.ts'
import type { NewestTurn } from './agent-turn.tsx'
import { groupLogIntoBlocks, type LogGroup, reuseSettledBlocks } from './log-groups.ts'
import { Stretch } from './stretch.tsx'
import { useDrawnPart } from './use-drawn-part.ts'
import { UndoContext } from './user-turn.tsx'

export interface RenderLogOptions extends Omit<NewestTurn, 'inProgress'> {
  /** The rows to show. */
  log: LogEntry[]
  /** A run is at work and does not wait for a review of a plan or a change. */
  agentBusy: boolean
  undoDisabled: boolean
  /** The messages before this place of the log cannot be undone any more. */
  firstUndoableIndex?: number
  /** Asks to undo the message at this place of the log. */
  onUndo: (index: number) => void
  chatId?: string
}

const STRETCH_LENGTH = 20

const inStretches = (groups: LogGroup[]) =>
  Array.from({ length: Math.ceil(groups.length / STRETCH_LENGTH) }, (_, i) =>
    groups.slice(i * STRETCH_LENGTH, (i + 1) * STRETCH_LENGTH),
  )

/** A chat's log as turns: the user's messages, and what the agent made of them. */
export function Transcript(props: RenderLogOptions) {
  const { log, agentBusy, undoDisabled, firstUndoableIndex = 0, onUndo, chatId, ...now } = props
  // A turn whose next step waits for the user is not over, and that step is not done.
  const inProgress = agentBusy || now.parkedActionToolUseId !== undefined
  const previous = useRef<LogGroup[]>([])
  const groups = useMemo(() => {
    previous.current = reuseSettledBlocks(groupLogIntoBlocks(log, inProgress), previous.current)
    return previous.current
  }, [log, inProgress])

  const stretches = inStretches(groups)
  const last = groups.findLastIndex(({ kind }) => kind !== 'marker')
  const newestStretch = groups[last]?.kind === 'agent' ? Math.floor(last / STRETCH_LENGTH) : -1
  const newest = { ...now, inProgress }
  const undo = useMemo(
    () => ({ disabled: undoDisabled, firstUndoableIndex, onUndo }),
    [undoDisabled, firstUndoableIndex, onUndo],
  )

  const list = useRef<HTMLDivElement>(null)
  const from = useDrawnPart(stretches.length, list)
  return (
    <div ref={list}>
      <UndoContext value={undo}>
        {stretches.slice(from).map((stretch, i) => (
          <Stretch
            // biome-ignore lint/suspicious/noArrayIndexKey: a chat grows and shrinks at its end only.
            key={from + i}
            groups={stretch}
            newest={from + i === newestStretch ? newest : undefined}
            chatId={chatId}
          />
        ))}
      </UndoContext>
    </div>
  )
}
