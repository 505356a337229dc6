/*
 * Works out from the connection, the network and the open columns what the middle of the title bar
 * says and whether the chat title shows. When room is short, a place name gives way to the chat
 * title, but the chat title gives way to news about Studio.
 */
import type { Readiness } from '../../../shared/studio.ts'
import { hasUsablePlaceName } from '../../base/names.ts'
import type { ConnectionStatus } from '../../base/studio-connection.ts'

interface TitleBarFacts {
  /** The place that is open in Studio. */
  projectName: string
  connection: { status: ConnectionStatus; readiness?: Readiness }
  sidebarCollapsed: boolean
  chatTitle: string
  rightRailOpen: boolean
  offline: boolean
}

/** The texts of the title bar, and whether there is room for all of them. */
export function titleBarWords({
  projectName,
  connection: { status, readiness },
  sidebarCollapsed,
  chatTitle,
  rightRailOpen,
  offline,
}: TitleBarFacts) {
  const mustPick =
    readiness?.steps.some(({ id, status }) => id === 'pick-studio' && status === 'action-needed') ?? false
  // A connected Studio without a usable place name still counts as connecting, so the switch below
  // needs a case for 'connected'.
  const isConnecting = !mustPick && (status !== 'connected' || !hasUsablePlaceName(projectName))
  const isWaiting = mustPick || isConnecting
  const isCrowded = rightRailOpen && sidebarCollapsed && chatTitle !== ''

  // The order of the checks is the rank of the messages: a lost network hides the need to pick a
  // window, which in turn hides the connection status.
  function label(): string {
    if (offline) return 'No internet connection'
    if (mustPick) return 'Pick a Studio window'
    if (!isConnecting) return projectName
    switch (status) {
      case 'reconnecting':
        return 'Reconnecting to Studio'
      case 'connected':
        return 'Connecting to Studio'
      case 'waiting':
        return 'Looking for Studio'
    }
  }

  return {
    showsChatTitle: chatTitle !== '' && !(isCrowded && isWaiting),
    centre:
      !isCrowded || isWaiting || offline
        ? { label: label(), tone: offline ? 'offline' : isWaiting ? 'waiting' : 'place', spins: isWaiting && !offline }
        : undefined,
  } as const
}
