import { type KeyboardEvent, useSyncExternalStore } from 'react'
import type { ModelChoice } from '../../../shared/models.ts'
import type { ReviewRecord } from '../../../shared/reviews.ts'
import type { Readiness } from '../../../shared/studio.ts'
import type { Theme } from '../../settings/appearance.ts'
import { Button } from '../../shell/controls/button.tsx'
import { TextArea } from '../../shell/controls/field.tsx'
import { isComposing, type Keybindings } from '../../shell/keybindings.ts'
import { StartScreen, startStatusOf } from '../../shell/start-screen/start-screen.tsx'
import { useStore } from '../../shell/store.ts'
import type { ConnectionStatus } from '../../shell/studio-connection.ts'
import type { RailTab } from '../../shell/workspace/columns.ts'
import type { PanelStatus } from '../../shell/workspace/panels.ts'
import { ChatRail } from '../chat-rail.tsx'
import styles from './chat-panel.module.css'
import { useChatPanel } from './use-chat-panel.ts'

export interface ChatPanelProps {
  /** None for a new chat, until its first message is sent. */
  chatId: string | null
  panelId: string
  /** On screen. The others live on out of sight. */
  panelActive: boolean
  /** Where a new chat is filed. */
  projectId: string
  projectName: string
  /** No chat was ever written. */
  firstRun: boolean
  /** The place that is open in Studio. */
  placeKey: string | null
  placeName: string
  theme: Theme
  connStatus: ConnectionStatus
  readiness?: Readiness
  availableModels: ModelChoice[]
  defaultModel?: string
  studioPlayActive: boolean
  keybindings: Keybindings
  /** Null while the rail is closed or this chat out of sight. */
  rail: RailPlace | null

  // These stay the same for the life of the panel.
  onChatCreated: (chatId: string) => void
  onChatUpdated: () => void
  /** At every change of any of it, all in one call: a hidden panel that reports itself idle is closed. */
  onStatusChange: (status: PanelStatus) => void
  /** The user goes on in a new chat while this one works. */
  onBackgroundSend: () => void
  onOpenPlanRail: () => void
  /** With the row that started the subagent, or `SUBAGENTS_LIST_REQUEST` for all of them. */
  onOpenDelegate: (id: string) => void
  onPlansChange: (hasPlans: boolean) => void
}

/** Where the chat on screen draws its plans and subagents. */
export interface RailPlace {
  element: HTMLElement
  tab: RailTab
  openDelegateRequest: { id: string; nonce: number } | null
}

const QUIET_KINDS = new Set(['tool-result', 'thinking'])

/** One chat in its plainest form: what was said, what waits for an answer, and a field to write in. */
export function ChatPanel(props: ChatPanelProps) {
  const { placeName, connStatus, readiness } = props
  const panel = useChatPanel(props)
  const { log, historyReady, busy, review, input, composerError } = useStore(panel, (state) => state)

  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event.nativeEvent)) return
    event.preventDefault()
    panel.trySend()
  }
  const composer = (
    <form className={styles.composer} onSubmit={(event) => event.preventDefault()}>
      <TextArea
        aria-label="Message"
        placeholder="Ask anything or describe a task..."
        value={input}
        onChange={(event) => panel.setInput(event.target.value)}
        onKeyDown={sendOnEnter}
      />
      {busy && <Button onClick={panel.stop}>Stop</Button>}
      <Button kind="primary" onClick={panel.trySend} disabled={!input.trim()}>
        Send
      </Button>
    </form>
  )
  if (historyReady && log.length === 0 && !busy) {
    return (
      <StartScreen
        projectName={placeName}
        status={startStatusOf(connStatus, readiness)}
        readiness={readiness}
        composer={composer}
      />
    )
  }
  return (
    <div className={styles.panel}>
      <div className={styles.log} role="log" aria-label="Conversation">
        {log
          .filter(({ kind }) => !QUIET_KINDS.has(kind))
          .map(({ id, kind, text }) => (
            <p key={id} className={styles.line} data-kind={kind}>
              {text}
            </p>
          ))}
        <LiveText panel={panel} />
        {composerError && <p role="alert">{composerError.friendly}</p>}
      </div>
      {review && (
        <section className={styles.card} aria-label="Waits for you">
          <pre className={styles.code}>{wordsOf(review.review)}</pre>
          <Button onClick={() => panel.rejectWithNote()}>Reject</Button>
          <Button kind="primary" onClick={() => panel.approve()}>
            Approve
          </Button>
        </section>
      )}
      {composer}
      <ChatRail panel={panel} {...props} />
    </div>
  )
}

const LiveText = ({ panel }: { panel: ReturnType<typeof useChatPanel> }) => (
  <p className={styles.line}>{useSyncExternalStore(panel.live.subscribe, panel.live.getText)}</p>
)

function wordsOf(review: ReviewRecord): string {
  switch (review.kind) {
    case 'edit':
      return `${review.targetFile}\n\n${review.diff}`
    case 'execute':
      return `${review.description}\n\n${review.code}`
    case 'action':
      return `${review.title}\n\n${review.detail}`
    default:
      return JSON.stringify(review, null, 2)
  }
}
