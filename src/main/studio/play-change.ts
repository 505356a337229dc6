import { createQueue } from '../../shared/queue.ts'
import { waitForCondition } from '../../shared/timing.ts'
import type { StudioConnection } from './connection.ts'
import { failedResult, isPlayState, okResult, parseStudioState, type StudioResult } from './result.ts'

/** Answers a start of Play that somebody else has made. */
export const ALREADY_PLAYING = 'Already in Play mode.'

interface PlayChangeOptions {
  connection: StudioConnection
  probe(windowId?: string): Promise<StudioResult>
  timing: { playTimeoutMs: number; playSettleMs: number; probePauseMs: number }
}

/** Starts and stops Play, one change at a time, and answers once Studio's mode has followed. */
export function createPlayChange({ connection, probe, timing }: PlayChangeOptions) {
  const inTurn = createQueue()

  /** Nothing when Studio does not answer. */
  async function readPlayState(windowId?: string): Promise<boolean | undefined> {
    const report = await probe(windowId)
    return report.ok ? isPlayState(parseStudioState(report.text)) : undefined
  }

  async function playTransition(input: Record<string, unknown>, windowId?: string): Promise<StudioResult> {
    const wantPlay = input.is_start === true
    let playing = await readPlayState(windowId)
    if (playing === wantPlay) {
      return okResult(wantPlay ? ALREADY_PLAYING : 'Already in Edit mode (Play is not running).')
    }
    const reply = await connection.call(
      'start_stop_play',
      input,
      { timeout: timing.playTimeoutMs, resetTimeoutOnProgress: true },
      windowId,
    )
    if (!reply.ok && (reply.channel === 'absent' || reply.channel === 'foreign_plugin')) return reply
    // Any other reply tells little: a large place may time out and still start, and a quick reply comes before the change.
    const changed = await waitForCondition(
      async () => {
        playing = await readPlayState(windowId)
        return playing === wantPlay
      },
      { timeoutMs: timing.playSettleMs, intervalMs: timing.probePauseMs, signal: connection.gone },
    )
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
    playTransition: (input: Record<string, unknown>, windowId?: string) =>
      inTurn(() => playTransition(input, windowId)),
  }
}
