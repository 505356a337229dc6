import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { change, createStore } from '../../base/store.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'
import { type ChatActivity, isTurnInProgress } from './activity.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { EventHandlers } from './run-events.ts'

/** The text of the row that marks where plan mode was turned on. */
const PLAN_MODE_MARKER_TEXT = 'on'

const isPlanSwitchEntry = ({ kind, text }: LogEntry) =>
  kind === 'plan-mode' || (kind === 'tool-call' && text === 'enter_plan_mode')

/** The newest place in the log where plan mode was turned on; only there it can be left again. */
export const latestPlanSwitchId = (log: readonly LogEntry[]): string | undefined => log.findLast(isPlanSwitchEntry)?.id

interface PlanModeChange {
  prev: boolean
  next: boolean
  logLength: number
  /** The chat was only loaded. */
  fromLoad: boolean
  busy: boolean
}

/** Whether the change deserves a row: a run that switches shows it as its own step. */
export const shouldAppendPlanModeMarker = ({ prev, next, logLength, fromLoad, busy }: PlanModeChange): boolean =>
  !prev && next && logLength > 0 && !fromLoad && !busy

export interface PlanModeState {
  /** Whether plan mode is on for the agent. */
  planMode: boolean
  /** The user switched during a turn; it holds from the next message on. */
  planModeNext?: boolean
}

export interface PlanModeOptions {
  bridge: Tesselyn
  chatId(): string | undefined
  log: ChatLog
  run: CurrentRun
  activity(): ChatActivity
}

/** Whether the agent plans before it changes anything. */
export function createPlanMode({ bridge, chatId, log, run, activity }: PlanModeOptions) {
  const state = createStore<PlanModeState>({ planMode: false })

  function show(on: boolean, { fromLoad = false } = {}) {
    const prev = state.get().planMode
    change(state, { planMode: on })
    const { busy } = run.state.get()
    if (shouldAppendPlanModeMarker({ prev, next: on, logLength: log.rows().length, fromLoad, busy })) {
      log.appendLog('plan-mode', PLAN_MODE_MARKER_TEXT)
    }
  }

  /** Returns whether the chat is in plan mode now, or nothing when the application could not be told. */
  async function tell(id: string, on: boolean): Promise<boolean | undefined> {
    change(state, { planModeNext: undefined })
    try {
      const isOn = await bridge.setPlanMode(id, on)
      show(isOn)
      return isOn
    } catch (cause) {
      console.warn('[chat] setPlanMode failed', { chatId: id, cause })
      return undefined
    }
  }

  return {
    state,
    loaded: (on: boolean) => show(on, { fromLoad: true }),
    /** The user has approved a plan, which ends plan mode, also for the next message. */
    planApproved() {
      change(state, { planModeNext: undefined })
      show(false)
    },
    /** The agent has switched plan mode. What the user has chosen for the next message still holds. */
    events: { 'plan-mode': ({ on }) => show(on) } satisfies Partial<EventHandlers>,

    /** Returns true when plan mode is off now. During a turn the change waits for the next message. */
    async toggle(on: boolean): Promise<boolean> {
      if (isTurnInProgress(activity())) {
        change(state, { planModeNext: on === state.get().planMode ? undefined : on })
        return false
      }
      return (await tell(chatId() ?? '', on)) === false
    },

    /** Before a message goes out. */
    async applyNext(id: string): Promise<void> {
      const { planModeNext } = state.get()
      if (planModeNext !== undefined) await tell(id, planModeNext)
    },

    /** Reads plan mode again, since a run may have changed it. */
    async reread(): Promise<void> {
      const id = chatId()
      const { activeRunId } = run.state.get()
      if (!id) return
      try {
        const isOn = await bridge.getPlanMode(id)
        const now = run.state.get()
        if (!now.busy && now.activeRunId === activeRunId) show(isOn)
      } catch {
        // Asked again after the next run.
      }
    },

    /** The new chat gets its id. */
    async moveTo(newChatId: string): Promise<void> {
      if (!state.get().planMode) return
      try {
        await bridge.setPlanMode(newChatId, true)
        await bridge.setPlanMode('', false)
      } catch (cause) {
        console.warn('[chat] failed to carry plan mode to new chat', { chatId: newChatId, cause })
      }
    },
  }
}

export type PlanMode = ReturnType<typeof createPlanMode>
