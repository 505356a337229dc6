/*
 * Reduces what is known about a chat to the one status its row shows; the first check that applies
 * wins.
 */
import type { ChatSummary } from '../../../shared/chats.ts'

export type ChatStatus = 'needs-input' | 'busy' | 'errored' | 'unread' | 'idle'

const TITLES: Record<ChatStatus, string> = {
  'needs-input': 'Needs your input',
  busy: 'Running',
  errored: 'Errored',
  unread: 'Unread',
  idle: 'Idle',
}
export const statusDotTitle = (status: ChatStatus): string => TITLES[status]

/** `seenErrors` tells up to which time of change the user has seen each chat's errors. */
export function chatStatus(
  { id, updatedAt, errored, unread }: ChatSummary,
  busyChatIds?: ReadonlySet<string>,
  needsInputChatIds?: ReadonlySet<string>,
  seenErrors?: Readonly<Record<string, number>>,
): ChatStatus {
  // Must come before the busy check, as a waiting chat can be in both sets.
  if (needsInputChatIds?.has(id)) return 'needs-input'
  if (busyChatIds?.has(id)) return 'busy'
  // Without an entry the time seen is 0. A later change makes the error show again.
  if (errored && (seenErrors?.[id] ?? 0) < updatedAt) return 'errored'
  return unread ? 'unread' : 'idle'
}
