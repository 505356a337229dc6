/** How full a chat may get before the agent runtime sums it up. Both processes measure with the same figures. */

/** Longer contexts cost more than they help, whatever the model could take. */
export const COMPACT_WINDOW_CAP = 400_000

/** The share of the window at which the runtime compacts by itself. */
export const AUTOCOMPACT_PCT = 70

/** A task that is exactly this, in a chat that has a session, only compacts it. */
export const COMPACT_COMMAND = '/compact'

/** The tokens that a chat with this model may fill. */
export const effectiveContextWindow = (contextWindow?: number): number =>
  contextWindow !== undefined && Number.isFinite(contextWindow) && contextWindow > 0
    ? Math.min(Math.trunc(contextWindow), COMPACT_WINDOW_CAP)
    : COMPACT_WINDOW_CAP

/** A model call's token counts, as the messages endpoint names them. */
export interface CallUsage {
  input_tokens?: number | null
  output_tokens?: number | null
  cache_read_input_tokens?: number | null
  cache_creation_input_tokens?: number | null
}

/** The size of the model's whole input, cached or not. */
export const contextTokensOf = (usage: CallUsage | null | undefined): number =>
  tokens(usage?.input_tokens) + tokens(usage?.cache_read_input_tokens) + tokens(usage?.cache_creation_input_tokens)

const tokens = (count: number | null | undefined): number =>
  typeof count === 'number' && Number.isFinite(count) && count > 0 ? count : 0
