import { useState } from 'react'
import { Spoken } from '../../controls/spoken.tsx'

/** Reads out what happens in a chat for users of a screen reader. */
export interface ChatNews {
  busy: boolean
  /** What the chat waits for. */
  waitLabel?: string
  /** Something went wrong and stays so. */
  error: boolean
}

export function announceTransition(previous: ChatNews, next: ChatNews): string | undefined {
  if (next.error && !previous.error) return 'Something went wrong'
  if (next.waitLabel && next.waitLabel !== previous.waitLabel) return `Needs you: ${next.waitLabel}`
  if (previous.busy && !next.busy && !next.error && !next.waitLabel) return 'Run finished'
  return undefined
}

interface AnnouncerProps extends ChatNews {
  /** The chat is on screen; a hidden one is silent. */
  isActive: boolean
}

/** Tells a screen reader how the chat's run goes on. */
export function Announcer(props: AnnouncerProps) {
  const { busy, waitLabel, error, isActive } = props
  const [last, setLast] = useState({ ...props, words: '' })
  const isNews = busy !== last.busy || waitLabel !== last.waitLabel || error !== last.error
  if (isNews || isActive !== last.isActive) {
    setLast({ ...props, words: (isActive && isNews && announceTransition(last, props)) || '' })
  }
  return <Spoken role="status">{last.words}</Spoken>
}
