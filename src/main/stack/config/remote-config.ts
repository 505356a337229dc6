import type { Unsubscribe } from '../../../platform/shell.ts'
import type { ConfigStatus } from '../../../shared/stack.ts'

/** What the backend may change without a new release of the application. */
export interface RemoteConfig {
  getPrompts(): Record<string, string>
  getPromptAppendix(): string | null
  /** Empty when the built-in catalogue applies. */
  getModelCatalog(): unknown[]
  getFlags(): Record<string, unknown>
  versions(): { configVersion: string; promptVersion: string }
  status(): ConfigStatus
  onChanged(tell: () => void): Unsubscribe
}

const VERSIONS = { configVersion: 'bundled', promptVersion: 'bundled' }

/** The configuration that the application brings along. It changes nothing, and never changes. */
export const bundledConfig: RemoteConfig = {
  getPrompts: () => ({}),
  getPromptAppendix: () => null,
  getModelCatalog: () => [],
  getFlags: () => ({}),
  versions: () => VERSIONS,
  status: () => ({
    source: 'bundled',
    ...VERSIONS,
    lastFetchAtMs: null,
    lastErrorAtMs: null,
    lastError: null,
    refreshing: false,
    pendingVersion: null,
  }),
  onChanged: () => () => {},
}
