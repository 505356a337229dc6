import type { ModelChoice } from './models.ts'

/** Studio's own report of its mode and data models. */
export interface StudioState {
  /** "unknown" when the report names none. */
  mode: string
  availableDataModels: string[]
  focusedDataModel?: string
  /** The data model that a tool addresses by default. */
  datamodelType: string
  raw: string
}

export interface StudioWindow {
  id: string
  name: string
  /** "0" for a place that is not published, null when that is not known. */
  robloxPlaceId: string | null
  active: boolean
  /** Left out where Studio's list does not tell. */
  isPlaying?: boolean
}

export interface RequiredToolStatus {
  name: string
  friendly: string
  status: 'available' | 'missing' | 'foreign-plugin' | 'unknown'
  verifiedVia: 'call-success' | 'call-declined' | 'absent' | 'foreign-plugin' | 'probe-error'
  note: string
}

export interface ReadinessStep {
  id: 'enable-mcp' | 'pick-studio' | 'provider-auth' | 'foreign-plugin' | 'enable-tools'
  title: string
  status: 'ok' | 'action-needed' | 'unverified'
  detail: string
  tools?: string[]
}

export interface Readiness {
  status: 'ready' | 'needs-setup'
  steps: ReadinessStep[]
}

/** What the application knows of the open Studio. */
export interface AgentSnapshot {
  connected: boolean
  link: 'live' | 'degraded' | 'offline'
  place: string | null
  /** The Studio window's id, not the Roblox place's. */
  placeId: string | null
  robloxPlaceId: string | null
  /** "place:<Roblox place id>" or "studio:<window id>". */
  projectKey: string | null
  state: StudioState | null
  studios: StudioWindow[]
  activeStudioSet: boolean
  toolCount: number
  tools: { name: string; description: string }[]
  requiredTools: RequiredToolStatus[]
  readiness: Readiness
  warnings: string[]
  availableModels: ModelChoice[]
  defaultModel: string
}
