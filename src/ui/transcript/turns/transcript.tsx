import { useMemo, useRef } from 'react'
import type { LogEntry } from '../../chat/log-entry.ts'
import { PlanModeMarker } from '../cards/plan-mode-marker.tsx'
import { AgentTurn, type NewestTurn } from './agent-turn.tsx'
import { groupLogIntoBlocks, type LogGroup, reuseSettledBlocks } from './log-groups.ts'
import styles from './transcript.module.css'
import { useDrawnPart } from './use-drawn-part.ts'
import { UserTurn } from './user-turn.tsx'

export interface TranscriptProps extends Omit<NewestTurn, 'inProgress'> {
  /** The rows to show. */
  log: LogEntry[]
  /** A run is at work and does not wait for a review of a plan or a change. */
  agentBusy: boolean
  undoDisabled: boolean
  /** Asks to undo the message at this place of the log. */
  onUndo: (index: number) => void
  chatId?: string
}

const NO_ROWS: LogEntry[] = []

/** A chat's log as turns: the user's messages, and what the agent made of them. */
export function Transcript({ log, agentBusy, undoDisabled, onUndo, chatId, ...now }: TranscriptProps) {
  const previous = useRef<LogGroup[]>([])
  const groups = useMemo(() => {
    previous.current = reuseSettledBlocks(groupLogIntoBlocks(log), previous.current)
    return previous.current
  }, [log])

  // A turn whose next step waits for the user is not over, and that step is not done.
  const inProgress = agentBusy || now.parkedToolUseId !== undefined
  // The agent has begun to work on a message, but there is no row of it yet.
  const tail = groups.at(-1)
  const isYetToShow = inProgress && tail !== undefined && tail.kind !== 'agent'
  const lastContent = groups.findLast(({ kind }) => kind !== 'marker')
  const newest = { ...now, inProgress }

  const list = useRef<HTMLDivElement>(null)
  const from = useDrawnPart(groups.length, list)

  return (
    <div ref={list} className={styles.transcript}>
      {groups.slice(from).map((group, i) => {
        if (group.kind === 'marker') return <PlanModeMarker key={group.entry.id} id={group.entry.id} />
        if (group.kind === 'user') {
          const { entry, index } = group
          return <UserTurn key={entry.id} entry={entry} index={index} undoDisabled={undoDisabled} onUndo={onUndo} />
        }
        return (
          <AgentTurn
            key={turnKey(groups[from + i - 1])}
            block={group.block}
            continued={group.continued}
            keepStepsOpen={group.continued && inProgress}
            newest={group === lastContent && !isYetToShow ? newest : undefined}
            modelId={modelBefore(groups, from + i)}
            chatId={chatId}
          />
        )
      })}
      {isYetToShow && <AgentTurn key={turnKey(tail)} block={NO_ROWS} continued={false} newest={newest} />}
    </div>
  )
}

/** The model that the user's message was for, to which the turn answers. */
function modelBefore(groups: readonly LogGroup[], index: number): string | undefined {
  let before = groups[--index]
  while (before?.kind === 'marker') before = groups[--index]
  return before?.kind === 'user' ? before.entry.model : undefined
}

/** A turn is known by what stands before it, also before it has rows of its own. */
const turnKey = (before?: LogGroup): string =>
  before && before.kind !== 'agent' ? `after ${before.entry.id}` : 'first'
