/*
 * Turns a CSS media query into a boolean that renders the component again whenever the answer
 * changes.
 */
import { useCallback, useSyncExternalStore } from 'react'

export function useMediaQuery(query: string): boolean {
  // Kept the same between renders, since React unsubscribes and subscribes again whenever it is
  // given a new function.
  const subscribe = useCallback(
    (tell: () => void) => {
      const media = matchMedia(query)
      media.addEventListener('change', tell)
      return () => media.removeEventListener('change', tell)
    },
    [query],
  )
  return useSyncExternalStore(subscribe, () => matchMedia(query).matches)
}

const REDUCED_MOTION = '(prefers-reduced-motion: reduce)'

export const usePrefersReducedMotion = (): boolean => useMediaQuery(REDUCED_MOTION)

/** The setting at this moment, for an animation that runs only once. */
export const prefersReducedMotion = (): boolean => matchMedia(REDUCED_MOTION).matches
