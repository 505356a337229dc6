import { memo, useEffect, useRef, useState } from 'react'
import { sameItems } from '../../base/same-items.ts'
import { PlanModeMarker } from '../cards/plan-mode-marker.tsx'
import { NearContext } from '../panel-context.ts'
import { AgentTurn, type NewestTurn } from './agent-turn.tsx'
import type { LogGroup } from './log-groups.ts'
import styles from './stretch.module.css'
import { UserTurn } from './user-turn.tsx'

interface StretchProps {
  groups: LogGroup[]
  /** For the last turn in it, when that is the chat's newest. */
  newest?: NewestTurn
  chatId?: string
}

const isSameStretch = (one: StretchProps, other: StretchProps) =>
  one.newest === other.newest && one.chatId === other.chatId && sameItems(one.groups, other.groups)

/**
 * A stretch of a chat, which the browser skips as a whole while it is far off screen. It stays in the page, where it can
 * be searched, but goes without what only a reader needs. One per turn would give the browser thousands to observe.
 */
export const Stretch = memo(function Stretch({ groups, newest, chatId }: StretchProps) {
  const frame = useRef<HTMLDivElement>(null)
  const [isNear, setIsNear] = useState(false)
  const lastTurn = groups.findLast(({ kind }) => kind === 'agent')

  useEffect(() => {
    const element = frame.current
    const look = (event: Event) => setIsNear(!(event as ContentVisibilityAutoStateChangeEvent).skipped)
    element?.addEventListener('contentvisibilityautostatechange', look)
    return () => element?.removeEventListener('contentvisibilityautostatechange', look)
  }, [])

  return (
    <div ref={frame} className={styles.stretch}>
      <NearContext value={isNear}>
        {groups.map((group) => {
          if (group.kind === 'marker') return <PlanModeMarker key={group.entry.id} id={group.entry.id} />
          if (group.kind === 'user') return <UserTurn key={group.entry.id} entry={group.entry} index={group.index} />
          return (
            <AgentTurn
              key={`after ${group.after}`}
              turn={group}
              newest={group === lastTurn ? newest : undefined}
              chatId={chatId}
            />
          )
        })}
      </NearContext>
    </div>
  )
}, isSameStretch)
