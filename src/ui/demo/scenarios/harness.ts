import type { RunEvent } from '../../../shared/agent-events.ts'
import type { ReviewRecord } from '../../../shared/reviews.ts'

/** Everything a demonstration can do to the page. */
export interface DemoHarness {
  emit(event: RunEvent): void
  nextToolUseId(): string
  /** Waits `ms` times `demoPace`. */
  sleep(ms: number): Promise<void>
  /** Parks the review of this tool call and resolves to whether it was approved. */
  requestEditReview(review: ReviewRecord, toolUseId: string): Promise<boolean>
  /** Switches the chat's plan mode and sends the "plan-mode" event. */
  setPlanMode(on: boolean): void
}
