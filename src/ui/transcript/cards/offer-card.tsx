/*
 * Draws short offers in a chat: to start a new chat, or to turn on 3D modeling. For modeling,
 * `offerOf` turns the install state into text, button and progress, and `Offer` lays them out. The
 * new-chat handler comes from a context, while the install buttons call the install functions
 * directly.
 */
import { type ReactNode, useContext } from 'react'
import type { BlenderInstallState } from '../../../shared/blender.ts'
import { cancelBlenderInstall, startBlenderInstall, useBlenderInstall } from '../../base/blender/blender-install.ts'
import { describeBlenderInstall } from '../../base/blender/install-words.ts'
import { Button } from '../../controls/button.tsx'
import { ProgressBar } from '../../controls/progress-bar.tsx'
import { OfferActionContext } from '../panel-context.ts'
import styles from './offer-card.module.css'

/** Something that helps the user on, one press away. */
export const OfferActionCard = ({ action }: { action: 'new_chat' | 'enable_3d' }) =>
  action === 'new_chat' ? <NewChatOffer /> : <CurrentModelingOffer />

interface OfferProps {
  text: string
  button?: ReactNode
  /** In percent. */
  progress?: number
}

const Offer = ({ text, button, progress }: OfferProps) => (
  <div className={styles.offer}>
    <p>{text}</p>
    {button}
    {progress !== undefined && (
      <div className={styles.progress}>
        <ProgressBar label={text} value={progress} />
      </div>
    )}
  </div>
)

function NewChatOffer() {
  const { onNewChat } = useContext(OfferActionContext)
  // Without a handler the button would do nothing, so the whole offer is left out.
  if (!onNewChat) return null
  return (
    <Offer
      text="This chat has gotten long. A new chat keeps replies faster and uses less of your plan."
      button={
        <Button kind="primary" onClick={onNewChat}>
          New chat
        </Button>
      }
    />
  )
}

const CurrentModelingOffer = () => <ModelingOffer install={useBlenderInstall()} />

/**
 * Takes the state as a prop, so any state can be drawn; with none given, nothing is.
 */
export const ModelingOffer = ({ install }: { install?: BlenderInstallState }) =>
  install && <Offer {...offerOf(install)} />

/**
 * There is no default case: under strict null checks, a state added to the union without a case
 * here fails to compile, because the return type has no undefined.
 */
function offerOf(install: BlenderInstallState): OfferProps {
  switch (install.state) {
    // Shown even though nothing can be offered, because the agent has told the user of this card.
    case 'unsupported':
      return { text: `3D modeling is not available on this computer. ${install.reason}` }
    case 'ready':
      return { text: '3D modeling is on. Ask again and it will build it.' }
    case 'downloading':
    case 'installing': {
      // The fallbacks cover a description that is missing or has no title. While installing,
      // `button` is false, which React leaves out, so Cancel is there during the download only.
      // Progress that is no number becomes undefined and hides the bar, whereas 0 still draws an
      // empty one.
      const { title = 'Adding 3D modeling', detail, progress } = describeBlenderInstall(install) ?? {}
      return {
        text: [title, detail].filter(Boolean).join(' · '),
        button: install.state === 'downloading' && <Button onClick={cancelBlenderInstall}>Cancel</Button>,
        progress: typeof progress === 'number' ? progress : undefined,
      }
    }
    case 'error':
      // Trying again is the same call as the first download.
      return { text: install.message, button: <StartButton>Try again</StartButton> }
    case 'not-installed':
      return {
        text: 'Turn on 3D modeling to build custom models, textures and effects.',
        button: <StartButton>Download</StartButton>,
      }
  }
}

const StartButton = ({ children }: { children: string }) => (
  <Button kind="primary" onClick={startBlenderInstall}>
    {children}
  </Button>
)
