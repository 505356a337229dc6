/*
 * Keeps the progress of the set-up and derives from it, the stored preferences and the account
 * what covers the window. Finishing the checklist leads to 'customize' and then to 'closing',
 * which lasts until no sign-in is needed or the account has loaded. Storing welcomeSetupSeen then
 * ends the steps until a replay.
 */
import { useEffect, useState } from 'react'
import { useAccount, useAuthState } from '../../base/account.ts'
import { stackBridge, tesselyn } from '../../base/bridges.ts'
import { readPlainPref, usePref, writePref } from '../../base/prefs.ts'
import { useStackInfo } from '../../base/stack-info.ts'
import { useGate } from './use-gate.ts'

const useFlag = (key: string) => usePref(key, () => readPlainPref<boolean>(key, false))

/**
 * A failure is only logged, so callers can drop the promise.
 */
const signOut = () =>
  stackBridge()
    ?.signOut()
    .catch((cause) => console.warn('[app] sign-out failed', cause))

/** What a user goes through before the window can be used: the checklist, the customize screen, the account gate. */
export function useSetup({ showSidebar }: { showSidebar: () => void }) {
  const mode = useStackInfo()?.mode
  const isSignedIn = useAuthState()?.status === 'signed-in'
  const { account } = useAccount()

  // Also kept here, so that a storage that refuses the preference does not hold the user at the checklist.
  const [hasFinishedChecklist, setHasFinishedChecklist] = useState(false)
  const onboarded = useFlag('hasOnboarded') || hasFinishedChecklist
  const isSetupSeen = useFlag('welcomeSetupSeen')
  const [nextStep, setNextStep] = useState<'customize' | 'closing'>()
  const step = isSetupSeen ? undefined : nextStep
  const [isReplay, setIsReplay] = useState(false)
  const [isConversing, setIsConversing] = useState(false)

  // With a backend, being signed in is not enough: the step also waits for the account to load.
  const isClosed = step === 'closing' && (mode === 'local' || !stackBridge() || (isSignedIn && account !== undefined))
  useEffect(() => {
    if (!isClosed) return
    writePref('welcomeSetupSeen', true)
    setNextStep(undefined)
  }, [isClosed])

  // The conversation has a sign-in step of its own.
  const gate = useGate(mode, onboarded && step !== 'customize' && !isConversing)
  // A gate that is exiting no longer counts, so isCovering can turn false while the gate is still
  // drawn.
  const isGated = gate !== undefined && gate.phase !== 'exiting'
  useEffect(() => {
    if (onboarded && !isGated) void tesselyn().ensureWorkingSize()
  }, [onboarded, isGated])

  return {
    onboarded,
    isReplay,
    step,
    gate,
    isConversing,
    isRemote: mode === 'remote',
    /** A set-up screen covers the window. */
    isCovering: !onboarded || step === 'customize' || isGated || isConversing,
    needsSignIn: isSignedIn && account?.authRequired === true,

    finishChecklist() {
      setHasFinishedChecklist(true)
      setNextStep('customize')
      setIsReplay(false)
      showSidebar()
      writePref('hasOnboarded', true)
    },
    finishCustomize: () => setNextStep('closing'),
    // The local flag has to go together with the stored one, since either of them makes onboarded
    // true. If welcomeSetupSeen stayed set, step would remain undefined and the customize screen
    // would be skipped.
    replay() {
      setHasFinishedChecklist(false)
      setNextStep(undefined)
      setIsReplay(true)
      writePref('hasOnboarded', false)
      writePref('welcomeSetupSeen', false)
      void tesselyn().resetOnboarding()
      void signOut()
    },
    // The sign-out is not awaited. While isConversing is true, useGate is told that the set-up is
    // not done, so the gate does not come up over the conversation.
    startConversation() {
      if (mode === 'remote') void signOut()
      setIsConversing(true)
    },
    endConversation: () => setIsConversing(false),
  }
}

export type Setup = ReturnType<typeof useSetup>
