export type ExternalMcpMode = 'orvane' | 'native' | 'off'

export interface ExternalClientStatus {
  id: 'claude-code' | 'codex'
  detected: boolean
  orvane: boolean
  nativeCount: number
}

/** How other coding agents on this machine reach Studio. */
export interface ExternalMcpStatus {
  mode: ExternalMcpMode | null
  clients: ExternalClientStatus[]
  serving: boolean
  connections: number
  headless: boolean
  error?: string
}
