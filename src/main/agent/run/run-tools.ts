/*
 * Assembles for one run the context, the permission check, the tool servers and the hooks, in that
 * order, each fed with results of the ones before. The permission check also needs two things that
 * are made after it, so it gets them as functions that look them up when called. The verification
 * tracker and the console accumulator belong to the chat and are met again by its next run, while
 * the budget is new for each run.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import type { RunImage } from '../../../shared/agent-events.ts'
import { type RunCaps, toolsForMode } from '../../../shared/tool-names.ts'
import type { BlenderContext } from '../../blender/runtime.ts'
import { ConsoleAccumulator } from '../../capture/console-accumulator.ts'
import type { MemoryBuckets } from '../../memory/memory-buckets.ts'
import type { TopicChanges } from '../../memory/topic-changes.ts'
import type { ProviderEnv } from '../../provider.ts'
import type { ChatEphemeralStore } from '../../skills/chat-skills.ts'
import type { MotionStore } from '../../stores/motion-clips.ts'
import type { ScreenshotStore } from '../../stores/screenshots.ts'
import type { StudioClient } from '../../studio/client.ts'
import type { ToolServerContext } from '../../tools/tool-context.ts'
import { createRunBudget } from '../checks/run-guards.ts'
import { VerificationTracker } from '../checks/verification.ts'
import type { Checklists } from '../control/checklists.ts'
import type { EditHistory } from '../control/edit-history.ts'
import type { createPermissionCallback } from '../control/permission-callback.ts'
import { createPermittedCalls } from '../control/permitted-calls.ts'
import type { PlanMode } from '../control/plan-mode.ts'
import type { PlayOwnership } from '../control/play-ownership.ts'
import type { ActiveRun, CoreState } from '../core-state.ts'
import { createPerChat } from '../per-chat.ts'
import type { RunReader } from '../runtime/run-reader.ts'
import type { ManifestCache } from './manifest-cache.ts'
import { createRunContext } from './run-context.ts'
import { createToolServers } from './tool-servers.ts'
import { createTurnHooks } from './turn-hooks.ts'

export interface RunToolsOptions {
  state: CoreState
  play: PlayOwnership
  planMode: PlanMode
  checklists: Checklists
  history: EditHistory
  topicChanges: Pick<TopicChanges, 'add'>
  manifests: Pick<ManifestCache, 'outdate'>
  canUseToolFor: ReturnType<typeof createPermissionCallback>
  skills: ChatEphemeralStore
  screenshots: Pick<ScreenshotStore, 'saveUiScreenshot'>
  motionClips: Pick<MotionStore, 'saveMotionGif'>
  buckets: Pick<MemoryBuckets, 'memoryOf'>
  buildStudioServer(studio: StudioClient, context: ToolServerContext, mode: ActiveRun['mode'], caps: RunCaps): McpServer
}

export interface RunToolsRequest {
  reader: RunReader
  caps: RunCaps
  blender?: BlenderContext
  provider: ProviderEnv
  model: string
  images?: RunImage[]
  isCompaction: boolean
  trackCall: ToolServerContext['trackCall']
}

/** Gives a run its tools, and all that watches over their use. */
export function createRunTools(options: RunToolsOptions) {
  const { canUseToolFor, skills, buckets, topicChanges, buildStudioServer } = options
  // Keyed by the chat key and held by the outer function, so these live as long as the tools'
  // factory and not just for one run.
  const verificationFor = createPerChat(() => new VerificationTracker({ canSee: true }))
  const consoleAccumulatorFor = createPerChat(() => new ConsoleAccumulator())

  return (run: ActiveRun, request: RunToolsRequest) => {
    const { reader, caps, blender, provider, model, images = [], isCompaction, trackCall } = request
    const verification = verificationFor(run.chatKey)
    // The tracker may come from an earlier run of the chat, so it is told that a new one begins.
    // Only an explicit false counts as being unable to see.
    verification.beginRun(caps.vision !== false)
    const budget = createRunBudget()
    const shared = { ...options, run, reader, verification }

    // Whatever the context returns besides these two is passed on whole to the turn hooks below. A
    // new field there reaches the hooks without a change here.
    const { context, takeEditStat, ...leftBehind } = createRunContext({
      ...shared,
      provider,
      model,
      getRunAttachments: () => images,
      trackCall,
      console: consoleAccumulatorFor(run.chatKey),
      // A function and not a number, so that each caller gets the time at the moment of asking.
      elapsedMs: () => budget.stats().elapsedMs,
      registerActiveSkill: (name, layout, text) => skills.activate(run.chatKey, name, layout, text),
      memory: buckets.memoryOf(run, (change) => void topicChanges.add(run.id, change)),
    })
    // The two results go different ways: canUseTool is returned for the runtime to ask, and guard
    // goes into the tool servers and the Studio server's context.
    const { canUseTool, guard } = createPermittedCalls(
      canUseToolFor({
        run,
        tools: new Set(toolsForMode(run.mode, caps)),
        // servers and onFaultyCall are constants declared further down. Naming them directly here
        // would throw a ReferenceError, so the arrows put off the lookup. Neither may be called
        // before the hooks below have been created.
        attachPlanTools: () => servers.attachPlanTools(),
        onFaultyCall: (...call) => onFaultyCall(...call),
      }),
    )
    const servers = createToolServers({
      ...shared,
      guard,
      // Stands after the spread, because shared carries the option of the same name with four
      // parameters. This one replaces it and leaves only the Studio client to be given.
      buildStudioServer: (studio) => buildStudioServer(studio, { ...context, blender, guard }, run.mode, caps),
    })
    // Comes last, since it needs the budget and what the context left behind; its onFaultyCall
    // completes the circle with the permission check.
    const { hooks, endedTurn, whyStuck, onFaultyCall } = createTurnHooks({
      ...shared,
      ...leftBehind,
      budget,
      isCompaction,
    })
    return {
      servers,
      hooks,
      endedTurn,
      whyStuck,
      takeEditStat,
      // Called by runs.ts when the user's message reaches the conversation during the run.
      noteUserMessage: () => verification.noteUserMessage(),
      canUseTool,
    }
  }
}

export type RunTools = ReturnType<typeof createRunTools>
