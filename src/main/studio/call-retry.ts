import { trimmedText } from '../../shared/outside-data.ts'
import { sleep, waitForCondition } from '../../shared/timing.ts'
import type { StudioCallOptions, StudioConnection } from './connection.ts'
import { effectOf, isStudioTimeout, isWindowRefusal, MAY_HAVE_RUN, type StudioResult } from './result.ts'

/** Studio's program answers these by itself, also while it cannot reach Studio. */
const WINDOW_TOOLS = ['list_roblox_studios', 'set_active_studio']

/** A time-out of these is returned at once, without waiting for Studio to recover. */
const QUICK_TOOLS = [...WINDOW_TOOLS, 'get_studio_state', 'screen_capture']

const READ_ONLY_TOOLS = [
  'script_read',
  'script_grep',
  'script_search',
  'search_game_tree',
  'inspect_instance',
  'get_console_output',
  'search_asset',
]

export interface CallRetryOptions {
  connection: StudioConnection
  timing: {
    /** How long to wait for a Studio that has stopped responding. */
    recoveryMs: number
    probeTimeoutMs: number
    probePauseMs: number
    /** How long to repeat a call that Studio does not take. */
    untakenMs: number
    untakenPauseMs: number
  }
}

/**
 * Decides alone which call to Studio is made again: one that Studio has not begun, and one that does no harm when it runs
 * twice. Of any other whose answer never came, the result says that it may have run.
 */
export function createCallRetry({ connection, timing }: CallRetryOptions) {
  const probe = (windowId?: string) =>
    connection.call('get_studio_state', {}, { timeout: timing.probeTimeoutMs }, windowId)
  /** The windows whose last call was repeated in vain. The next ones are tried once, until Studio answers one. */
  const givenUp = new Set<string | undefined>()

  return async function call(
    name: string,
    input: Record<string, unknown>,
    options: StudioCallOptions = {},
    windowId?: string,
  ): Promise<StudioResult> {
    const target = trimmedText(input.studio_id) || windowId || connection.chosenWindow()
    const isQuick = QUICK_TOOLS.includes(name)
    const isHarmless = options.isRepeatable || isQuick || READ_ONLY_TOOLS.includes(name)
    const send = () => connection.call(name, input, options, windowId)
    let reply = await send()
    if (options.isPoll) return reply

    function isUntaken(): boolean {
      if (reply.ok || reply.channel === 'transport') return false
      // What Studio does not find for longer was closed.
      if (isWindowRefusal(reply.error) && !connection.isOpen(target)) return false
      const effect = effectOf(reply)
      return effect === 'none' ? isHarmless || !options.stopped?.aborted : effect === 'unknown' && isHarmless
    }

    const end = Date.now() + (givenUp.has(target) ? 0 : timing.untakenMs)
    while (isUntaken() && Date.now() < end) {
      await sleep(timing.untakenPauseMs, connection.gone)
      // The run may have been stopped in the meantime.
      if (isUntaken()) reply = await send()
    }
    if (isUntaken()) givenUp.add(target)
    else if (!WINDOW_TOOLS.includes(name) && (reply.ok || effectOf(reply) === 'answered')) givenUp.delete(target)

    if (reply.ok || effectOf(reply) !== 'unknown' || isQuick) return reply
    let error = reply.error
    if (isStudioTimeout(reply)) {
      const answersAgain = await waitForCondition(async () => (await probe(windowId)).ok, {
        timeoutMs: timing.recoveryMs,
        intervalMs: timing.probePauseMs,
        signal: connection.gone,
      })
      if (answersAgain && isHarmless) return send()
      error += answersAgain
        ? '. Studio was unresponsive and is answering again.'
        : `. Studio still did not answer ${timing.recoveryMs / 1000}s later; it may be busy (a long script, a large build, or Play mode).`
    }
    return { ...reply, error: isHarmless ? error : `${error.replace(/\.$/, '')}. ${MAY_HAVE_RUN}` }
  }
}

export type CallRetry = ReturnType<typeof createCallRetry>
