import { parseError } from '../errors.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { Plans } from './plans.ts'
import type { Problems } from './problems.ts'
import type { FailedTurn, Sending } from './sending.ts'

/** A turn that was cut off longer ago is the user's to take up again. */
const RESUME_WITHIN_MS = 10 * 60_000
const TELL_AGAIN_MS = 1200
const LOST_CONNECTION = 'Lost connection to Studio.'

/** The turn that was running when Studio disconnected. */
interface DisconnectStop extends FailedTurn {
  at: number
}

export interface ReconnectOptions {
  log: ChatLog
  run: CurrentRun
  plans: Plans
  sending: Sending
  problems: Problems
}

/** Takes a turn up again that lost Studio, as soon as Studio is back. */
export function createReconnect({ log, run, plans, sending, problems }: ReconnectOptions) {
  let disconnectStop: DisconnectStop | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  /** Studio is connected, so a notice that says otherwise is out of date. */
  function clearLostConnection() {
    const { composerError } = problems.state.get()
    const isOver =
      composerError && !composerError.transient && parseError(composerError.raw).friendly === LOST_CONNECTION
    if (isOver) problems.clear()
  }

  return {
    clearLostConnection,
    cutOff: (turn: FailedTurn) => {
      disconnectStop = { ...turn, at: Date.now() }
    },

    connected() {
      const turn = disconnectStop
      disconnectStop = undefined
      if (!turn) return clearLostConnection()
      // The user may have undone it or gone on with something else.
      const isLatest =
        run.state.get().activeRunId === turn.runId && log.rows().some(({ runId }) => runId === turn.runId)
      // A plan that the user still reads would be worked out anew.
      if (
        !isLatest ||
        plans.isPending() ||
        !sending.isFree() ||
        !turn.retryTask ||
        Date.now() - turn.at >= RESUME_WITHIN_MS
      ) {
        return problems.tell('Studio reconnected', 'neutral')
      }

      const tell = () => problems.tell('Studio reconnected, continuing', 'neutral')
      tell()
      void sending.retryTurn(turn)
      // The new run takes the notice away.
      timer = setTimeout(() => !problems.state.get().composerError && tell(), TELL_AGAIN_MS)
    },

    close: () => clearTimeout(timer),
  }
}

export type Reconnect = ReturnType<typeof createReconnect>
