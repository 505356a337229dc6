import type { WebPage } from '../../platform/shell.ts'
import type { RunImage, RunRequest } from '../../shared/agent-events.ts'
import type { AppendMessageRequest } from '../../shared/chats.ts'
import { isAllowedImageMime, normalizeImageMime } from '../../shared/image-types.ts'
import { imageAttachmentRefusal } from '../../shared/models.ts'
import { trimmedText } from '../../shared/outside-data.ts'
import type { Runs } from '../agent/run/runs.ts'
import type { AgentRunRequest } from '../agent/run-request.ts'
import type { DeliverEvent } from './event-delivery.ts'
import { createRunListener, type RunListener } from './run-listener.ts'
import type { RunLogs, RunSummary } from './run-logs.ts'
import type { ChooseRoute, RunRoute } from './run-route.ts'

const MAX_IMAGES = 5

interface Agent {
  runs: Runs
  isConnected(): boolean
  state: { stop(reason: 'user', runId?: string): boolean }
}

export interface RunStreamsOptions {
  core(): Promise<Agent>
  isPackaged: boolean
  chooseRoute: ChooseRoute
  runLogs: RunLogs
  deliver: DeliverEvent
  appendMessage(request: AppendMessageRequest): Promise<unknown>
  onRunCompleted(): void
}

/** Starts, streams and stops the runs that the page asks for. */
export function createRunStreams(options: RunStreamsOptions) {
  const { core, isPackaged, chooseRoute, runLogs, deliver, appendMessage, onRunCompleted } = options
  /** Runs whose route is still being decided. */
  const starts = new Map<string, { abort: AbortController; chatId?: string }>()
  const streaming = new Map<string, { listener: RunListener; end: Promise<void> }>()
  let runCounter = 0

  function cancelStarts(isMeant: (runId: string, chatId?: string) => boolean): number {
    const meant = [...starts].filter(([runId, { chatId, abort }]) => !abort.signal.aborted && isMeant(runId, chatId))
    for (const [, { abort }] of meant) abort.abort()
    return meant.length
  }

  function stopChat({ state }: Agent, chatId: string): boolean {
    const cancelled = cancelStarts((_, startedFor) => startedFor === chatId)
    const stopped = runLogs.list().filter((run) => run.chatId === chatId && state.stop('user', run.runId))
    return cancelled + stopped.length > 0
  }

  async function stream({ runs }: Agent, listener: RunListener, request: AgentRunRequest) {
    const { runId, chatId, model } = request
    const summary: RunSummary = { outcome: 'error', meter: null, turns: 0, durationMs: 0 }
    let hasFailed = false

    summary.meter = await runs.run(request, (event) => {
      if (event.type === 'error') hasFailed = true
      else if (event.type === 'stopped') summary.outcome = 'aborted'
      else if (event.type === 'done') {
        summary.turns = event.numTurns
        summary.durationMs = event.durationMs
        if (!hasFailed) summary.outcome = 'completed'
      }
      runLogs.note(runId, event)
      listener.tell(event)
    })
    if (summary.outcome === 'completed') onRunCompleted()
    for (const text of chatId ? listener.unheard() : []) {
      await appendMessage({ chatId: chatId ?? '', role: 'assistant', text, runId, model })
    }
    runLogs.finish(runId, summary)
  }

  return {
    async run(request: RunRequest, page: WebPage): Promise<{ runId: string }> {
      const agent = await core()
      const allowWithoutStudio = !isPackaged && request.allowWithoutStudio === true
      if (!allowWithoutStudio && !agent.isConnected()) {
        throw new Error('Studio is not connected. Open a place in Roblox Studio and try again.')
      }
      const runId = trimmedText(request.runId) || `run-${++runCounter}`
      const images = readImages(request.images)
      const refusal = imageAttachmentRefusal(request.model, images.length)
      if (refusal) throw new Error(refusal)
      const { chatId, model } = request
      if (chatId) stopChat(agent, chatId)

      const abort = new AbortController()
      starts.set(runId, { abort, chatId })
      let route: RunRoute | undefined
      try {
        route = await chooseRoute(request, abort.signal, (reason) => deliver(page, runId, { type: 'waiting', reason }))
      } finally {
        starts.delete(runId)
      }
      if (!route) {
        deliver(page, runId, { type: 'stopped' })
        return { runId }
      }

      const { provider, billingRunId } = route
      const mode = request.mode === 'ask' ? 'ask' : 'agent'
      runLogs.open({ runId, model, mode, chatId, billingRunId, providerKind: provider?.kind }, images.length > 0)
      const listener = createRunListener(runId, page, deliver)
      const end = stream(agent, listener, { ...request, runId, images, provider, allowWithoutStudio })
        .catch((error) => console.error('[agent] run not accounted', { runId, error }))
        .finally(() => streaming.delete(runId))
      streaming.set(runId, { listener, end })
      return { runId }
    },

    /** Without an id, all of them. */
    async stop(runId?: string): Promise<boolean> {
      // A start that waits for the agent to be loaded is known only after that.
      const { state } = await core()
      const cancelled = cancelStarts((started) => !runId || started === runId)
      return state.stop('user', runId) || cancelled > 0
    },
    stopChat: async (chatId: string): Promise<boolean> => stopChat(await core(), chatId),

    hasActiveRuns: () => runLogs.list().length + starts.size > 0,

    /** Ends what nobody watches any more, but for the runs that `isKept`. */
    async abandon(isKept: (run: { runId: string; chatId?: string }) => boolean) {
      cancelStarts(() => true)
      const left = runLogs.list().filter((run) => !isKept(run))
      if (left.length === 0) return
      const { state } = await core()
      for (const { runId } of left) state.stop('user', runId)
    },

    /** The page was loaded anew and knows nothing of the runs. They go on. */
    leave(page: WebPage) {
      for (const { listener } of streaming.values()) listener.leave(page)
    },
    /** The page shows a chat, and with it the run that works for it. */
    join(chatId: string, page: WebPage) {
      for (const run of runLogs.list()) if (run.chatId === chatId) streaming.get(run.runId)?.listener.join(page)
    },

    /** Settles when every stopped run has handed over what the window missed. */
    async settled() {
      await Promise.all([...streaming.values()].map(({ end }) => end))
    },
  }
}

export type RunStreams = ReturnType<typeof createRunStreams>

/** The first images that are any; whatever else came along does not count. */
function readImages(images: unknown): RunImage[] {
  if (!Array.isArray(images)) return []
  return images
    .filter(
      (image): image is RunImage =>
        typeof image?.data === 'string' &&
        image.data !== '' &&
        typeof image.mimeType === 'string' &&
        isAllowedImageMime(image.mimeType),
    )
    .slice(0, MAX_IMAGES)
    .map(({ data, mimeType }) => ({ data, mimeType: normalizeImageMime(mimeType) }))
}
