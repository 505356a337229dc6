import { raceWithTimeout } from '../shared/timing.ts'

/** One step in which the application, or a part of it, ends. */
export interface TeardownStep {
  name: string
  run(): unknown
  /** Set where the step waits for something outside the application, which may never answer. */
  limitMs?: number
}

/** Takes the steps one after another, whatever becomes of the one before. */
export async function tearDown(steps: readonly TeardownStep[]): Promise<void> {
  for (const { name, run, limitMs } of steps) {
    try {
      const step = Promise.resolve(run())
      if (limitMs === undefined) await step
      else if ((await raceWithTimeout(step, limitMs, 'late')) === 'late') console.warn(`[end] not waiting for ${name}`)
    } catch (error) {
      console.error(`[end] ${name} failed:`, error)
    }
  }
}
