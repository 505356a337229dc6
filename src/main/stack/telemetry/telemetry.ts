import type { RendererErrorPayload } from '../../../shared/stack.ts'

/** Product events that other areas report, sent with the user's consent only. No operation throws. */
export interface Telemetry {
  captureFirstRunCompleted(): void
  captureChatCreated(): void
  captureStudioConnected(event: { projectHash: string | null }): void
  captureStudioConnectFailed(event: { reason: string }): void
  captureRunStarted(event: { mode: string; model: string; has_images: boolean }): void
  captureRunFinished(event: Record<string, string | number | boolean>): void
  captureAiGeneration(summary: Record<string, string | number | boolean | null>): void
  captureReviewRequested(event: { kind: string }): void
  captureReviewResolved(event: { kind: string; outcome: string }): void
  captureSkillActivated(event: { skill_id: string }): void
  capturePlaytestStarted(): void
  capturePlaytestStopped(): void
  capturePermissionPolicyChanged(event: { policy: 'run-everything' | 'allowlist' }): void
  captureError(source: string, error: { message: string; name?: string; stack?: string }): void
  captureRendererError(report: RendererErrorPayload): void
}
