import type { DiffCounts, RunImage } from '../../shared/agent-events.ts'
import type { Outcome } from '../../shared/outcome.ts'
import type { NextStepTask, PlanProgressUpdate, TodoItem } from '../../shared/plans.ts'
import type { ShowResultValue } from '../../shared/result-cards.ts'
import type { BlenderContext } from '../blender/runtime.ts'
import type { ConsoleAccumulator } from '../capture/console-accumulator.ts'
import type { MemoryBridge } from '../memory/memory-buckets.ts'
import type { ProviderEnv } from '../provider.ts'
import type { RunHooks } from '../run-hooks.ts'
import type { MotionStore } from '../stores/motion-clips.ts'
import type { McpImage } from '../studio/pictures.ts'
import type { AppliedScriptEdit, MadeEdit, ScriptEditProposal } from '../studio/script-edits.ts'
import type { LibraryDocs } from './docs/library-docs.ts'
import type { CallHandler, ToolRunner } from './tool.ts'

/** What the tools need from their caller: a run of a chat, or the session of another agent. */
export interface ToolServerContext {
  runId: string
  /** The Studio window that the tools work on; without one it is whichever is active. */
  windowId?: string | null
  /** Fires when the run is stopped. */
  signal: AbortSignal
  /** The run's model and its endpoint, for checks that ask a model themselves. */
  provider: ProviderEnv
  model: string

  edits: ScriptEditing
  memory: MemoryBridge
  /** What the chat has read of Studio's Output window. */
  console: ConsoleAccumulator
  /** Notes that the chat has the skill now; `first` when it is new there. */
  registerActiveSkill(name: string, layout: string | undefined, text: string): { first: boolean }
  libraryDocs?: LibraryDocs
  /** The pictures that came with the user's message. */
  getRunAttachments?(): RunImage[]
  /** Left out where there is no chat to show anything in. */
  chat?: ChatSurface
  /** Adds the Blender tools. */
  blender?: BlenderContext
  /** Why this computer cannot have Blender. */
  whyNoBlender?(): string | undefined

  /** What a check found, for the core alone: the model reads the result's text. */
  onFindings(toolUseId: string, findings: Record<string, unknown>): void
  onShapeEvent?: RunHooks['onShapeEvent']
  /** Called after each call that may have changed the place. */
  onPlaceChange?(): void
  /** True when the place is as it was when this check last ran well. */
  unchangedSinceLastRun?(tool: string): boolean
  /** Runs each call, so that the run knows which ones began and what they answered. */
  trackCall?(
    call: { name: string; input: unknown; toolUseId: string },
    run: () => ReturnType<ToolRunner>,
  ): ReturnType<ToolRunner>
  /** Lets no call reach the tool of this name, as the runtime calls it, before it was decided about. */
  guard?(name: string, run: CallHandler): CallHandler
  /** Called when a tool that was to start Play has found the user playing: Play stays on after the run. */
  leavePlayToUser?(): void
  /** Admits the tools that start Play. */
  wrapHandler?(tool: string, run: ToolRunner): ToolRunner
}

export interface ScriptEditing {
  /** Writes a checked edit, in turn with everything else that changes the place. */
  applyProposal(proposal: ScriptEditProposal): Promise<Outcome<MadeEdit>>
  onApplied(applied: AppliedScriptEdit, lines: DiffCounts): void
  /** Where the run has no window of its own: the one to edit now. */
  resolveEditPlace?(): Promise<string | undefined>
}

/** The cards and lists that the agent fills in the chat. */
export interface ChatSurface {
  onSetTaskList(items: TodoItem[]): void
  /** Of the approved plan. */
  getActivePlanStepCount(): number | undefined
  onPlanProgress(update: PlanProgressUpdate): void
  /** Why the turn is not ready to end. */
  nextStepsBlocker(): string | undefined
  onSuggestNextSteps(tasks: NextStepTask[]): void
  onShowResult(value: ShowResultValue): void
  onOfferAction(action: 'new_chat' | 'enable_3d'): void
  /** Fails when the picture cannot be kept. */
  showScreenshot(shot: { label: string; image: McpImage }): Promise<void>
  /** The agent shares one screenshot a run. */
  hasSharedUiScreenshotThisRun(): boolean
  markSharedUiScreenshotThisRun(): void
  saveMotionGif: MotionStore['saveMotionGif']
  onUiMotion(clip: { label: string; motionId: string; frameCount: number }): void
}
