import type { ActiveDurationTracker } from '../../../shared/active-time.ts'

/** Pauses the active time while the window is hidden or the page frozen. Returns a function that ends this. */
export function pauseWithPage(time: ActiveDurationTracker): () => void {
  const look = () => time.setPaused('hidden', document.visibilityState === 'hidden')
  const freeze = () => time.setPaused('frozen', true)
  const resume = () => time.setPaused('frozen', false)
  look()
  document.addEventListener('visibilitychange', look)
  document.addEventListener('freeze', freeze)
  document.addEventListener('resume', resume)
  return () => {
    document.removeEventListener('visibilitychange', look)
    document.removeEventListener('freeze', freeze)
    document.removeEventListener('resume', resume)
  }
}
