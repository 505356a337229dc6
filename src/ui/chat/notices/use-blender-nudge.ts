import { useEffect, useState } from 'react'
import type { BlenderInstallState } from '../../../shared/blender.ts'
import {
  cancelBlenderInstall,
  isInstalling,
  startBlenderInstall,
  useBlenderInstall,
} from '../../base/blender/blender-install.ts'
import { describeBlenderInstall } from '../../base/blender/install-words.ts'
import { readPrefRecord, writePref } from '../../base/prefs.ts'
import { useStore } from '../../base/store.ts'
import type { ChatController } from '../panel/controller.ts'
import { isCalm, type NudgeNotice } from './notice.ts'

const READY_SHOWS_MS = 8000

/** The offer ends after this many new chats have shown it. */
const BLENDER_OFFER_MAX_VIEWS = 3

interface Offer {
  dismissed: boolean
  views: number
}

function readBlenderOffer(): Offer {
  const { dismissed, views } = readPrefRecord('blender-offer')
  return { dismissed: dismissed === true, views: Number(views) || 0 }
}
const writeBlenderOffer = (offer: Offer) => writePref('blender-offer', offer)

/** Whether a new chat may offer the add-on. What this chat has begun to offer it goes on offering. */
function useOffer(isWanted: boolean) {
  const [isOpen, setIsOpen] = useState(() => {
    const { dismissed, views } = readBlenderOffer()
    return !dismissed && views < BLENDER_OFFER_MAX_VIEWS
  })
  const [isCounted, setIsCounted] = useState(false)
  const shows = isOpen && isWanted
  useEffect(() => {
    if (!shows || isCounted) return
    setIsCounted(true)
    const offer = readBlenderOffer()
    writeBlenderOffer({ ...offer, views: offer.views + 1 })
  }, [shows, isCounted])
  return {
    shows,
    decline() {
      setIsOpen(false)
      writeBlenderOffer({ ...readBlenderOffer(), dismissed: true })
    },
  }
}

/** True for a few seconds after an installation finished while this panel was open. */
function useJustReady(install?: BlenderInstallState) {
  const [last, setLast] = useState(install)
  const [isJustReady, setIsJustReady] = useState(false)
  if (install !== last) {
    setLast(install)
    if (isInstalling(last) && install?.state === 'ready') setIsJustReady(true)
  }
  useEffect(() => {
    if (!isJustReady) return
    const timer = setTimeout(() => setIsJustReady(false), READY_SHOWS_MS)
    return () => clearTimeout(timer)
  }, [isJustReady])
  return { isJustReady, forget: () => setIsJustReady(false) }
}

function startLabel(install: BlenderInstallState): string {
  if (install.state === 'error') return 'Try again'
  return 'partialBytes' in install && install.partialBytes ? 'Resume' : 'Download'
}

/** The add-on for 3D modeling: offered in a new chat, followed while it is installed, announced once it is there. */
export function useBlenderNudge(panel: ChatController): NudgeNotice | undefined {
  const install = useBlenderInstall()
  const isNewChat = useStore(panel, (state) => state.historyReady && state.log.length === 0 && isCalm(state))
  const [isHidden, setIsHidden] = useState(false)
  const { isJustReady, forget } = useJustReady(install)
  const isMissing = install?.state === 'not-installed' || install?.state === 'error'
  const offer = useOffer(isMissing && isNewChat)

  if (isJustReady && !isHidden) {
    return {
      kind: 'nudge',
      id: 'blender-ready',
      tone: 'quiet',
      title: '3D modeling is ready',
      detail: 'Ask for any custom model, texture or effect and the agent can build it.',
      actions: [],
      onDismiss: forget,
    }
  }
  const copy = install && describeBlenderInstall(install)
  if (!copy) return undefined
  const nudge = { kind: 'nudge', id: 'blender', tone: 'quiet', ...copy } as const
  if (isInstalling(install)) {
    const cancel = { label: 'Cancel', onClick: () => void cancelBlenderInstall() }
    return isHidden
      ? undefined
      : { ...nudge, actions: install.state === 'downloading' ? [cancel] : [], onDismiss: () => setIsHidden(true) }
  }
  if (!offer.shows) return undefined
  return {
    ...nudge,
    actions: [
      { label: startLabel(install), primary: true, onClick: () => void startBlenderInstall() },
      { label: 'Not now', onClick: offer.decline },
    ],
    onDismiss: offer.decline,
  }
}
