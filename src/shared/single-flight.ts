/** Runs one task at a time: a caller who comes while one is under way gets that one's result. */
export function createSingleFlight<Result>() {
  let current: Promise<Result> | undefined
  return {
    run(task: () => Promise<Result>): Promise<Result> {
      if (current) return current
      const flight = task().finally(() => {
        if (current === flight) current = undefined
      })
      current = flight
      return flight
    },
    isRunning: () => current !== undefined,
    /** The task under way goes on, but no later caller joins it. */
    forget() {
      current = undefined
    },
  }
}
