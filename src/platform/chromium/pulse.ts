import type { DevToolsSession } from './devtools.ts'

const PULSE_MS = 5000

/** Tells when the page stops answering, and when it answers again. Returns what ends the watch. */
export function watchPulse(session: DevToolsSession, tell: (isAnswering: boolean) => void): () => void {
  let isWaiting = false
  let isSilent = false

  function hear() {
    isWaiting = false
    if (isSilent) tell(true)
    isSilent = false
  }

  const timer = setInterval(() => {
    if (isWaiting) {
      if (!isSilent) tell(false)
      isSilent = true
      return
    }
    isWaiting = true
    // A page that is gone answers too: with an error.
    session.send('Runtime.evaluate', { expression: '0' }).then(hear, hear)
  }, PULSE_MS)
  return () => clearInterval(timer)
}
