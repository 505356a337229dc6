import { useEffect, useState, useSyncExternalStore } from 'react'
import { tesselyn } from '../bridges.ts'
import { readPref, writePref } from '../prefs.ts'

const onResize = (tell: () => void) => {
  window.addEventListener('resize', tell)
  return () => window.removeEventListener('resize', tell)
}

export const useWindowWidth = (): number => useSyncExternalStore(onResize, () => window.innerWidth)

/** Only macOS hides the window's buttons in full screen. */
export function useFullScreen(): boolean {
  const [isFullScreen, setIsFullScreen] = useState(false)
  useEffect(() => {
    if (tesselyn().platform !== 'darwin') return
    tesselyn()
      .isFullScreen()
      .then(setIsFullScreen, () => {})
    return tesselyn().onFullScreenChange(setIsFullScreen)
  }, [])
  return isFullScreen
}

/** State that the next start finds again, under its first name and under those of earlier versions. */
export function useStoredState<Value>(first: Value, ...keys: [string, ...string[]]) {
  const [value, setValue] = useState(() => keys.reduceRight((older, key) => readPref(key, older), first))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys never change
  useEffect(() => {
    for (const key of keys) writePref(key, value)
  }, [value])
  return [value, setValue] as const
}
