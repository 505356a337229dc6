import { cutHead } from '../../shared/text.ts'
import { failedResult, type StudioResult } from './result.ts'

const FAILURES_BEFORE_PAUSE = 2
const MAX_ERROR_CHARS = 120

/** A covered window fails every capture after a long wait, so after a few failures the next ones are answered for it. */
export function createCapturePause(pauseMs: number) {
  let captureFailures = 0
  let lastCaptureFailAt = 0
  let lastCaptureError = ''

  return async function capture(take: () => Promise<StudioResult>): Promise<StudioResult> {
    if (captureFailures >= FAILURES_BEFORE_PAUSE && Date.now() - lastCaptureFailAt < pauseMs) {
      return failedResult(
        'transport',
        `Viewport capture is unavailable right now (it failed ${captureFailures} times in a row; last: ${lastCaptureError}). Studio's window is probably covered or minimised: bring it to the front and it recovers on its own. Meanwhile verify numerically (execute_luau / playtest).`,
      )
    }
    const result = await take()
    if (result.ok) captureFailures = 0
    else {
      captureFailures += 1
      lastCaptureFailAt = Date.now()
      lastCaptureError = cutHead(result.error, MAX_ERROR_CHARS)
    }
    return result
  }
}
