import type { OnboardingReport } from '../../shared/stack.ts'
import { stackBridge } from '../base/bridges.ts'

type OnboardingStep =
  | 'launch'
  | 'connect'
  | 'setup_viewed'
  | 'setup_look'
  | 'auth_started'
  | 'auth_completed'
  | 'roblox_prompted'
  | 'roblox_linked'
  | 'roblox_already_linked'

export const reportOnboarding = (report: OnboardingReport): void =>
  void stackBridge()
    ?.reportOnboarding(report)
    .catch((cause) => console.warn('[setup] progress not reported', cause))

export const reportStep = (step: OnboardingStep): void => reportOnboarding({ action: 'step_completed', step })
