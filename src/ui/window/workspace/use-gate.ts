import { useEffect, useState } from 'react'
import type { StackInfo } from '../../../shared/stack.ts'
import { useAuthState } from '../../base/account.ts'
import { stackBridge, tesselyn } from '../../base/bridges.ts'
import { useReducedMotion } from '../../base/media-query.ts'
import { type AccountGate, computeAccountGate } from './account-gate.ts'

const GATE_SUCCESS_MS = 1800
const GATE_EXIT_MS = 280

export interface OpenGate {
  stage: Exclude<AccountGate, 'none'>
  /** It welcomes whoever came through, then fades away. */
  phase: 'active' | 'success' | 'exiting'
}

function useStackMode(): StackInfo['mode'] | undefined {
  const [mode, setMode] = useState<StackInfo['mode']>()
  useEffect(() => {
    stackBridge()
      ?.getInfo()
      .then(
        (info) => setMode(info.mode),
        (cause) => console.warn('[app] stack not known', cause),
      )
  }, [])
  return mode
}

/** What stands between the user and the chats, also for the moment after it was passed. */
export function useGate(): OpenGate | undefined {
  const auth = useAuthState()
  const mode = useStackMode()
  const needed = computeAccountGate({
    mode,
    studioOnboarded: true,
    authStatus: auth?.status,
    robloxUserId: auth?.user?.roblox_user_id,
  })
  // Whoever is signed in must not see it flash up before that is known.
  const stage = auth ? needed : 'none'
  const [gate, setGate] = useState<OpenGate>()
  if (stage !== 'none' && (gate?.stage !== stage || gate.phase !== 'active')) setGate({ stage, phase: 'active' })

  const isPassed = stage === 'none' && gate !== undefined
  const isStill = useReducedMotion()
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
