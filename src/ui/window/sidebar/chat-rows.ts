import { type ChatGroup, type ChatSummary, NEW_CHAT_TITLE, UNCONNECTED_NAME } from '../../../shared/chats.ts'
import { oneLine } from '../../../shared/text.ts'
import { sortChatsByDate } from '../../base/chat-order.ts'
import { placeNameForWelcome } from '../../base/names.ts'

const CHATS_VISIBLE_INITIAL = 12
export const CHATS_VISIBLE_STEP = 5

export const displayChatTitle = (title: string): string => oneLine(title) || NEW_CHAT_TITLE

interface DraftRowFacts {
  groups: readonly ChatGroup[]
  activeChatId: string | null
  draftActive: boolean
  loading: boolean
}

/** A chat that was created a moment ago is not listed yet, and stays a new chat until it is. */
export const showsDraftRow = ({ groups, activeChatId, draftActive, loading }: DraftRowFacts): boolean =>
  draftActive ||
  (activeChatId !== null && !loading && !groups.some(({ chats }) => chats.some(({ id }) => id === activeChatId)))

/** The draft's project stands in the list also when nothing else does. */
export const withDraftGroup = (groups: readonly ChatGroup[], draftProjectId: string): readonly ChatGroup[] =>
  groups.some(({ projectId }) => projectId === draftProjectId)
    ? groups
    : [...groups, { projectId: draftProjectId, projectName: UNCONNECTED_NAME, chats: [] }]

/** The newest chats of an open project, and as many older ones as were asked for. The active chat is always in sight. */
export function visibleChats(chats: readonly ChatSummary[], extra: number, activeChatId: string | null) {
  const sorted = sortChatsByDate(chats)
  const requested = CHATS_VISIBLE_INITIAL + extra
  const active = sorted.findIndex(({ id }) => id === activeChatId)
  const shown = sorted.slice(0, Math.max(requested, active + 1))
  const hidden = sorted.length - shown.length
  const link: { label: string; shows: 'more' | 'less' } | undefined =
    hidden > 0
      ? { label: `Show ${Math.min(CHATS_VISIBLE_STEP, hidden)} more`, shows: 'more' }
      : extra > 0
        ? { label: 'Show less', shows: 'less' }
        : undefined
  return { shown, link }
}

/** What comes with a project that is deleted. */
export function deletedProjectText(name: string, chats: number): string {
  const removed = `“${name}” will be removed.`
  if (chats === 0) return removed
  return `${removed} Its ${chats === 1 ? '1 chat moves' : `${chats} chats move`} to ${UNCONNECTED_NAME}.`
}

export const defaultNewProjectName = (placeName: string | undefined): string =>
  placeNameForWelcome(placeName ?? '') || 'New project'
