import { fieldsOf, textOf } from '../../../shared/outside-data.ts'
import type { Telemetry } from './telemetry.ts'

/** "connect" is the single step that older pages report in place of "mcp" and "place". */
const ONBOARDING_STEPS = new Set([
  ...['launch', 'connect', 'mcp', 'place', 'welcome_viewed', 'welcome_continued', 'auth_started', 'auth_completed'],
  ...['roblox_prompted', 'roblox_already_linked', 'roblox_linked', 'ready_viewed'],
  ...['setup_viewed', 'setup_look', 'setup_done', 'setup_skipped'],
])

/** Passes on what the page reports of the first steps; an unknown action or step is ignored. */
export function reportOnboarding(telemetry: Telemetry, report: unknown): void {
  const { action, step } = fieldsOf(report)
  if (action === 'started') telemetry.captureOnboardingStarted()
  else if (action === 'skipped') telemetry.captureOnboardingSkipped()
  else if (action === 'completed') telemetry.captureOnboardingCompleted()
  else if (action === 'step_completed' && ONBOARDING_STEPS.has(textOf(step))) {
    telemetry.captureOnboardingStepCompleted({ step: textOf(step) })
  }
}
