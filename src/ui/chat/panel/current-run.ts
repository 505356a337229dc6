import type { TodoItem } from '../../../shared/plans.ts'
import { change, createStore } from '../../base/store.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'
import type { WaitReason } from '../../transcript/steps/live-status.ts'
import type { LiveWords } from '../../transcript/steps/tools.ts'
import { unfinishedChecklist } from './log-rows.ts'

export interface CurrentRunState {
  /** A run works, and does not wait for an answer to its plan. */
  busy: boolean
  /** Stays set after the run ends, so that its late events are taken until the next run. */
  activeRunId?: string
  /** The run has not ended, though it may wait for an answer to its plan. */
  isLive: boolean
  /** The place in which the run works. The user may have opened another one since. */
  runPlaceKey?: string
  /** Studio cut the run off. Whether its turn goes on is decided once Studio is back. */
  isCutOff: boolean
  /** The model has answered since the run began or went on. */
  modelReached: boolean
  /** What a run waits for before the model can answer. */
  waitReason?: WaitReason
  /** What the agent is doing, or false while it writes or asks. */
  activity?: LiveWords | false
  runStartedAt?: number
  /** What the agent has set out to do, in its own words. */
  activeChecklist?: TodoItem[]
}

const RESTING: Partial<CurrentRunState> = {
  busy: false,
  runStartedAt: undefined,
  activity: undefined,
  waitReason: undefined,
}

/** The run that a chat's panel follows. */
export function createCurrentRun() {
  const state = createStore<CurrentRunState>({ busy: false, isLive: false, isCutOff: false, modelReached: false })
  const work = (fields: Partial<CurrentRunState>) =>
    change(state, {
      ...fields,
      busy: true,
      modelReached: false,
      waitReason: undefined,
      activity: undefined,
      runStartedAt: Date.now(),
    })

  return {
    state,
    begin: (runId: string, runPlaceKey?: string) =>
      work({ activeRunId: runId, isLive: true, isCutOff: false, runPlaceKey }),
    /** The run works again after it waited for the user, unless it has ended meanwhile. */
    goOn: () => state.get().isLive && work({}),
    /** Joins a run of an earlier page. */
    adopt: (runId: string, fields: Pick<CurrentRunState, 'busy' | 'modelReached' | 'runPlaceKey'>) =>
      change(state, { activeRunId: runId, isLive: true, ...fields }),
    /** The chat was loaded, or has lost rows. */
    restoreChecklist: (rows: readonly LogEntry[]) => change(state, { activeChecklist: unfinishedChecklist(rows) }),
    reachModel: () => change(state, { modelReached: true, waitReason: undefined }),
    show: (activity?: LiveWords | false) => change(state, { activity }),
    /** The agent has asked the user, who is expected to answer soon. */
    waitForUser: (activity: LiveWords | false) => change(state, { busy: true, activity }),
    /** The agent pauses until the user answers. */
    rest: () => change(state, RESTING),
    end: () => change(state, { ...RESTING, isLive: false }),
    /** Calls the listener as soon as the run has ended, before the panel reacts to the end in any other way. */
    onceEnded(listener: () => void) {
      const stop = state.subscribe(look)
      function look() {
        if (state.get().isLive) return
        stop()
        listener()
      }
      look()
    },
  }
}

export type CurrentRun = ReturnType<typeof createCurrentRun>
