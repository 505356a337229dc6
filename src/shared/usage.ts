interface UsageCounts {
  linesAdded: number
  linesRemoved: number
  linesRead: number
  scriptEdits: number
  runs: number
  chats: number
  messages: number
  playtests: number
  activeMs: number
}

/** The counters of one local calendar day. */
export interface UsageDay extends UsageCounts {
  tools: Record<string, number>
  models: Record<string, number>
}

export type UsageRange = 'today' | '7d' | '30d' | 'all'

export interface UsageSummary extends UsageCounts {
  tools: { name: string; count: number }[]
  models: { id: string; count: number }[]
  daily: { day: string; runs: number; linesAdded: number; models: Record<string, number> }[]
  /** The oldest day on record, whatever the range. */
  since: string | null
}
