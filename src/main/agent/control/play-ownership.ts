import { errorMessage, type Outcome, refuse } from '../../../shared/outcome.ts'
import type { StudioState } from '../../../shared/studio.ts'
import { waitForCondition } from '../../../shared/timing.ts'
import { bareToolName, MUTATING_TOOL_KINDS, PLAY_TOOLS } from '../../../shared/tool-names.ts'
import type { RunId } from '../../keys.ts'
import { isWindowClosed, linkToWindow } from '../../studio/studio-windows.ts'
import type { ActiveRun, CoreState } from '../core-state.ts'

export const PLAY_CONFLICT = 'Play mode is already active from another chat. Stop it there first.'

/** A change of another run waits this long for the end of a game that is being stopped. */
const STOPPING = { timeoutMs: 8_000, intervalMs: 100 }

/** Who can hold Play: a run, or the session of another agent, which says itself how it is ended. */
export interface PlayOwner {
  readonly id: string
  /** The Studio window in which it plays; left out, it is the one that the user works in. */
  readonly windowId?: string | null
  end?(): Promise<void>
}

interface Hold {
  readonly owner: PlayOwner
  /** Set while the game of an ended owner is stopped. Resolves to whether none is left. */
  cleanup?: Promise<boolean>
  /** Set when the owner has ended and Studio did not confirm that its game has. */
  isLeftBehind?: boolean
}

const saysPlay = ({ mode, availableDataModels: models }: StudioState): boolean =>
  /play/i.test(mode) || models.includes('Server') || models.includes('Client')

export const confirmedEdit = (report: StudioState): boolean =>
  !saysPlay(report) && [report.mode, ...report.availableDataModels].some((name) => /edit/i.test(name))

export interface PlayOwnershipOptions {
  state: CoreState
  refreshSnapshot(): Promise<unknown>
}

/** Studio has one Play for everybody: while a run tests in it, no other may change the place. */
export function createPlayOwnership({ state, refreshSnapshot }: PlayOwnershipOptions) {
  let hold: Hold | undefined
  let exiting: Promise<Outcome> | undefined
  /** The Play tools that run now. */
  const playHandlers = new Map<PlayOwner, Set<Promise<unknown>>>()

  /** Whether a game that Orvane has started still runs in the owner's window, as far as Studio has told. */
  function hasGame(owner: PlayOwner): boolean {
    const { studio, snapshot } = state
    const windowId = owner.windowId ?? snapshot?.placeId
    const windows = snapshot?.connected ? snapshot.studios : []
    if (windows.length > 0 && !windows.some(({ id }) => id === windowId)) return false
    return !studio || linkToWindow(studio, windowId).hasStartedPlay()
  }

  /** A run holds Play until it ends; the session of another agent, which may stay open for days, only while it uses it. */
  function currentHold(): Hold | undefined {
    const isIdleSession = hold?.owner.end && !hold.cleanup && !playHandlers.has(hold.owner)
    if (hold && isIdleSession && !hasGame(hold.owner)) hold = undefined
    return hold
  }

  /** The game of a run that was stopped is over within moments, once its Play tools and Studio have followed. */
  function isBeingStopped(): boolean {
    const run = hold && state.runs.get(hold.owner.id as RunId)
    return exiting !== undefined || hold?.cleanup !== undefined || run?.abort.signal.aborted === true
  }

  /** With an owner, stops only a game that Orvane has started: the one that runs may be the user's own. */
  async function stopStudioPlayIfNeeded(owner?: PlayOwner): Promise<Outcome> {
    // Kept in a variable, since the link may be replaced during the calls.
    const client = state.studio
    if (!client) return refuse('Studio is not connected.')
    const windowId = owner?.windowId || state.snapshot?.placeId
    // Play ended with its window.
    if (await isWindowClosed(client, windowId)) return { ok: true }
    const studio = linkToWindow(client, windowId)
    const { state: report } = await studio.getStudioState()
    if (!report) return refuse('Studio state could not be confirmed. Reconnect, then use Exit Play to recover.')

    if (confirmedEdit(report)) return { ok: true }
    if (!saysPlay(report)) {
      return refuse('Studio did not report Edit mode. Reconnect, then use Exit Play to recover.')
    }

    const studioId = windowId || (await studio.getActiveStudioId())
    if (!studioId) return refuse('No Studio window id. Open one place, then try Exit Play again.')
    const window = client.forWindow(studioId)
    const stopped = await (owner ? window.stopOwnPlay() : window.call('start_stop_play', { is_start: false }))
    return stopped.ok ? { ok: true } : refuse(stopped.error || 'Could not exit Play. Press Stop in Studio, then retry.')
  }

  /** True once Studio is back in Edit; until then the ended run keeps Play, so that nobody changes a running game. */
  function cleanupOwnedPlay(held: Hold): Promise<boolean> {
    held.cleanup ??= (async () => {
      await Promise.all(playHandlers.get(held.owner) ?? [])
      const stopped = await stopStudioPlayIfNeeded(held.owner)
      held.cleanup = undefined
      if (stopped.ok && hold === held) hold = undefined
      if (!stopped.ok) {
        held.isLeftBehind = true
        console.warn('[agent] Play not ended', { runId: held.owner.id, reason: stopped.error })
      }
      return stopped.ok
    })()
    return held.cleanup
  }

  async function exitPlay(): Promise<Outcome> {
    if (!state.studio) return refuse('Studio is not connected.')
    const held = currentHold()
    if (held?.owner.end) {
      await held.owner.end()
    } else if (held) {
      state.stop('user', held.owner.id as RunId)
      if (!(await cleanupOwnedPlay(held))) {
        return refuse('Studio could not confirm Edit mode. Press Stop in Studio, reconnect, then retry Exit Play.')
      }
    }
    const stopped = await stopStudioPlayIfNeeded()
    if (!stopped.ok) return stopped
    if (hold === held) hold = undefined
    await refreshSnapshot()
    return { ok: true }
  }

  /** Play stays with its owner until the work of a Play tool is done, and is not stopped under it. */
  async function whilePlayIsUsed<Result>(owner: PlayOwner, use: () => Promise<Result>): Promise<Result> {
    const uses = playHandlers.get(owner) ?? new Set()
    playHandlers.set(owner, uses)
    const work = use()
    const settled = work.catch(() => {})
    uses.add(settled)
    try {
      return await work
    } finally {
      uses.delete(settled)
      if (uses.size === 0) playHandlers.delete(owner)
    }
  }

  return {
    /** No Play tool is running. */
    isFree: (): boolean => playHandlers.size === 0,

    /** True when a changing tool must wait because Play belongs to another run or is being left. */
    playModeConflict(owner: PlayOwner, toolName: string): boolean {
      const held = currentHold()
      return (
        MUTATING_TOOL_KINDS.has(toolName) && (exiting !== undefined || (held !== undefined && held.owner !== owner))
      )
    },

    /** Asked before `playModeConflict`, so that a change is not refused because of a game that is about to end. */
    async whenStopped(signal?: AbortSignal): Promise<void> {
      await waitForCondition(() => !isBeingStopped(), { ...STOPPING, signal })
    },

    /** Called when a changing call was admitted: one that starts Play takes it. */
    markPlayModeIfNeeded(owner: PlayOwner, toolName: string, input: Record<string, unknown>) {
      const tool = bareToolName(toolName)
      if (!PLAY_TOOLS.has(tool) || (tool === 'start_stop_play' && input.is_start !== true)) return
      hold = { owner }
    },

    holds: (owner: PlayOwner): boolean => currentHold()?.owner === owner,

    /** After the owner's own successful stop of Play. */
    released(owner: PlayOwner) {
      if (hold?.owner === owner && !hold.cleanup && !playHandlers.has(owner)) hold = undefined
    },

    /** When the user already played, so that nobody waits for the end of this owner. */
    leaveToUser(owner: PlayOwner) {
      if (hold?.owner === owner && !hold.cleanup) hold = undefined
    },

    /** Returns Studio to Edit when the ended run holds Play. */
    runEnded(run: ActiveRun) {
      if (hold?.owner === run) void cleanupOwnedPlay(hold)
    },

    /** Returns Studio to Edit when the closed session of another agent holds Play, and waits until that is done. */
    async giveBackFor(owner: PlayOwner) {
      await Promise.all(playHandlers.get(owner) ?? [])
      if (hold?.owner === owner) await cleanupOwnedPlay(hold)
    },

    whilePlayIsUsed,

    /** Called when Studio has responded: the game of an ended run may still be there because Studio was away then. */
    endLeftBehindGame() {
      if (hold?.isLeftBehind) void cleanupOwnedPlay(hold)
    },

    /** When the application ends: nobody would be left to return Studio to Edit. */
    async giveBack() {
      if (hold) await cleanupOwnedPlay(hold)
    },

    /** Refuses the Play tools of a stopped run, and keeps Play alive while one of them works. */
    wrapHandler<Args extends unknown[], Result>(
      run: ActiveRun,
      tool: string,
      handler: (...args: Args) => Promise<Result>,
      refuseCall: (message: string) => Result,
    ): (...args: Args) => Promise<Result> {
      if (!PLAY_TOOLS.has(tool)) return handler
      return async (...args) => {
        if (exiting || state.runGone(run)) return refuseCall('This run has stopped. Play was not started.')
        return whilePlayIsUsed(run, () => handler(...args))
      }
    },

    /** Lets the user free Play when Studio does not leave it. */
    exitStudioPlay(): Promise<Outcome> {
      exiting ??= exitPlay()
        .catch((cause) => refuse(errorMessage(cause)))
        .finally(() => {
          exiting = undefined
        })
      return exiting
    },
  }
}

export type PlayOwnership = ReturnType<typeof createPlayOwnership>
