/*
 * Both hooks render a component again when the window changes: the width is read from the DOM, the
 * full-screen state comes through the bridge.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { tesselyn } from '../../base/bridges.ts'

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
    // A refused request leaves the state as it is, false at first.
    tesselyn()
      .isFullScreen()
      .then(setIsFullScreen, () => {})
    return tesselyn().onFullScreenChange(setIsFullScreen)
  }, [])
  return isFullScreen
}
