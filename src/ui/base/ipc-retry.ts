import { sleep } from '../../shared/timing.ts'

const PAUSES_MS = [150, 300]

/** Tries a bridge call up to three times; fails with its last failure. */
export async function ipcRetry<Answer>(call: () => Promise<Answer>): Promise<Answer> {
  for (const pause of PAUSES_MS) {
    try {
      return await call()
    } catch {
      await sleep(pause)
    }
  }
  return call()
}

/** As `ipcRetry`, but returns the fallback after three failures. */
export const ipcTry = <Answer, Fallback>(call: () => Promise<Answer>, fallback: Fallback): Promise<Answer | Fallback> =>
  ipcRetry(call).catch(() => fallback)
