import { sleep } from '../../shared/timing.ts'

const PAUSE_MS = 50
const MAX_TRIES = 20

/** Windows refuses a file that a virus scanner or a backup has open. They let go of it within moments. */
export async function whenFree<Result>(attempt: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await attempt()
    } catch (cause) {
      const isHeld = ['EPERM', 'EACCES', 'EBUSY'].includes((cause as NodeJS.ErrnoException).code ?? '')
      if (!isHeld || tries === MAX_TRIES) throw cause
      await sleep(PAUSE_MS)
    }
  }
}
