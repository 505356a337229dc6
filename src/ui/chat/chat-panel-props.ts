import type { ModelChoice } from '../../shared/models.ts'
import type { Readiness } from '../../shared/studio.ts'
import type { Theme } from '../base/appearance.ts'
import type { Keybindings } from '../base/keybindings.ts'
import type { RailTab } from '../base/rail-tab.ts'
import type { ConnectionStatus } from '../base/studio-connection.ts'
import type { PanelStatus } from './panel-status.ts'

export interface ChatPanelProps {
  /** None for a new chat, until its first message is sent. */
  chatId: string | null
  panelId: string
  /** The panel is on screen. All other panels are hidden and go on. */
  panelActive: boolean
  /** The chat is being deleted. */
  isLeaving: boolean
  /** Where a new chat is filed. */
  projectId: string
  projectName: string
  /** No chat was ever written. */
  firstRun: boolean
  /** The place that is open in Studio. */
  placeKey: string | null
  placeName: string
  /** The keys that the open place had before it was published. */
  formerPlaceKeys?: readonly string[]
  theme: Theme
  connStatus: ConnectionStatus
  readiness?: Readiness
  availableModels: ModelChoice[]
  defaultModel?: string
  studioPlayActive: boolean
  keybindings: Keybindings
  /** Null while the rail is closed or this chat out of sight. */
  rail: RailPlace | null

  // These stay the same for the life of the panel.
  onChatCreated: (chatId: string) => void
  onChatUpdated: () => void
  /** Always gets the whole status in one call, because a hidden panel that reports itself idle is closed. */
  onStatusChange: (status: PanelStatus) => void
  /** The user goes on in a new chat while this one works. */
  onBackgroundSend: () => void
  onOpenMemory?: () => void
  onOpenPlanRail: () => void
  /** With the row that started the subagent, or `SUBAGENTS_LIST_REQUEST` for all of them. */
  onOpenDelegate: (id: string) => void
  onPlansChange: (hasPlans: boolean) => void
}

/** Where the chat on screen draws its plans and subagents. */
export interface RailPlace {
  element: HTMLElement
  tab: RailTab
  openDelegateRequest: { id: string; nonce: number } | null
}
