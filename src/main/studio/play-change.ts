import { createQueue } from '../../shared/queue.ts'
import { waitForCondition } from '../../shared/timing.ts'
import type { StudioConnection } from './connection.ts'
import { failedResult, isPlayState, okResult, parseStudioState, type StudioResult } from './result.ts'

/** Answers a start of Play that somebody else has made. */
export const ALREADY_PLAYING = 'Already in Play mode.'

/** Studio reports Edit a moment before it can start Play again. */
const STOP_UNFINISHED = /stop play hasn.t finished/i

interface PlayChangeOptions {
  onPlayChange(): void
  connection: StudioConnection
  probe(windowId?: string): Promise<StudioResult>
  timing: { playTimeoutMs: number; playSettleMs: number; probePauseMs: number }
}

/** Starts and stops Play, one change at a time, and answers once Studio's mode has followed. */
export function createPlayChange({ connection, probe, timing, onPlayChange }: PlayChangeOptions) {
  const inTurn = createQueue()
  /** The windows in which Orvane has started the game that runs. */
  const ownGames = new Set<string | undefined>()

  /** Nothing when Studio does not answer. */
  async function readPlayState(windowId?: string): Promise<boolean | undefined> {
    const report = await probe(windowId)
    return report.ok ? isPlayState(parseStudioState(report.text)) : undefined
  }

  async function playTransition(input: Record<string, unknown>, windowId?: string): Promise<StudioResult> {
    const wantPlay = input.is_start === true
    let playing = await readPlayState(windowId)
    if (!wantPlay) ownGames.delete(windowId)
    if (playing === wantPlay) {
      return okResult(wantPlay ? ALREADY_PLAYING : 'Already in Edit mode (Play is not running).')
    }
    const callOptions = { timeout: timing.playTimeoutMs, resetTimeoutOnProgress: true }
    const settling = { timeoutMs: timing.playSettleMs, intervalMs: timing.probePauseMs, signal: connection.gone }
    const send = () => connection.call('start_stop_play', input, callOptions, windowId)
    let reply = await send()
    const isTooEarly = () => !reply.ok && STOP_UNFINISHED.test(reply.error)
    if (isTooEarly()) {
      await waitForCondition(async () => {
        reply = await send()
        return !isTooEarly()
      }, settling)
    }
    if (!reply.ok && (reply.channel === 'absent' || reply.channel === 'foreign_plugin')) return reply
    // A reply that was lost tells little: a large place may time out and still start. A quick one comes before the change.
    const isRefused = !reply.ok && reply.channel !== 'transport' && !/time(?:d )?[- ]?out/i.test(reply.error)
    const changed = await waitForCondition(
      async () => {
        playing = await readPlayState(windowId)
        return playing === wantPlay
      },
      { ...settling, ...(isRefused && { timeoutMs: 0 }) },
    )
    if (changed && wantPlay) ownGames.add(windowId)
    onPlayChange()
    if (!reply.ok) return changed ? okResult(wantPlay ? 'Game Started' : 'Game Stopped') : reply
    if (changed) return reply
    const mode = playing === undefined ? 'not answering' : playing ? 'in Play' : 'in Edit'
    return failedResult(
      'text',
      `${wantPlay ? 'Start' : 'Stop'} was sent, but Studio is still ${mode} after ${timing.playSettleMs / 1000}s. Check get_studio_state before trying again.`,
      reply.raw,
    )
  }

  return {
    readPlayState,
    hasStarted: (windowId?: string): boolean => ownGames.has(windowId),
    /** Studio has told that the window is in Edit. */
    noteEdit: (windowId?: string) => void ownGames.delete(windowId),
    playTransition: (input: Record<string, unknown>, windowId?: string) =>
      inTurn(() => playTransition(input, windowId)),
  }
}
