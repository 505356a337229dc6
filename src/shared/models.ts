/** One entry of the model catalogue. */
export interface ModelChoice {
  id: string
  label: string
  tooltip?: string
  contextWindow: number
  /** 4 is the strongest. */
  capability: 1 | 2 | 3 | 4
  pricePromptPerMTok: number
  priceCompletionPerMTok: number
  /** False for a model that reads text only. */
  vision?: boolean
  endsAtMs?: number
  maxOutputTokens?: number
}
