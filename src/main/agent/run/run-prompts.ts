/*
 * Collects four things at once when a run starts (the manifest, the memory, the theme and the
 * state of the chat) and builds from them the system prompt, the subagents' prompts and the turn
 * prompt. Nothing is built until all four have arrived, and a failure that is not caught on the
 * way rejects the whole preparation. The turn prompt also gets two callbacks into the chat store,
 * which it can use later, while the run is going on.
 */
import { raceWithTimeout } from '../../../shared/timing.ts'
import type { RunCaps } from '../../../shared/tool-names.ts'
import type { ChatStore } from '../../chats/chat-store.ts'
import type { MemoryBuckets, MemoryBucketsOptions } from '../../memory/memory-buckets.ts'
import type { MemoryService } from '../../memory/memory-service.ts'
import type { ProjectNotesStore } from '../../memory/project-notes.ts'
import type { PlaceThemes } from '../../memory/user-skills.ts'
import type { Prompts } from '../../prompts/prompts.ts'
import type { RemotePrompt } from '../../prompts/remote-sections.ts'
import { untoldChangesText } from '../../prompts/untold-changes.ts'
import { linkToWindow } from '../../studio/studio-windows.ts'
import type { PlanMode } from '../control/plan-mode.ts'
import type { ActiveRun, CoreState } from '../core-state.ts'
import type { RunOpts } from '../run-request.ts'
import type { ManifestCache } from './manifest-cache.ts'
import { createTurnPrompt } from './turn-prompt.ts'

/**
 * Limits the wait for the import alone. The check and the reading of the old notes that come
 * before it are awaited without a limit.
 */
const MEMORY_IMPORT_WAIT_MS = 6000

export interface RunPromptsOptions {
  state: CoreState
  prompts: Prompts
  planMode: PlanMode
  manifests: ManifestCache
  memory: MemoryService
  buckets: MemoryBuckets
  notes: ProjectNotesStore
  themes: Pick<PlaceThemes, 'themeOf'>
  chatProjectId: MemoryBucketsOptions['chatProjectId']
  chats: Pick<ChatStore, 'get' | 'markChangesTold'>
  getRemotePrompt?(): RemotePrompt | undefined
}

/** Gathers what the model is told when a run starts: its instructions, the place, the project's memory, the task. */
export function createRunPrompts(options: RunPromptsOptions) {
  const { state, prompts, planMode, manifests, memory, buckets, notes, themes, chats, getRemotePrompt } = options

  /** Older versions kept memory in the place itself; it comes along the first time. */
  async function importMemory(run: ActiveRun, bucket: string | null) {
    const { studio, snapshot } = state
    const placeKey = snapshot?.projectKey
    // The store is asked last, once there is a connected Studio, a bucket and a key of the place
    // to ask about.
    if (!studio || !bucket || !placeKey || !(await buckets.mayImportPlace(bucket, placeKey))) return
    const oldNotes = await notes.get(placeKey)
    const window = linkToWindow(studio, run.windowId)
    await raceWithTimeout(memory.importFromPlace(window, bucket, placeKey, oldNotes), MEMORY_IMPORT_WAIT_MS, undefined)
  }

  /** What the agent remembers, and the same for its subagents, who write nothing. */
  async function readMemory(run: ActiveRun): Promise<[string, string]> {
    const bucket = await buckets.runMemoryKey(run.chatId)
    // The import comes before the rendering, so that the blocks can already show what it brought.
    // When it fails, the run still starts, with the memory that is there.
    await importMemory(run, bucket).catch((cause) => console.warn('[agent] memory not imported', { cause }))
    // The flag is true only for the main agent in agent mode; in ask mode both blocks are rendered
    // with false.
    return Promise.all([memory.renderBlock(bucket, run.mode === 'agent'), memory.renderBlock(bucket, false)])
  }

  async function readTheme({ chatId }: ActiveRun) {
    // A chat without an id, or a lookup that fails, leaves the project undefined, and the theme is
    // then chosen with the place's key alone.
    const projectId = chatId && (await options.chatProjectId(chatId).catch(() => undefined))
    return themes.themeOf(state.snapshot?.projectKey, projectId)
  }

  /** What the session does not know yet: changes of the place, and that the chat's last plan was never answered. */
  async function readChat({ chatId = '' }: ActiveRun) {
    // A chat that is not found counts as one without messages and without untold changes.
    const { messages = [], untoldChanges } = (await chats.get(chatId)) ?? {}
    return {
      news: untoldChangesText(untoldChanges),
      hasUnansweredPlan: messages.findLast(({ role }) => role === 'plan')?.planStatus === 'unanswered',
    }
  }

  /** What the user has said in the chat's last turn: the request, answers to plans, messages to the agent at work. */
  async function readRequest({ chatId = '' }: ActiveRun) {
    const { messages = [] } = (await chats.get(chatId)) ?? {}
    const said = messages.filter(({ role }) => role === 'user')
    // Finds the message that opened the last turn, passing over those sent while a run was at
    // work. The turn then begins at the earliest message with the same run id. With A of run 1, B
    // of run 2 and C sent during run 2, last is B, first is 1, and the result is B and C with a
    // blank line between them. If all messages were sent mid-run, first is -1 and the slice keeps
    // just the final one.
    const last = said.findLast(({ midRun }) => !midRun)
    const first = said.findIndex((message) => message === last || (message.runId && message.runId === last?.runId))
    return said
      .slice(first)
      .map(({ text }) => text)
      .join('\n\n')
  }

  return async (run: ActiveRun, request: RunOpts, caps: RunCaps) => {
    const { mode } = run
    // Without the memory capability both blocks are empty texts, and neither the memory nor the
    // import is touched.
    const [manifest, [memoryText, subagentsMemory], theme, chat] = await Promise.all([
      manifests.projectContext(),
      caps.memory ? readMemory(run) : ['', ''],
      readTheme(run),
      readChat(run),
    ])
    return {
      systemPrompt: prompts.system({ mode, theme, remote: getRemotePrompt?.(), caps }),
      agents: prompts.subagents({ mode, theme, manifest, notes: subagentsMemory, caps }),
      turn: createTurnPrompt({
        run,
        task: request.task,
        images: request.images,
        sessionId: request.sessionId,
        rewinds: request.resumeAt !== undefined,
        facts: { studio: prompts.studio(manifest), notes: memoryText, ...chat },
        // Reads the chat anew at each call, so messages that were stored after the start are
        // included.
        readRequest: () => readRequest(run),
        onNewsTold: () => void chats.markChangesTold(run.chatId ?? '', run.id),
        prompts,
        planMode,
      }),
    }
  }
}

export type RunPrompts = ReturnType<typeof createRunPrompts>
