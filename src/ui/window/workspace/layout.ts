import { clamp } from '../../../shared/numbers.ts'

export const SIDEBAR_MIN = 220
export const SIDEBAR_MAX = 380
export const SIDEBAR_DEFAULT = 268
export const SUBAGENTS_MIN = 280
const SUBAGENTS_MAX = 560
export const SUBAGENTS_DEFAULT = 480
/** Below this a plan or a subagent's report is a poor read. */
const PLAN_OPEN_MIN_WIDTH = 440
/** Always left to the chat. */
const CHAT_MIN_WIDTH = 420

/** The rail's width when something to read opens in it. */
export const readableRailWidth = (width: number): number => (width < PLAN_OPEN_MIN_WIDTH ? SUBAGENTS_DEFAULT : width)

interface LayoutInput {
  windowWidth: number
  sidebarWidth: number
  sidebarCollapsed: boolean
  railWidth: number
  railOpen: boolean
  /** A chat is on screen. The rail shows its plans and subagents. */
  hasChat: boolean
}

/** The widths that fit into the window. The user's own widths stay stored for a larger window. */
export function layoutOf(input: LayoutInput) {
  const { windowWidth, sidebarWidth, sidebarCollapsed, railWidth, railOpen, hasChat } = input
  const railShows = railOpen && hasChat
  const spareWidth = windowWidth - sidebarWidth - CHAT_MIN_WIDTH
  const sidebarFits = spareWidth >= (railShows ? SUBAGENTS_MIN : 0)
  const sidebarShows = !sidebarCollapsed && sidebarFits
  const roomForRail = windowWidth - (sidebarShows ? sidebarWidth : 0) - CHAT_MIN_WIDTH
  const railMax = clamp(roomForRail, SUBAGENTS_MIN, SUBAGENTS_MAX)
  /** Even without the rail there is no room for the sidebar, as in a small window at 200 % zoom. */
  const isNarrow = spareWidth < 0
  /** The least widths of chat and rail do not fit side by side, so the rail lies over the chat. */
  const railFloats = railShows && roomForRail < SUBAGENTS_MIN
  return {
    isNarrow,
    sidebarFits,
    sidebarShows,
    railShows,
    railFloats,
    railMax,
    railWidth: Math.min(railWidth, railMax),
  }
}
