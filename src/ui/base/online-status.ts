/*
 * Follows the browser's online and offline events and tells its component about a drop only once
 * it has lasted.
 */
import { useEffect, useState } from 'react'

/** A shorter drop is not reported. */
const OFFLINE_DEBOUNCE_MS = 2500

export function useOnlineStatus(): boolean {
  const [online, setOnline] = useState(() => navigator.onLine)
  useEffect(() => {
    let timer: number | undefined
    const up = () => {
      // Otherwise the timer of a drop that is over would still report offline.
      window.clearTimeout(timer)
      setOnline(true)
    }
    const down = () => {
      // Each further offline event restarts the wait, so at most one timer is pending.
      window.clearTimeout(timer)
      timer = window.setTimeout(() => setOnline(false), OFFLINE_DEBOUNCE_MS)
    }
    window.addEventListener('online', up)
    window.addEventListener('offline', down)
    return () => {
      window.clearTimeout(timer)
      window.removeEventListener('online', up)
      window.removeEventListener('offline', down)
    }
  }, [])
  return online
}
