import { tesselyn } from '../base/bridges.ts'
import { usePolled } from '../base/use-answer.ts'
import { connectChecklistDone, connectChecklistFromConnection, type StudioFacts } from './connect-checklist.ts'

const STUDIO_POLL_MS = 1500

const isStudioRunning = () =>
  tesselyn()
    .isStudioRunning()
    .catch(() => false)

/** Which of the two steps that connect Studio are done right now. */
export function useConnectSteps(studio: StudioFacts) {
  const [isRunning = false] = usePolled(isStudioRunning, STUDIO_POLL_MS)
  return connectChecklistDone(connectChecklistFromConnection(studio, isRunning))
}
