import { useEffect, useState } from 'react'
import { agentFn, tesselyn } from '../../base/bridges.ts'
import type { WarningNotice } from './notice.ts'

const NOT_SAVED: WarningNotice = {
  kind: 'warning',
  isError: true,
  title: 'This chat is not saved.',
  detail:
    'The disk may be full or read-only. Orvane keeps trying; quitting before it succeeds loses the latest messages.',
}

/** Shown for as long as chats cannot be written to the disk. */
export function useUnsavedWarning(): WarningNotice | undefined {
  const [isUnsaved, setIsUnsaved] = useState(false)
  useEffect(() => {
    agentFn(tesselyn(), 'areChatsUnsaved')?.().then(setIsUnsaved, (cause) =>
      console.warn('[chat] save state not read', { cause }),
    )
    return agentFn(tesselyn(), 'onChatsUnsaved')?.(setIsUnsaved)
  }, [])
  return isUnsaved ? NOT_SAVED : undefined
}
