/*
 * Picks the set-up screen to draw from the state in the setup object. The conversation comes
 * before everything else, then the checklist, the customize screen and the account gate. The first
 * three report their end through callbacks of that same object, which moves the set-up on.
 */
import type { AppearanceChoice } from '../../base/appearance.ts'
import { AccountGate } from '../../setup/account-gate-screen.tsx'
import type { StudioFacts } from '../../setup/connect-checklist.ts'
import { CustomizeScreen } from '../../setup/customize-screen.tsx'
import { OnboardingCanvas } from '../../setup/onboarding-canvas.tsx'
import { OrbOnboarding } from '../../setup/orb-onboarding.tsx'
import type { Setup } from './use-setup.ts'

/** With a backend: the checklist, the customize screen and the account gate. */
const REMOTE_SETUP_STEPS = 3

interface SetupScreensProps {
  setup: Setup
  look: AppearanceChoice
  studio: StudioFacts
  /** The connected place, if there is one. */
  placeName?: string
}

export function SetupScreens({ setup, look, studio, placeName }: SetupScreensProps) {
  const { onboarded, step, gate, isRemote } = setup
  if (setup.isConversing) {
    return (
      <OrbOnboarding {...{ look, studio }} projectName={placeName} remote={isRemote} onClose={setup.endConversation} />
    )
  }
  // When the checklist is done, the step is not 'customize' and there is no gate, main stays
  // empty. The step 'closing' also lands in the last branch, where it still counts as set-up
  // progress for the gate.
  return (
    <main>
      {!onboarded ? (
        <OnboardingCanvas studio={studio} replay={setup.isReplay} onDone={setup.finishChecklist} />
      ) : step === 'customize' ? (
        <CustomizeScreen
          look={look}
          totalSteps={isRemote ? REMOTE_SETUP_STEPS : undefined}
          onDone={setup.finishCustomize}
        />
      ) : (
        gate && <AccountGate {...gate} setupProgress={step !== undefined} />
      )}
    </main>
  )
}
