import { useEffect, useEffectEvent, useRef } from 'react'
import type { MeRecord } from '../../shared/stack.ts'
import { stackBridge, stackFn } from '../base/bridges.ts'

interface IdentitySyncOptions {
  isOn: boolean
  minGapMs: number
  /** Also syncs at this interval. */
  pollMs?: number
  onSynced?: (me: MeRecord) => void
}

/**
 * Has the backend read the user's linked accounts again: at once, and whenever the user comes back from the browser.
 * Returns a function that syncs regardless of the gap.
 */
export function useIdentitySync({ isOn, minGapMs, pollMs, onSynced }: IdentitySyncOptions): () => Promise<void> {
  const lastSyncMs = useRef(Number.NEGATIVE_INFINITY)

  async function sync() {
    lastSyncMs.current = Date.now()
    const answer = await stackFn(stackBridge(), 'syncIdentity')?.().catch(() => undefined)
    if (answer?.ok && answer.me) onSynced?.(answer.me)
  }

  const syncIfDue = useEffectEvent(() => {
    if (document.visibilityState === 'visible' && Date.now() - lastSyncMs.current >= minGapMs) void sync()
  })
  useEffect(() => {
    if (!isOn) return
    const check = () => syncIfDue()
    check()
    window.addEventListener('focus', check)
    const timer = pollMs ? setInterval(check, pollMs) : undefined
    return () => {
      window.removeEventListener('focus', check)
      clearInterval(timer)
    }
  }, [isOn, pollMs])

  return sync
}
