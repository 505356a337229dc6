import { useEffect, useState } from 'react'
import type { StackInfo } from '../../../shared/stack.ts'
import { useAuthState } from '../../base/account.ts'
import { accountGate } from '../../base/account-gate.ts'
import { tesselyn } from '../../base/bridges.ts'
import { usePrefersReducedMotion } from '../../base/media-query.ts'
import type { OpenGate } from '../../setup/account-gate-screen.tsx'

const GATE_SUCCESS_MS = 1800
const GATE_EXIT_MS = 280

/** The gate that covers the chats, if there is one. It stays for a moment after the user has passed it. */
export function useGate(mode: StackInfo['mode'] | undefined, studioOnboarded: boolean): OpenGate | undefined {
  const auth = useAuthState()
  // Not shown until the sign-in state is known, so that it does not flash up for a user who is signed in.
  const stage = auth && studioOnboarded ? accountGate(mode, auth) : 'none'
  const [gate, setGate] = useState<OpenGate>()
  if (stage !== 'none' && (gate?.stage !== stage || gate.phase !== 'active')) setGate({ stage, phase: 'active' })

  // An earlier screen of the set-up has come back, so there is no welcome.
  if (!studioOnboarded && gate) setGate(undefined)

  const isPassed = stage === 'none' && gate !== undefined
  const isStill = usePrefersReducedMotion()
  useEffect(() => {
    if (!isPassed) return
    tesselyn().ensureWorkingSize()
    const enter = (phase: OpenGate['phase']) => setGate((last) => last && { ...last, phase })
    enter('success')
    const successMs = isStill ? 0 : GATE_SUCCESS_MS
    const timers = [
      setTimeout(() => enter('exiting'), successMs),
      setTimeout(() => setGate(undefined), successMs + (isStill ? 0 : GATE_EXIT_MS)),
    ]
    return () => {
      for (const timer of timers) clearTimeout(timer)
    }
  }, [isPassed, isStill])
  return gate
}
