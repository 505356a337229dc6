import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getStack } from './stack.ts'

/** The first steps that the user has done. Each is a file, whose existence counts. */
export function createFirstUse(userDataFolder: string) {
  const onboarded = join(userDataFolder, 'onboarding-complete.flag')
  const firstRunDone = join(userDataFolder, 'first-run-completed.flag')

  return {
    isOnboardingComplete: () => existsSync(onboarded),
    markOnboardingComplete() {
      try {
        writeFileSync(onboarded, String(Date.now()))
      } catch (error) {
        console.error('[window] the first steps will come again at the next start:', error)
      }
    },
    clearOnboardingComplete() {
      try {
        rmSync(onboarded, { force: true })
      } catch (error) {
        console.error('[window] the first steps will not come again at the next start:', error)
      }
    },
    /** Called when a run has ended. Reports the first run on this machine. */
    reportFirstRunCompleted() {
      try {
        writeFileSync(firstRunDone, String(Date.now()), { flag: 'wx' })
      } catch {
        return
      }
      getStack()?.telemetry.captureFirstRunCompleted()
    },
  }
}

export type FirstUse = ReturnType<typeof createFirstUse>
