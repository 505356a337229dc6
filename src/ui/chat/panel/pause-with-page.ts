import type { ActiveDurationTracker } from '../../../shared/active-time.ts'

/** Nobody watches a hidden window, and in a frozen page nothing moves. Returns the operation that ends it. */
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
