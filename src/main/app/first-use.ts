import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Which first steps the user has behind them; each is a file whose presence counts. */
export function createFirstUse(userDataFolder: string) {
  const onboarded = join(userDataFolder, 'onboarding-complete.flag')
  const firstRunDone = join(userDataFolder, 'first-run-completed.flag')

  return {
    isOnboardingComplete: () => existsSync(onboarded),
    markOnboardingComplete: () => writeFileSync(onboarded, String(Date.now())),
    clearOnboardingComplete() {
      try {
        rmSync(onboarded, { force: true })
      } catch (error) {
        console.warn('[window] onboarding could not be reset:', error)
      }
    },
    /** True only for the very first run that came to its end on this machine. */
    markFirstRunCompleted(): boolean {
      try {
        writeFileSync(firstRunDone, String(Date.now()), { flag: 'wx' })
        return true
      } catch {
        return false
      }
    },
  }
}

export type FirstUse = ReturnType<typeof createFirstUse>
