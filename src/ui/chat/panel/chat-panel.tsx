import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { AgentEvent } from '../../../shared/agent-events.ts'
import type { ModelChoice } from '../../../shared/models.ts'
import type { PendingReview, ReviewEvent, ReviewRecord } from '../../../shared/reviews.ts'
import type { Readiness } from '../../../shared/studio.ts'
import type { Theme } from '../../settings/appearance.ts'
import { tesselyn } from '../../shell/bridges.ts'
import { Button } from '../../shell/controls/button.tsx'
import { TextArea } from '../../shell/controls/field.tsx'
import type { Keybindings } from '../../shell/keybindings.ts'
import { StartScreen, startStatusOf } from '../../shell/start-screen/start-screen.tsx'
import type { ConnectionStatus } from '../../shell/studio-connection.ts'
import type { PanelStatus } from '../../shell/workspace/panels.ts'
import styles from './chat-panel.module.css'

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

  // These stay the same for the life of the panel.
  onChatCreated: (chatId: string) => void
  onChatUpdated: () => void
  /** At every change of any of it, all in one call: a hidden panel that reports itself idle is closed. */
  onStatusChange: (status: PanelStatus) => void
  /** The user goes on in a new chat while this one works. */
  onBackgroundSend: () => void
}

interface Line {
  id: string
  role: string
  text: string
}

const QUIET_ROLES = new Set(['tool-result', 'thinking'])

/** One chat in its plainest form: what was said, what waits for an answer, and a field to write in. */
export function ChatPanel(props: ChatPanelProps) {
  const { chatId, panelId, projectId, projectName, placeKey, placeName, defaultModel } = props
  const { onChatCreated, onChatUpdated, onStatusChange } = props
  const [lines, setLines] = useState<Line[]>([])
  const [live, setLive] = useState('')
  const [draft, setDraft] = useState('')
  const [busy, setBusy] = useState(false)
  const [review, setReview] = useState<Pick<PendingReview, 'toolUseID' | 'review'>>()
  const runId = useRef<string>(undefined)
  const ownChat = useRef(chatId)

  useEffect(() => {
    onStatusChange({ busy, hasMoreToSend: false, needsInput: review !== undefined, label: 'Approve' })
  }, [busy, review, onStatusChange])

  useEffect(() => {
    if (!chatId || runId.current) return
    tesselyn()
      .getChat(chatId)
      .then((chat) => setLines(chat?.messages ?? []))
    tesselyn()
      .getPendingReview(chatId)
      .then((pending) => {
        if (!pending) return
        runId.current = pending.runId
        setReview(pending)
        setBusy(true)
      })
  }, [chatId])

  async function write(role: string, text: string) {
    setLines((all) => [...all, { id: crypto.randomUUID(), role, text }])
    if (!ownChat.current) return
    await tesselyn().appendChatMessage({ chatId: ownChat.current, role, text, runId: runId.current })
    onChatUpdated()
  }

  const take = useEffectEvent((event: AgentEvent | ReviewEvent) => {
    switch (event.type) {
      case 'session':
        if (ownChat.current) tesselyn().setAgentSessionId(ownChat.current, event.sessionId)
        break
      case 'text-delta':
        return setLive((text) => text + event.text)
      case 'assistant-text':
        setLive('')
        return write('assistant', event.text)
      case 'tool-call':
        return write('tool-call', event.name)
      case 'review-requested':
        return setReview(event)
      case 'review-resolved':
        return setReview(undefined)
      case 'error':
        write('error', event.message)
        return setBusy(false)
      case 'done':
      case 'stopped':
        setLive('')
        return setBusy(false)
    }
  })
  useEffect(() => tesselyn().onAgentEvent((news) => news.runId === runId.current && take(news.event)), [])

  async function send() {
    const task = draft.trim()
    if (!task || busy || !defaultModel) return
    setDraft('')
    setBusy(true)
    runId.current = crypto.randomUUID()
    if (!ownChat.current) {
      const place = placeKey ? { placeKey, placeName } : {}
      const chat = await tesselyn().createChat({ projectId, projectName, ...place })
      ownChat.current = chat.id
      onChatCreated(chat.id)
    }
    await write('user', task)
    const { agentSessionId } = (await tesselyn().getChat(ownChat.current)) ?? {}
    await tesselyn()
      .run(
        task,
        defaultModel,
        'agent',
        agentSessionId,
        ownChat.current,
        undefined,
        undefined,
        runId.current,
        undefined,
        undefined,
        panelId,
      )
      .catch((cause: Error) => {
        write('error', cause.message)
        setBusy(false)
      })
  }

  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }

  const composer = (
    <form className={styles.composer} onSubmit={(event) => event.preventDefault()}>
      <TextArea
        aria-label="Message"
        placeholder="Ask anything or describe a task..."
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={sendOnEnter}
      />
      {busy ? (
        <Button onClick={() => tesselyn().stop(runId.current)}>Stop</Button>
      ) : (
        <Button kind="primary" onClick={send} disabled={!draft.trim() || !defaultModel}>
          Send
        </Button>
      )}
    </form>
  )
  if (!chatId && lines.length === 0 && !busy) {
    const status = startStatusOf(props.connStatus, props.readiness)
    return <StartScreen projectName={placeName} status={status} readiness={props.readiness} composer={composer} />
  }
  return (
    <div className={styles.panel}>
      <div className={styles.log} role="log" aria-label="Conversation">
        {lines.map(
          ({ id, role, text }) =>
            !QUIET_ROLES.has(role) && (
              <p key={id} className={styles.line} data-role={role}>
                {text}
              </p>
            ),
        )}
        {live && <p className={styles.line}>{live}</p>}
      </div>
      {review && (
        <section className={styles.card} aria-label="Waits for you">
          <pre className={styles.code}>{wordsOf(review.review)}</pre>
          <Button onClick={() => tesselyn().rejectReview(review.toolUseID)}>Reject</Button>
          <Button kind="primary" onClick={() => tesselyn().approveReview(review.toolUseID)}>
            Approve
          </Button>
        </section>
      )}
      {composer}
    </div>
  )
}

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
