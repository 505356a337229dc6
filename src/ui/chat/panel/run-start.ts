import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { AUTO_CONTINUE_PROMPT, RUN_REFUSED, type RunRequest } from '../../../shared/agent-events.ts'
import { COMPACT_COMMAND } from '../../../shared/context-window.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import { newId } from '../../base/new-id.ts'
import { change, createStore } from '../../base/store.ts'
import type { LogEntry, LogKind } from '../../transcript/log-entry.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import { type Draft, type Message, messageOf, taskOf } from './draft.ts'
import { loadImages, saveImages } from './message-images.ts'
import type { Outbox } from './outbox.ts'
import type { Problems } from './problems.ts'
import type { Session } from './session.ts'
import type { StoredChat } from './stored-chat.ts'

/** How the agent is to work. */
export type RunSettings = Pick<RunRequest, 'allowAll' | 'effort' | 'thinking' | 'panelId' | 'allowWithoutStudio'> & {
  model?: string
}

export interface RunStartOptions {
  bridge: Tesselyn
  chat: StoredChat
  log: ChatLog
  session: Session
  outbox: Outbox
  draft: Draft
  run: CurrentRun
  problems: Problems
  /** The place in which a run that begins now works. */
  openPlaceKey(): string | undefined
  /** Brings the application's settings of the chat up to date. */
  prepare(chatId: string): Promise<void>
  settings(): RunSettings
}

/** What the agent can be asked beside a message of the user, and the row that begins the run in the chat. */
const OWN_TASKS: readonly { task: string; kind: LogKind; text: string }[] = [
  { task: COMPACT_COMMAND, kind: 'compaction', text: 'manual' },
  { task: AUTO_CONTINUE_PROMPT, kind: 'continuation', text: '' },
]
const ownTask = (task?: string) => OWN_TASKS.find((own) => own.task === task)

/** The task of the run that this row began. */
export const taskOfRow = ({ kind, text }: LogEntry): string => OWN_TASKS.find((own) => own.kind === kind)?.task ?? text

/** A message that is on its way to the agent and not yet a run. */
interface Start {
  runId: string
  /** Of the row that the message becomes. */
  rowId: string
  message: Message
  /** The application has been asked to run it. */
  isHandedOver: boolean
}

export interface RunStartState {
  sending: boolean
  /** The user's last message did not become a run, and is back in the composer. */
  isRefused: boolean
}

interface Failure {
  /** Missing when the user stopped the start. */
  raw?: string
  canRetry?: boolean
}

/** Turns a message into a run. Whatever keeps it from becoming one gives the message back to the user. */
export function createRunStart(options: RunStartOptions) {
  const { bridge, chat, log, session, outbox, draft, run, problems, openPlaceKey, prepare, settings } = options
  const state = createStore<RunStartState>({ sending: false, isRefused: false })
  let current: Start | undefined

  function finish() {
    current = undefined
    change(state, { sending: false })
  }

  function giveBack({ rowId, message }: Start) {
    if (!ownTask(message.text)) draft.giveBack(message)
    outbox.forget(rowId)
  }

  /** Step by step, until the application has the run. A start that was cancelled meanwhile goes no further. */
  async function handOver(start: Start): Promise<Failure | undefined> {
    const { runId, rowId, message } = start
    const task = taskOf(message)
    const isCancelled = () => current !== start

    const saved = await saveImages(bridge, message.attachments)
    if (!saved.ok) return { raw: saved.error }
    if (isCancelled()) return undefined
    let chatId: string
    try {
      chatId = await chat.ensureChatId()
    } catch (cause) {
      return { raw: `Couldn't save this chat: ${errorMessage(cause)}` }
    }
    await prepare(chatId)
    if (isCancelled()) return undefined

    const { model, allowAll, effort, thinking, panelId, allowWithoutStudio } = settings()
    if (!model) return { raw: 'No model selected', canRetry: true }
    const { kind, text } = ownTask(task) ?? { kind: 'user', text: task }
    const attachments = saved.images.length > 0 && { attachments: saved.images }
    log.appendLog(kind, text, { runId, model, ...attachments }, rowId)

    start.isHandedOver = true
    const { sessionId, resumeAt } = session.begin()
    const images = message.attachments.map(({ data, mimeType }) => ({ data, mimeType }))
    try {
      await bridge.run(
        task,
        model,
        'agent',
        sessionId,
        chatId,
        resumeAt,
        allowAll,
        runId,
        effort,
        thinking,
        panelId,
        images,
        allowWithoutStudio,
      )
      return undefined
    } catch (cause) {
      const reason = errorMessage(cause)
      const wasStopped = /abort|cancel/i.test(reason) && !reason.includes(RUN_REFUSED)
      return wasStopped ? {} : { raw: `Failed to start: ${reason}`, canRetry: true }
    }
  }

  /**
   * Removes the run's message from the chat and gives it back to the user. False when the agent has already done
   * something in the run.
   */
  function revertPreModelUserMessage(runId: string): boolean {
    const rows = log.rows()
    const index = rows.findIndex((row) => row.kind !== 'compaction' && row.runId === runId)
    const row = rows[index]
    if (!row || rows.slice(index + 1).some(({ kind }) => kind !== 'plan-mode')) return false
    if (row.kind === 'continuation') {
      log.removeFrom(row.id)
      return true
    }
    outbox.markReturned(row.id, row.text)
    log.removeFrom(row.id)
    if (current?.runId === runId) {
      draft.giveBack(current.message)
    } else {
      draft.giveBack(messageOf(row.text))
      void loadImages(bridge, row.attachments).then((images = []) => draft.addAttachments(images))
    }
    return true
  }

  /** What waits in the queue is not to overtake a message that is back in the composer. */
  function recordRefusal(error: string, turn: Parameters<Problems['recordError']>[1] = {}) {
    change(state, { isRefused: !ownTask(turn.retryTask) })
    problems.recordError(error, turn)
  }

  return {
    state,
    revertPreModelUserMessage,
    recordRefusal,
    /** Blocks other sends until the next start is over or `release` is called. */
    reserve: () => change(state, { sending: true }),
    release: finish,

    async start(message: Message): Promise<void> {
      const start: Start = { runId: `run-${newId()}`, rowId: newId(), message, isHandedOver: false }
      const { runId, rowId } = start
      const retryTask = taskOf(message)
      current = start
      change(state, { sending: true, isRefused: false })
      if (!ownTask(retryTask)) outbox.markSending(rowId, retryTask)
      const { isLive, activeRunId } = run.state.get()
      // A run that revised its plan may still be writing; its events are dropped from here on, so it is stopped.
      if (isLive && activeRunId) bridge.stop(activeRunId).catch(() => {}) // The new run ends it as well.
      run.begin(runId, openPlaceKey())
      problems.clear()

      const failure = await handOver(start)
      if (current !== start) return
      if (failure) {
        run.end()
        if (!start.isHandedOver) giveBack(start)
        else revertPreModelUserMessage(runId)
        if (failure.raw) recordRefusal(failure.raw, failure.canRetry ? { retryTask, runId } : {})
      }
      finish()
    },

    /** Gives up a start that was not sent to the main process yet. */
    cancel(): boolean {
      if (!current || current.isHandedOver) return false
      // The end returns queued messages to the composer, and the request belongs before them.
      run.end()
      giveBack(current)
      finish()
      return true
    },
  }
}

export type RunStart = ReturnType<typeof createRunStart>
