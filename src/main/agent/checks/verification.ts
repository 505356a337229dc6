import { fieldsOf, isRecord, textOf, trimmedText } from '../../../shared/outside-data.ts'
import type { ScriptEditOp } from '../../../shared/reviews.ts'
import { CHECK_OWED_TOOLS } from '../../../shared/tool-names.ts'
import { toScriptReadPath } from '../../studio/paths.ts'
import { normalizeAction, normalizeKeyCode } from '../../studio/play-input.ts'
import { type AppliedScriptEdit, READ_BACK_MARKER } from '../../studio/script-edits.ts'
import { readScriptEdit } from '../../tools/scripts/script-edit-input.ts'
import { RUNNING_GAME_NOTE } from '../../tools/toolbox.ts'
import { onlyReads } from './reading-luau.ts'
import {
  CORE_LOOP_UNPROBED_REASON,
  INPUT_UNPROBED_REASON,
  READ_BACK_REASON,
  RETRY_SUMMARY_SUFFIX,
  UI_UNCHECKED_REASON,
  unverifiedReason,
  VISUAL_UNSEEN_REASON,
} from './verification-reasons.ts'

type ToolInput = Record<string, unknown>

const LOOK_TOOLS = ['get_console_output', 'screen_capture', 'visual_check', 'ui_layout_check']
/** Checks that count only when their result has a picture. */
const SIGHT_TOOLS = ['screen_capture', 'visual_check']

const MULTI_SCRIPT_BUILD = 2
const SCENE_CHANGES_BEFORE_LOOK = 3
/** After this time a run may end although checks are missing. */
const VERIFY_GATE_MAX_ELAPSED_MS = 30 * 60_000

/** What a line binds to input. A later edit may change the rest of that line. */
const INPUT_BINDING =
  /^.*?(?:InputBegan|InputEnded|ContextActionService|ProximityPrompt|MouseButton1Click|Activated|mouse\.Button1Down)/
const VISUAL_CODE =
  /Instance\.new\(|\.(?:Size|Color|CFrame|Position|Transparency|Material|Texture|Image|TextColor3|BackgroundColor3)\s*=(?!=)|SurfaceGui|BillboardGui|ScreenGui|ParticleEmitter|Highlight|PointLight|SurfaceLight|SpotLight/
// Reads a call's input as JSON text, where the quotes of the code are escaped.
const SCREEN_GUI_CREATION = /Instance\.new\(\s*\\*"ScreenGui\\*"|OrvaneUI/

/** The lines that an edit adds and those that it removes, without those that it only quotes to find its place. */
function changedLines(edits: readonly ScriptEditOp[]): { added: string[]; removed: string[] } {
  const linesOf = (text: string) => new Set(text.split('\n').map((line) => line.trim()))
  const texts = edits.map(({ oldString, newString }) => ({ before: linesOf(oldString), after: linesOf(newString) }))
  return {
    added: texts.flatMap(({ before, after }) => [...after].filter((line) => !before.has(line))),
    removed: texts.flatMap(({ before, after }) => [...before].filter((line) => !after.has(line))),
  }
}

/** The code that decides whether a change alters how the place looks. */
function changedCode(name: string, input: ToolInput): string {
  if (name !== 'edit_script') return textOf(input.code)
  const { added, removed } = changedLines(readScriptEdit(input).edits)
  return [...added, ...removed].join('\n')
}

const isRunningGame = (input: ToolInput) => input.datamodel_type === 'Server' || input.datamodel_type === 'Client'

/** The agent runtime delivers a tool's result in several forms. */
function readResult(result: unknown) {
  const reply = isRecord(result) ? result : { content: result }
  const content = (Array.isArray(reply.content) ? reply.content : []).filter(isRecord)
  const structured = fieldsOf(reply.structuredContent)
  const statusOf = (part: unknown) => fieldsOf(part).status
  const texts = content.filter((block) => block.type === 'text').map((block) => trimmedText(block.text))
  const isNote = (text: string) => text.startsWith(RUNNING_GAME_NOTE)
  return {
    isError: reply.isError === true,
    /** The call was not told where to work, and found the game running. */
    cameFromGame: texts.some(isNote),
    text: texts
      .filter((text) => !isNote(text))
      .join('\n')
      .trim(),
    // The runtime hands pictures over in the form in which the model gets them.
    returnedImage: content.some(
      (block) => block.type === 'image' && Boolean((isRecord(block.source) ? block.source : block).data),
    ),
    playtestStatus: statusOf(structured.verification),
    uiLayout: statusOf(structured.uiLayout),
  }
}

function drivesStep(kind: 'keyboard' | 'mouse', step: unknown): boolean {
  if (!isRecord(step) || typeof step.action !== 'string') return false
  const action = normalizeAction(kind, step.action)
  if (!action || action === 'wait' || action === 'moveTo') return false
  if (kind === 'mouse') return true
  if (action === 'textInput') return Boolean(trimmedText(step.text_inputs))
  return typeof step.key_code === 'string' && normalizeKeyCode(step.key_code) !== undefined
}

/** Whether the call really pressed, clicked or walked. */
function drivesInput(name: string, input: ToolInput): boolean {
  const hasTarget = Boolean(trimmedText(input.instance_path))
  if (name === 'click_gui') return hasTarget
  if (name !== 'play_input') return false
  const { kind, actions } = input
  if (kind === 'navigate') return hasTarget || [input.x, input.y, input.z].every(Number.isFinite)
  return (
    (kind === 'keyboard' || kind === 'mouse') &&
    Array.isArray(actions) &&
    actions.some((step) => drivesStep(kind, step))
  )
}

const newRun = () => ({
  changes: 0,
  sceneChanges: 0,
  /** Changes whose code alters how the place looks. */
  visualEdits: 0,
  /** The latest change still lacks evidence. */
  unverified: false,
  runtimeChanged: false,
  failedRuntimeCheck: false,
  /** A control was driven and nobody has looked at what it did. */
  manualInputPending: false,
  uiUnchecked: false,
  userSpokeSinceChange: false,
  /** Scripts that hold something else than their last edit should have left. */
  mismatched: new Set<string>(),
  /** The reasons that the agent has been given since the last change. */
  demanded: new Set<string>(),
})

/**
 * Holds the agent of one chat to checking what it changed. It watches the finished tool calls and judges evidence,
 * not intentions: a check counts only when its result shows what it was meant to show.
 */
export class VerificationTracker {
  #canSee: boolean
  #run = newRun()
  /** Rises with every change, so that a check which began before a change cannot vouch for it. */
  #revision = 0
  #checkedSinceChange = new Set<string>()
  #scriptTargets = new Set<string>()
  #uiBuilders = new Set<string>()
  /** What reacts to input, by script, and was written since something was last pressed. */
  #unpressed = new Map<string, Set<string>>()
  /** Somebody has seen the place since its last change. */
  #looked = true
  /** The game has been played since the last change, and what it did was read. */
  #loopProbed = false

  constructor({ canSee }: { canSee: boolean }) {
    this.#canSee = canSee
  }

  beginRun(canSee: boolean): void {
    this.#canSee = canSee
    this.#revision += 1
    this.#run = newRun()
  }

  /** Taken when a call is admitted and handed back with its result. */
  captureRevision(): number {
    return this.#revision
  }

  noteUserMessage(): void {
    this.#run.userSpokeSinceChange = true
  }

  /** The user has taken an edit back. What it bound to input cannot be pressed any more. */
  editUndone(applied: AppliedScriptEdit): void {
    const path = toScriptReadPath(applied.targetFile)
    if (applied.kind === 'create') this.#instanceDeleted(path)
    else this.#bindingsChanged(path, { added: [], removed: changedLines(applied.edits).added })
  }

  /** Running the check again would give the answer it gave already. */
  unchangedSinceLastRun(name: string): boolean {
    return this.#checkedSinceChange.has(name)
  }

  owesVerification(): boolean {
    return !this.#run.userSpokeSinceChange && this.#run.unverified
  }

  onToolDone(name: string, input: ToolInput = {}, result?: unknown, admittedAt?: number): void {
    const shown = readResult(result)
    const isLuau = name === 'execute_luau'
    const isInGame = isRunningGame(input) || shown.cameFromGame
    // Luau that only reads the saved place changes nothing, and shows nothing of the game.
    if (isLuau && !isInGame && onlyReads(textOf(input.code))) return
    // Luau in the running game leaves the place as it was.
    const changesPlace = CHECK_OWED_TOOLS.has(name) && !(isLuau && isInGame)
    const changesScene = changesPlace && name !== 'edit_script'
    if (!changesPlace && admittedAt !== undefined && admittedAt !== this.#revision) return

    if (
      name === 'playtest' &&
      (shown.isError || shown.playtestStatus === 'failed' || shown.playtestStatus === 'incomplete')
    ) {
      this.#playtestFailed()
    } else if (name === 'ui_layout_check' && (shown.isError || shown.uiLayout !== 'passed')) {
      this.#checkedSinceChange.delete(name)
      if (this.#run.changes > 0 && this.#uiBuilders.size > 0) this.#run.uiUnchecked = true
    } else if (shown.isError) {
      // A call that failed shows nothing and changed nothing.
    } else if (changesPlace) {
      this.#placeChanged(changesScene)
      if (name === 'edit_script') this.#scriptEdited(input, shown.text.includes(READ_BACK_MARKER))
      if (name === 'delete_instance') this.#instanceDeleted(toScriptReadPath(trimmedText(input.path)))
      if (VISUAL_CODE.test(changedCode(name, input))) this.#run.visualEdits += 1
    } else {
      this.#placeChecked(name, input, shown)
    }
  }

  /** Why the agent should go on instead of ending its turn. */
  reasonToVerify(elapsedMs = 0): string | undefined {
    const reason = elapsedMs < VERIFY_GATE_MAX_ELAPSED_MS ? this.#firstReason() : undefined
    return reason && reason + RETRY_SUMMARY_SUFFIX
  }

  /**
   * Like `reasonToVerify`, but gives each reason only once while the place stays as it is: the user may have forbidden
   * tests, and an agent that has answered "unverified" must be able to end its turn.
   */
  demandVerification(elapsedMs: number): string | undefined {
    const reason = this.reasonToVerify(elapsedMs)
    if (!reason || this.#run.demanded.has(reason)) return undefined
    this.#run.demanded.add(reason)
    return reason
  }

  #firstReason(): string | undefined {
    const run = this.#run
    const isBuild = this.#scriptTargets.size >= MULTI_SCRIPT_BUILD
    if (run.userSpokeSinceChange) return undefined
    if (run.mismatched.size > 0) return READ_BACK_REASON
    if (run.uiUnchecked) return UI_UNCHECKED_REASON
    if (run.changes === 0) return undefined
    if (isBuild && !this.#loopProbed) return CORE_LOOP_UNPROBED_REASON
    if (this.#unpressed.size > 0) return INPUT_UNPROBED_REASON
    const changesTheLook = run.sceneChanges >= SCENE_CHANGES_BEFORE_LOOK || run.visualEdits > 0 || isBuild
    if (this.#canSee && !this.#looked && changesTheLook) return VISUAL_UNSEEN_REASON
    return run.unverified ? unverifiedReason(run.changes) : undefined
  }

  #playtestFailed(): void {
    const run = this.#run
    this.#checkedSinceChange.delete('playtest')
    this.#loopProbed = false
    run.unverified = run.changes > 0
    run.manualInputPending = false
    run.failedRuntimeCheck ||= run.runtimeChanged
  }

  #placeChanged(scene: boolean): void {
    const run = this.#run
    this.#revision += 1
    this.#checkedSinceChange.clear()
    this.#looked = false
    this.#loopProbed = false
    run.changes += 1
    run.demanded.clear()
    if (scene) run.sceneChanges += 1
    run.unverified = true
    run.manualInputPending = false
    run.userSpokeSinceChange = false
  }

  #scriptEdited(input: ToolInput, mismatch: boolean): void {
    const run = this.#run
    run.runtimeChanged = true
    const target = trimmedText(input.target_file)
    if (!target) return
    const path = toScriptReadPath(target)
    this.#bindingsChanged(path, changedLines(readScriptEdit(input).edits))
    this.#scriptTargets.add(path)
    if (mismatch) run.mismatched.add(path)
    else run.mismatched.delete(path)
    if (SCREEN_GUI_CREATION.test(JSON.stringify(input))) this.#uiBuilders.add(path)
    if (this.#uiBuilders.has(path)) run.uiUnchecked = true
  }

  #bindingsChanged(path: string, { added, removed }: ReturnType<typeof changedLines>): void {
    const unpressed = new Set(this.#unpressed.get(path))
    const bindingsIn = (lines: string[]) => lines.flatMap((line) => line.match(INPUT_BINDING)?.[0] ?? [])
    for (const binding of bindingsIn(removed)) unpressed.delete(binding)
    for (const binding of bindingsIn(added)) unpressed.add(binding)
    if (unpressed.size > 0) this.#unpressed.set(path, unpressed)
    else this.#unpressed.delete(path)
  }

  /** Nobody can press, read or measure what went with its script. */
  #instanceDeleted(path: string): void {
    for (const scripts of [this.#unpressed, this.#uiBuilders, this.#run.mismatched]) {
      for (const script of scripts.keys()) {
        if (script === path || script.startsWith(`${path}.`)) scripts.delete(script)
      }
    }
    if (this.#uiBuilders.size === 0) this.#run.uiUnchecked = false
  }

  #placeChecked(name: string, input: ToolInput, shown: ReturnType<typeof readResult>): void {
    const run = this.#run
    if (name === 'script_read') run.mismatched.delete(toScriptReadPath(trimmedText(input.target_file)))
    if (name === 'ui_layout_check') {
      run.uiUnchecked = false
      this.#checkedSinceChange.add(name)
    }

    const wasJudged = name === 'visual_check' && input.independent === true && shown.text !== ''
    const saw = wasJudged || (shown.returnedImage && [...SIGHT_TOOLS, 'playtest'].includes(name))
    if (saw) this.#looked = true

    if (name === 'playtest') {
      if (shown.playtestStatus === 'passed' || shown.playtestStatus === 'not-tested') this.#checkedSinceChange.add(name)
      if (shown.playtestStatus === 'passed') {
        run.failedRuntimeCheck = false
        this.#loopProbed = true
      }
      if (shown.playtestStatus === 'passed' || (shown.playtestStatus === 'not-tested' && !run.runtimeChanged)) {
        run.unverified = false
      }
      return
    }
    if (drivesInput(name, input)) {
      if (input.kind !== 'navigate') this.#unpressed.clear()
      run.manualInputPending = true
      return
    }
    const showsEffect = (name === 'execute_luau' && shown.text !== '') || (SIGHT_TOOLS.includes(name) && saw)
    if (run.manualInputPending && !run.failedRuntimeCheck && showsEffect) {
      run.manualInputPending = false
      run.unverified = false
      this.#loopProbed = true
      return
    }
    if (LOOK_TOOLS.includes(name) && !run.runtimeChanged && (saw || !SIGHT_TOOLS.includes(name))) {
      run.unverified = false
    }
  }
}
