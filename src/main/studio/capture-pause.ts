import { cutHead } from '../../shared/text.ts'
import { failedResult, type StudioResult } from './result.ts'

const FAILURES_BEFORE_PAUSE = 2
const MAX_ERROR_CHARS = 120

/** A covered window fails every capture after a long wait, so after a few failures the next ones are answered for it. */
export function createCapturePause(pauseMs: number) {
  let failures = 0
  let lastFailedAt = 0
  let lastError = ''

  return async function capture(take: () => Promise<StudioResult>): Promise<StudioResult> {
    if (failures >= FAILURES_BEFORE_PAUSE && Date.now() - lastFailedAt < pauseMs) {
      return failedResult(
        'transport',
        `Viewport capture is unavailable right now (it failed ${failures} times in a row; last: ${lastError}). Studio's window is probably covered or minimised: bring it to the front and it recovers on its own. Meanwhile verify numerically (execute_luau / playtest).`,
      )
    }
    const result = await take()
    if (result.ok) failures = 0
    else {
      failures += 1
      lastFailedAt = Date.now()
      lastError = cutHead(result.error, MAX_ERROR_CHARS)
    }
    return result
  }
}
