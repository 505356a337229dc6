import type { ModelChoice } from '../../../shared/models.ts'
import type { StackInfo } from '../../../shared/stack.ts'
import type { Readiness } from '../../../shared/studio.ts'
import type { ConnectionStatus } from '../../base/studio-connection.ts'

/** What a chat's panel gets from the window around it. */
export interface PanelInputs {
  /** This chat is the one on screen. */
  panelActive: boolean
  /** The chat is being deleted: what waits in it is not sent. */
  isLeaving: boolean
  projectId: string
  projectName: string
  /** The place that Studio has open. */
  placeKey?: string
  placeName?: string
  /** The keys that the open place had before it was published. */
  formerPlaceKeys?: readonly string[]
  connStatus: ConnectionStatus
  readiness?: Readiness
  availableModels: readonly ModelChoice[]
  defaultModel?: string
  online: boolean
  signedIn: boolean
  /** The user signs out, or has to sign in first: the screen for that covers the chats. */
  isGated: boolean
  /** The account's record has been read. */
  hasAccount: boolean
  /** Undefined until the main process has answered. */
  stack?: Pick<StackInfo, 'isPackaged'> & { mode?: StackInfo['mode'] }
}

export const NO_INPUTS: PanelInputs = {
  panelActive: true,
  isLeaving: false,
  projectId: '',
  projectName: '',
  connStatus: 'waiting',
  availableModels: [],
  online: true,
  signedIn: false,
  isGated: false,
  hasAccount: false,
}

/** The user has neither an account nor an API key. */
export const isApiKeyMissing = ({ signedIn, readiness }: Pick<PanelInputs, 'signedIn' | 'readiness'>): boolean =>
  !signedIn && readiness?.steps.some(({ id, status }) => id === 'provider-auth' && status === 'action-needed') === true

/**
 * Whether these are the keys of two places; the second is by default that of the place that Studio has open. A place that
 * was published stays the same.
 */
export function isOtherPlace(
  { placeKey, formerPlaceKeys = [] }: Pick<PanelInputs, 'placeKey' | 'formerPlaceKeys'>,
  key: string | undefined,
  other = placeKey,
): boolean {
  if (!key || !other || key === other) return false
  const open = [placeKey, ...formerPlaceKeys]
  return !open.includes(key) || !open.includes(other)
}
