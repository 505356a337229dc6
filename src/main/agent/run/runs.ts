import type { Query, query } from '@anthropic-ai/claude-agent-sdk'
import type { AgentEvent, MidRunMessage, RunMeter } from '../../../shared/agent-events.ts'
import { COMPACT_COMMAND } from '../../../shared/context-window.ts'
import { modelSupportsVision } from '../../../shared/models.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import { STUDIO_LOST } from '../../../shared/run-failures.ts'
import type { BlenderContext } from '../../blender/runtime.ts'
import type { ChatStore } from '../../chats/chat-store.ts'
import type { ChatKey, RunId } from '../../keys.ts'
import { systemReminder } from '../../prompts/turn-context.ts'
import { untoldChangesText } from '../../prompts/untold-changes.ts'
import type { ProviderEnv } from '../../provider.ts'
import type { ScreenshotStore } from '../../stores/screenshots.ts'
import type { LiveLink } from '../../studio/live-link.ts'
import type { Cards } from '../control/cards.ts'
import type { Checklists } from '../control/checklists.ts'
import type { PlayOwnership } from '../control/play-ownership.ts'
import { type ActiveRun, type CoreState, planKeyOf, readAbortReason } from '../core-state.ts'
import { type RunOpts, runRefusal } from '../run-request.ts'
import { type Conversation, createConversation } from '../runtime/conversation.ts'
import { type RunEnd, runQueries } from '../runtime/query-loop.ts'
import type { Clock } from '../runtime/query-messages.ts'
import { queryOptions, type RuntimeHome } from '../runtime/query-options.ts'
import {
  fetchKeyUsage,
  type KeyUsage,
  mergeUsage,
  summarizeMeter,
  type TokenCounts,
  tokensSince,
} from '../runtime/run-meter.ts'
import { createRunReader, type RunReader } from '../runtime/run-reader.ts'
import { forkSessionAt } from '../runtime/session-fork.ts'
import { startQuery } from '../runtime/start-query.ts'
import { type CallTracker, createCallTracker } from './call-tracker.ts'
import { createRunEvents, toResultEvent } from './run-events.ts'
import type { RunPrompts } from './run-prompts.ts'
import type { RunTools } from './run-tools.ts'
import { createSubagents, type Subagents } from './subagents.ts'

export interface RunsOptions {
  state: CoreState
  link: Pick<LiveLink, 'connect'>
  play: Pick<PlayOwnership, 'runEnded'>
  cards: Pick<Cards, 'cancelPendingReviewsForRun'>
  checklists: Pick<Checklists, 'clearChecklistIfAllDone'>
  screenshots: Pick<ScreenshotStore, 'saveUiScreenshot'>
  chats: Pick<ChatStore, 'noteUntoldChanges'>
  buildPrompts: RunPrompts
  buildTools: RunTools
  /** The user's own endpoint. */
  provider(): ProviderEnv
  isMemoryEnabled(): boolean
  getBlender?(chatId: string | undefined): Promise<BlenderContext | undefined>
  runtimeHome: RuntimeHome
  start?: typeof query
  clock?: Clock
}

/** What a run can be told while it works. */
interface RunControls {
  conversation: Conversation
  noteUserMessage(): void
  subagents: Subagents
  query?: Query
}

/** One run on its way from the user's message to its end. */
interface RunJob {
  run: ActiveRun
  request: RunOpts
  provider: ProviderEnv
  /** The user has asked to compact the session, not to work on the place. */
  isCompaction: boolean
  reader: RunReader
  conversation: Conversation
  send(event: AgentEvent): void
  /** What the session had used before the current query. */
  tokensBefore?(): TokenCounts | null
}

interface PreparedRun {
  control: RunControls
  calls: CallTracker
  tools: ReturnType<RunTools>
  prompts: Awaited<ReturnType<RunPrompts>>
  runtime: Awaited<ReturnType<typeof loadRuntime>>
}

/** The runtime's library is large, and the window need not wait for it. */
const loadRuntime = () => import('@anthropic-ai/claude-agent-sdk')

/** Turns messages of the user into runs of the agent runtime. */
export function createRuns(options: RunsOptions) {
  const { state, link, play, cards, checklists, screenshots, buildPrompts, buildTools, clock } = options
  const controls = new Map<RunId, RunControls>()

  function register({ runId, chatId, panelId, mode, allowAll, allowWithoutStudio }: RunOpts): ActiveRun {
    const run: ActiveRun = {
      id: runId as RunId,
      chatId,
      chatKey: (panelId || chatId || `draft:${runId}`) as ChatKey,
      planKey: planKeyOf(chatId),
      mode: !mode || mode === 'ask' ? 'ask' : 'agent',
      windowId: (state.snapshot?.placeId ?? null) as ActiveRun['windowId'],
      allowAll: allowAll === true,
      withoutStudio: allowWithoutStudio === true,
      abort: new AbortController(),
    }
    state.runs.set(run.id, run)
    return run
  }

  /** Unregisters the run, ends its Play and cancels its cards. */
  function release(run: ActiveRun) {
    if (state.runs.get(run.id) !== run) return
    state.runs.delete(run.id)
    controls.delete(run.id)
    play.runEnded(run)
    cards.cancelPendingReviewsForRun(run)
  }

  /** Gathers what the run needs, until it is stopped. */
  async function prepare(job: RunJob): Promise<PreparedRun | undefined> {
    const { run, request, provider, isCompaction, reader, conversation, send } = job
    const { signal } = run.abort
    // A Studio that is slow to tell about the place does not hold up the stop.
    const stop = new Promise<void>((done) => signal.addEventListener('abort', () => done(), { once: true }))
    const finding = options
      .getBlender?.(run.chatId)
      .catch((error) => void console.warn('[agent] Blender not found', { error }))
    const blender = finding && (await Promise.race([finding, stop.then(() => undefined)]))
    const caps = { vision: modelSupportsVision(request.model), memory: options.isMemoryEnabled(), blender: !!blender }

    const subagents = createSubagents()
    const calls = createCallTracker({
      run,
      send,
      describe: (outcome, tool) =>
        toResultEvent(outcome, {
          tool,
          state,
          run,
          subagents,
          takeEditStat: tools.takeEditStat,
          saveImage: screenshots.saveUiScreenshot,
        }),
    })
    const tools = buildTools(run, {
      reader,
      caps,
      blender,
      provider,
      model: request.model,
      images: request.images,
      isCompaction,
      trackCall: calls.track,
    })
    const control: RunControls = { conversation, noteUserMessage: tools.noteUserMessage, subagents }
    controls.set(run.id, control)
    const prepared = await Promise.race([Promise.all([buildPrompts(run, request, caps), loadRuntime()]), stop])
    if (!prepared || signal.aborted) return
    const [prompts, runtime] = prepared
    return { control, calls, tools, prompts, runtime }
  }

  /** Asks the model until the turn is done. */
  async function ask(job: RunJob, { control, calls, tools, prompts, runtime }: PreparedRun): Promise<RunEnd> {
    const { run, request, provider, isCompaction, reader, conversation, send } = job
    const { sessionId, resumeAt } = request
    const { systemPrompt, agents, turn } = prompts
    return runQueries({
      first: { prompt: isCompaction ? COMPACT_COMMAND : await turn.message(sessionId), sessionId, resumeAt },
      promptAfresh: async (work) => (isCompaction ? COMPACT_COMMAND : turn.message(undefined, work)),
      fork: (id, upTo) => forkSessionAt(runtime, options.runtimeHome.folder, id, upTo),
      reader,
      conversation,
      signal: run.abort.signal,
      send,
      endedByHook: tools.endedTurn,
      async takeNews() {
        const untold = await calls.takeUntold()
        return untold ? systemReminder(untoldChangesText([untold])) : ''
      },
      clock,
      onNews: createRunEvents({ ...control, state, run, turn, calls, send }),
      start(prompt, from, over) {
        calls.startQuery()
        over.addEventListener('abort', calls.cutQuery)
        const { query, messages, tokensBefore } = startQuery(options.start ?? runtime.query, prompt, {
          ...queryOptions({ run, request, provider, from, home: options.runtimeHome }),
          // The session would keep a plain text, and ignore that of a later query.
          systemPrompt: { type: 'custom', prompt: systemPrompt, snapshot: false },
          agents,
          mcpServers: tools.servers.forQuery(),
          hooks: tools.hooks,
          canUseTool: (name, input, call) =>
            tools.canUseTool(name, input, { ...call, signal: AbortSignal.any([call.signal, over]) }),
        })
        job.tokensBefore = tokensBefore
        control.query = query
        tools.servers.serve(query)
        over.addEventListener('abort', () => tools.servers.serve(undefined))
        return messages
      },
    }).finally(calls.close)
  }

  /** Tells how the run ended. Returns what a finished one has used. */
  async function finish(
    job: RunJob,
    { tools }: PreparedRun,
    end: RunEnd,
    keyBefore: Promise<KeyUsage | null>,
  ): Promise<RunMeter | undefined> {
    const { run, reader, send } = job
    switch (end.type) {
      case 'stopped':
        send(stopped(run))
        return
      case 'failed':
        send({ type: 'error', message: end.message, ...(end.reason && { reason: end.reason }) })
        return
      case 'finished': {
        const stuck = tools.whyStuck()
        if (stuck) send({ type: 'error', message: stuck })
        const { finalText, sessionTokens, costDollars, turns, durationMs } = end
        // OpenRouter's counts of subagents' calls reach only the session's sum.
        const ofLastQuery = tokensSince(job.tokensBefore?.() ?? null, sessionTokens)
        const tokens = mergeUsage(reader.usage.total(), ofLastQuery)
        const meter = summarizeMeter(tokens, costDollars, await keyBefore, await readKeyUsage(job))
        checklists.clearChecklistIfAllDone(run)
        const { usedTools, chainUuid } = reader
        send({ type: 'done', finalText, meter, numTurns: turns, durationMs, usedTools, chainUuid })
        return meter
      }
    }
  }

  async function work(job: RunJob): Promise<RunMeter | undefined> {
    const { run, request, isCompaction, send } = job
    if (isCompaction && request.sessionId === undefined) {
      release(run)
      send({ type: 'error', message: 'Not enough messages to compact.' })
      return
    }
    const prepared = await prepare(job)
    if (!prepared) {
      release(run)
      send(stopped(run))
      return
    }
    const keyBefore = readKeyUsage(job)
    const end = await ask(job, prepared)
    release(run)
    const untold = await prepared.calls.takeUntold()
    if (run.chatId && untold) await options.chats.noteUntoldChanges(run.chatId, { ...untold, runId: run.id })
    // However the run ended, its session now holds the notes on plan mode and the skills that were loaded.
    prepared.prompts.turn.commit()
    return finish(job, prepared, end, keyBefore)
  }

  return {
    /**
     * Delivers all events of the run, the end included, and never throws. Returns what the run has used, or null when
     * no model was asked.
     */
    async run(request: RunOpts, deliver: (event: AgentEvent) => void): Promise<RunMeter | null> {
      const reader = createRunReader()
      const conversation = createConversation({
        onMessage: () => controls.get(request.runId as RunId)?.noteUserMessage(),
      })
      /** A run that was stopped or has failed reports the session's last entry, from which the next run can go on. */
      function send(event: AgentEvent) {
        const { chainUuid } = reader
        if (!chainUuid || (event.type !== 'stopped' && event.type !== 'error')) return deliver(event)
        deliver({ ...event, chainUuid, ...(conversation.hasUnannounced() && { isResumePoint: true }) })
      }
      if (request.allowWithoutStudio && !state.studio) await link.connect()
      const provider = request.provider ?? options.provider()
      const refusal = runRefusal(state, request, provider)
      if (refusal) {
        send({ type: 'error', message: refusal, reason: 'refused' })
        return null
      }
      const run = register(request)
      try {
        const meter = await work({
          run,
          request: { ...request, model: request.model.trim() },
          provider,
          isCompaction: request.task.trim() === COMPACT_COMMAND,
          reader,
          conversation,
          send,
        })
        if (meter) return meter
      } catch (error) {
        console.error('[agent] run failed', { runId: run.id, error })
        run.abort.abort()
        release(run)
        send({ type: 'error', message: errorMessage(error) })
      }
      return reader.usage.isEmpty() ? null : summarizeMeter(reader.usage.total(), null, null, null)
    },

    /** A message of the user for a run that is working; false when it did not get there. */
    injectUserMessage: (runId: string, message: MidRunMessage, isUrgent: boolean): boolean =>
      controls.get(runId as RunId)?.conversation.say(message, isUrgent) ?? false,

    async stopSubagent(runId: string, toolUseId: string): Promise<boolean> {
      const { query, subagents } = controls.get(runId as RunId) ?? {}
      return (query && subagents?.stop(toolUseId, (taskId) => query.stopTask(taskId))) ?? false
    },
  }
}

export type Runs = ReturnType<typeof createRuns>

/** A run that an account pays for has no key whose usage could be read. */
const readKeyUsage = async ({ run, provider }: RunJob): Promise<KeyUsage | null> =>
  provider.kind === 'gateway' ? null : fetchKeyUsage(provider, { signal: run.abort.signal })

const stopped = (run: ActiveRun): AgentEvent =>
  readAbortReason(run) === 'disconnect'
    ? {
        type: 'error',
        message: STUDIO_LOST,
        reason: 'disconnect',
      }
    : { type: 'stopped' }
