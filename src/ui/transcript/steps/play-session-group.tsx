/*
 * Draws a play session as a single row that opens onto the console text, the rows of its steps, or
 * both. With neither there is no body to open.
 */
import type { ReactNode } from 'react'
import type { PlaySessionHeader } from './play-session.ts'
import styles from './play-session-group.module.css'
import { CategoryIcon } from './row-icons.tsx'
import { TranscriptPeekStep, Words } from './step-row.tsx'

interface PlaySessionGroupProps {
  header: PlaySessionHeader
  /**
   * Also decides whether the row starts out open.
   */
  live: boolean
  /** What the game printed. */
  consoleText?: string
  /**
   * The steps taken during the session, drawn below the console text.
   */
  children?: ReactNode
}

/** Everything that was done while the game ran. */
export const PlaySessionGroup = ({ header, live, consoleText, children }: PlaySessionGroupProps) => (
  <TranscriptPeekStep
    glyph={<CategoryIcon category="play" />}
    openAtFirst={live}
    body={
      (consoleText !== undefined || children) && (
        <>
          {consoleText !== undefined && <PlayConsole text={consoleText} />}
          {children}
        </>
      )
    }
  >
    <span className={styles.head} data-status={header.status}>
      <Words lead={header.lead} detail={header.detail} calm={live} />
    </span>
  </TranscriptPeekStep>
)

/**
 * An empty text still gets a console, since only undefined means that there is none; the reader
 * then sees that nothing was printed.
 */
const PlayConsole = ({ text }: { text: string }) => <pre className={styles.console}>{text || 'No output'}</pre>
