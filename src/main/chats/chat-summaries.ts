import {
  type ChatGroup,
  type ChatMessage,
  type ChatRecord,
  type ChatSummary,
  type ProjectRecord,
  UNCONNECTED_ID,
  UNCONNECTED_NAME,
} from '../../shared/chats.ts'

/** A chat that holds nothing but notices is not worth a row in the sidebar. */
export const hasVisibleMessages = ({ messages }: ChatRecord): boolean =>
  messages.some(({ role }) => role !== 'error' && role !== 'system')

const isTurnOrError = ({ role }: ChatMessage) => role === 'error' || role === 'user' || role === 'assistant'

const toSummary = (chat: ChatRecord): ChatSummary => ({
  id: chat.id,
  projectId: chat.projectId,
  projectName: chat.projectId === UNCONNECTED_ID ? UNCONNECTED_NAME : chat.projectName,
  title: chat.title,
  createdAt: chat.createdAt,
  updatedAt: chat.updatedAt,
  messageCount: chat.messages.length,
  unread: chat.unread === true,
  errored: chat.messages.findLast(isTurnOrError)?.role === 'error',
})

/**
 * The sidebar's list: every project, also one without chats, and every other id under which chats are filed. The
 * current one comes first, "Unsorted" last, the others by their newest activity.
 */
export function groupsWithProjects(
  chats: readonly ChatRecord[],
  projects: readonly ProjectRecord[],
  currentProjectId = '',
): ChatGroup[] {
  const groups = new Map<string, ChatGroup>()
  const recency = new Map<string, number>()
  for (const { id, name, places, createdAt } of projects) {
    groups.set(id, { projectId: id, projectName: name, chats: [], places })
    recency.set(id, createdAt)
  }
  const newestFirst = chats
    .filter(hasVisibleMessages)
    .map(toSummary)
    .sort((one, other) => other.updatedAt - one.updatedAt)
  for (const chat of newestFirst) {
    const group = groups.get(chat.projectId) ?? {
      projectId: chat.projectId,
      projectName: chat.projectName,
      chats: [],
    }
    if (group.chats.length === 0) recency.set(chat.projectId, chat.updatedAt)
    group.chats.push(chat)
    groups.set(chat.projectId, group)
  }

  const current = currentProjectId.trim()
  const rank = ({ projectId }: ChatGroup) => (projectId === current ? 0 : projectId === UNCONNECTED_ID ? 2 : 1)
  const newest = ({ projectId }: ChatGroup) => recency.get(projectId) ?? 0
  return [...groups.values()].sort((one, other) => rank(one) - rank(other) || newest(other) - newest(one))
}
