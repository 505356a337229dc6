/*
 * Two scripts for unusual runs: a long, dense stream of events, and a compaction that either
 * succeeds or reports a chat that is too short.
 */
import { STUDIO_TOOL_NAMES as tools } from '../../../shared/tool-names.ts'
import type { ScriptOptions, Stage } from './stage.ts'

const TICK_MS = 50
const TICKS = 400
const LONG_RESULT = '     1→local x = 1\n'.repeat(40)

/** Floods the page with one event every 50 ms. */
export async function stress({ runId, at, begin, send, call, result, end }: Stage) {
  begin()
  for (let n = 1; n <= TICKS; n++) {
    await at(n * TICK_MS)
    // Tested first, so it wins where 8 and 20 both divide `n`, as at 40. The 400 ticks give 50
    // calls, 10 text starts and 340 deltas over 20 seconds.
    if (n % 8 === 0) {
      call(`stress-${runId}-${n}`, tools.scriptRead, { target_file: 'game.ServerScriptService.MonsterDirector' })
      result(`stress-${runId}-${n}`, LONG_RESULT)
    } else if (n % 20 === 0) {
      send({ type: 'text-start' })
    } else {
      send({ type: 'text-delta', text: 'token ' })
    }
  }
  end({ input: 1, output: 1, dollars: 0, turns: 1, finalText: 'done' })
}

export async function compact({ at, begin, send, end }: Stage, { isTooShortToCompact }: ScriptOptions) {
  await at(1200)
  begin()
  // The error closes the run by itself, so `end` is not reached.
  if (isTooShortToCompact) return send({ type: 'error', message: 'Not enough messages to compact.' })
  send({ type: 'context-compacted', trigger: 'manual' })
  end({ input: 900, output: 60, dollars: 0.0004, turns: 1, durationMs: 900, usedTools: false })
}
