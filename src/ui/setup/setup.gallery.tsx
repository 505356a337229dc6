/*
 * Fills the gallery's set-up area with the screens in fixed states, fed with constant props and
 * mostly empty callbacks. Full screens sit in frames, while the two dialogs wait behind buttons
 * that open them.
 */
import type { GalleryArea } from '../gallery/area.ts'
import { Frame, Row } from '../gallery/layout.tsx'
import { useAppearanceChoice } from '../gallery/look.ts'
import { Opener } from '../gallery/opener.tsx'
import { AccountGate } from './account-gate-screen.tsx'
import { StudioConnectDialog } from './connect-dialogs.tsx'
import { CustomizeScreen } from './customize-screen.tsx'
import { OnboardingCanvas } from './onboarding-canvas.tsx'
import { OrbOnboarding } from './orb-onboarding.tsx'

const NO_STUDIO = { connStatus: 'waiting' } as const

/**
 * A component of its own because the look comes from a hook, and `screens` is built outside any
 * component.
 */
const Customize = () => <CustomizeScreen look={useAppearanceChoice()} totalSteps={3} onDone={() => {}} />

/**
 * With `remote` off, signing in is not a step, so the conversation needs no account here.
 */
const Conversation = ({ onClose }: { onClose: () => void }) => (
  <OrbOnboarding look={useAppearanceChoice()} studio={NO_STUDIO} remote={false} onClose={onClose} />
)

const screens = {
  'First-run checklist': <OnboardingCanvas studio={NO_STUDIO} onDone={() => {}} />,
  'Customize screen': <Customize />,
  'Gate: sign in': <AccountGate stage="sign-in" phase="active" setupProgress />,
  'Gate: link Roblox': <AccountGate stage="roblox" phase="active" />,
  'Gate: welcome': <AccountGate stage="sign-in" phase="success" />,
}

/**
 * The keys of `screens` serve as card titles, so they have to be unique.
 */
export const area: GalleryArea = {
  title: 'Set-up',
  cards: {
    ...Object.fromEntries(Object.entries(screens).map(([name, screen]) => [name, <Frame key={name}>{screen}</Frame>])),
    'Guide and conversation': (
      <Row>
        <Opener label="Open the connect guide">{(close) => <StudioConnectDialog open onClose={close} />}</Opener>
        <Opener label="Start the conversation">{(close) => <Conversation onClose={close} />}</Opener>
      </Row>
    ),
  },
}
