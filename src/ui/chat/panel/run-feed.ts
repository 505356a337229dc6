import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { ActiveDurationTracker } from '../../../shared/active-time.ts'
import { type AgentEventEnvelope, isFromModel, type JoinedRun } from '../../../shared/agent-events.ts'
import { rowIdPrefix } from '../../../shared/run-rows.ts'
import { ipcRetry } from '../../base/ipc-retry.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { Plans } from './plans.ts'
import { type EventHandlers, handleEvent } from './run-events.ts'

export interface RunFeedOptions {
  bridge: Tesselyn
  log: ChatLog
  run: CurrentRun
  plans: Plans
  time: ActiveDurationTracker
  handlers(): EventHandlers
}

/** Picks the chat's own events from those of all runs, also for a run that an earlier page started. */
export function createRunFeed({ bridge, log, run, plans, time, handlers }: RunFeedOptions) {
  /** Events that came while the stored chat was being read. */
  let held: AgentEventEnvelope[] | undefined
  let joined: JoinedRun | undefined

  function onEvent(envelope: AgentEventEnvelope) {
    if (held) return void held.push(envelope)
    const { runId, seq, event } = envelope
    const isStored = runId === joined?.runId && seq !== undefined && seq <= joined.seq
    const isOwn = runId === run.state.get().activeRunId && !isStored
    // A plan can also be built or discarded while no run waits for it.
    const isOwnPlan = (event.type === 'plan-approved' || event.type === 'plan-discarded') && plans.holds(event.planId)
    if (!isOwn && !isOwnPlan) return
    if (isFromModel(event)) run.reachModel()
    log.withRowIds(seq === undefined ? undefined : rowIdPrefix(runId, seq), () => handleEvent(handlers(), runId, event))
  }

  return {
    onEvent,

    /**
     * Call this before the chat is read, which then holds all that its run has done so far. Later events wait for
     * `follow`.
     */
    async join(chatId: string): Promise<JoinedRun | undefined> {
      held ??= []
      joined = await ipcRetry(() => bridge.joinRun(chatId))
      if (joined?.pausedMs) time.addPause(joined.pausedMs)
      return joined
    },

    /**
     * Call this once the chat's rows are loaded, with the place in which its run works. It handles the events that have
     * waited.
     */
    follow(placeKey?: string) {
      const waiting = held ?? []
      held = undefined
      if (joined) run.adopt(joined.runId, { busy: true, modelReached: joined.isAnswered, runPlaceKey: placeKey })
      for (const envelope of waiting) onEvent(envelope)
    },
  }
}

export type RunFeed = ReturnType<typeof createRunFeed>
