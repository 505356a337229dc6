import type { PlaceOptions } from '../../../stand-ins/studio/place.ts'
import type { ServerForm } from '../../../stand-ins/studio/server-form.ts'
import { startStudio } from '../../../stand-ins/studio/start-studio.ts'
import { createStudioClient } from './client.ts'

/** For tests: as often as the stand-in Studio needs it, whose times are short. */
export const QUICK_TRIES = { probePauseMs: 20, playRetryMs: 20, untakenPauseMs: 10 }

/** For tests: one open place, the link to it, and a clock with which the game's time passes at once. */
export async function openTestPlace(place: PlaceOptions = {}, server?: ServerForm) {
  const studio = await startStudio({ places: [place], server })
  // Without the pause after failed captures: it would outlast the test that made them fail.
  const timing = { ...QUICK_TRIES, capturePauseMs: 0 }
  const client = createStudioClient({ command: studio.program, timing })
  await client.connect()
  const [window] = studio.windows
  let time = 0
  return {
    studio,
    client,
    studioId: window?.id ?? '',
    clock: {
      now: () => time,
      async sleep(ms: number) {
        time += ms
        await studio.advance(ms)
      },
    },
    async close() {
      await client.close()
      await studio.close()
    },
  }
}
