import { newId } from '../../base/new-id.ts'
import type { PanelStatus } from '../../chat/panel-status.ts'

/** An open chat. A new one has no chat until its first message, and keeps its id when it gets one. */
export interface ChatPanelEntry {
  id: string
  chatId: string | null
  status: PanelStatus
  /** The chat is being deleted: nothing more is sent in it. */
  isLeaving?: boolean
}

/** One panel is on screen; the others stay as they are, so that their runs go on. */
export interface PanelList {
  panels: readonly ChatPanelEntry[]
  activePanelId: string
}

const IDLE: PanelStatus = {
  busy: false,
  hasMoreToSend: false,
  holdsMessages: false,
  needsInput: false,
  isEmptied: false,
}

const newPanel = (id: string, chatId: string | null): ChatPanelEntry => ({ id, chatId, status: IDLE })
const newDraft = () => newPanel(`draft-${newId()}`, null)

/** An emptied chat is in no list. Once it is left it closes, and the next new chat goes on with what is written there. */
const withPanel = (panels: readonly ChatPanelEntry[], panel: ChatPanelEntry): PanelList => {
  const others = panels.filter((other) => other === panel || !other.status.isEmptied)
  return { panels: others.includes(panel) ? others : [...others, panel], activePanelId: panel.id }
}

export const firstPanels = (): PanelList => withPanel([], newDraft())

export const activeChatOf = ({ panels, activePanelId }: PanelList): string | null =>
  panels.find(({ id }) => id === activePanelId)?.chatId ?? null

const isWorking = ({ busy, hasMoreToSend }: PanelStatus) => busy || hasMoreToSend
/** A new chat whose first message is on its way gets its id in a moment, and is no longer free. */
const isFree = ({ chatId, status }: ChatPanelEntry) => chatId === null && !isWorking(status)

/** Goes back to the new chat that is open already, or opens one. */
export const startNewChat = ({ panels }: PanelList): PanelList => withPanel(panels, panels.find(isFree) ?? newDraft())

export const showChat = ({ panels }: PanelList, chatId: string): PanelList =>
  withPanel(panels, panels.find((panel) => panel.chatId === chatId) ?? newPanel(chatId, chatId))

/** Opens these chats behind the one on screen. */
export function openInBackground({ panels, activePanelId }: PanelList, chatIds: readonly string[]): PanelList {
  const closed = chatIds.filter((chatId) => !panels.some((panel) => panel.chatId === chatId))
  return { panels: [...panels, ...closed.map((chatId) => newPanel(chatId, chatId))], activePanelId }
}

/** A fresh new chat beside the panel that was just written in and works on. */
export const leaveInBackground = ({ panels }: PanelList, panelId: string): PanelList =>
  withPanel(
    panels.filter((panel) => panel.id === panelId || !isFree(panel)),
    newDraft(),
  )

const change = (list: PanelList, panelId: string, changes: Partial<ChatPanelEntry>): PanelList => ({
  ...list,
  panels: list.panels.map((panel) => (panel.id === panelId ? { ...panel, ...changes } : panel)),
})

export const giveChat = (list: PanelList, panelId: string, chatId: string): PanelList =>
  change(list, panelId, { chatId })

/**
 * Takes over what a panel reports. One that has done its work unseen and wants nothing from the user closes, unless a
 * message waits in it that would lose something.
 */
export function reportStatus(
  list: PanelList,
  panelId: string,
  status: PanelStatus,
): { list: PanelList; finished?: ChatPanelEntry } {
  const panel = list.panels.find(({ id }) => id === panelId)
  if (!panel) return { list }
  const isFinished = isWorking(panel.status) && !isWorking(status) && !status.needsInput
  const finished = isFinished && panelId !== list.activePanelId ? panel : undefined
  if (!finished || status.holdsMessages) return { list: change(list, panelId, { status }), finished }
  return { list: { ...list, panels: list.panels.filter((other) => other !== panel) }, finished }
}

export const markLeaving = (list: PanelList, chatId: string, isLeaving: boolean): PanelList => ({
  ...list,
  panels: list.panels.map((panel) => (panel.chatId === chatId ? { ...panel, isLeaving } : panel)),
})

/** Closes a deleted chat. When it was on screen, the next one takes its place, or a new chat. */
export function closeChat({ panels, activePanelId }: PanelList, chatId: string, nextChatId?: string): PanelList {
  const left = { panels: panels.filter((panel) => panel.chatId !== chatId), activePanelId }
  if (left.panels.some(({ id }) => id === activePanelId)) return left
  return nextChatId === undefined ? startNewChat(left) : showChat(left, nextChatId)
}

const chatsWhose = ({ panels }: PanelList, fits: (status: PanelStatus) => boolean): Set<string> =>
  new Set(panels.flatMap(({ chatId, status }) => (chatId !== null && fits(status) ? [chatId] : [])))

export const busyChats = (list: PanelList) => chatsWhose(list, ({ busy }) => busy)
export const waitingChats = (list: PanelList) => chatsWhose(list, ({ needsInput }) => needsInput)
