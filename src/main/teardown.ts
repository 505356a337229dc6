/** One step of the application's end. */
export interface TeardownStep {
  name: string
  run(): unknown
  /** Set where the step waits for something outside the application, which may never answer. */
  limitMs?: number
}
