import type { ReactNode } from 'react'
import { IconArrowDown } from '../../base/icons.tsx'
import { useStore } from '../../base/store.ts'
import { Button } from '../../controls/button.tsx'
import { Spoken } from '../../controls/spoken.tsx'
import { Tooltip } from '../../controls/tooltip.tsx'
import styles from './log-view.module.css'
import type { ScrollFollow } from './scroll-follow.ts'

interface LogViewProps {
  follow: ScrollFollow
  children: ReactNode
}

/** The scrolling log of a chat. It follows the run until the user scrolls back. */
export function LogView({ follow, children }: LogViewProps) {
  const isPinned = useStore(follow, (state) => state.isPinned)
  return (
    <div className={styles.stage}>
      {/* Between the chat's title and the third-level headings of cards and answers. */}
      <h2>
        <Spoken>Messages</Spoken>
      </h2>
      {/* The run's turning points are announced on their own; every row would be too much to listen to. */}
      <div
        ref={follow.watch}
        className={styles.log}
        data-pinned={isPinned}
        role="log"
        aria-label="Conversation"
        aria-live="off"
        tabIndex={-1}
      >
        <div className={styles.column}>{children}</div>
      </div>
      {!isPinned && (
        <Tooltip label="Scroll to latest" side="top">
          <Button className={styles.jump} aria-label="Scroll to latest" data-icon-only onClick={follow.glideToEnd}>
            <IconArrowDown />
          </Button>
        </Tooltip>
      )}
    </div>
  )
}
