/** Failures of a run that both processes recognise by the text of the error. */

/** A key that is refused, not one that is missing. */
export const isProviderAuthError = (raw: string): boolean =>
  !/no api key|add your openrouter|openrouter key|only available on a Orvane account/i.test(raw) &&
  /anthropic_auth_token|api key|authentication|(?<!\d)401(?!\d)|unauthorized|invalid x-api-key/i.test(raw)

export const OUT_OF_CREDIT = /API Error: 402\b|insufficient credits/i

/** The agent runtime's program is missing, damaged or blocked. */
export const PROGRAM_NOT_STARTED =
  /Claude Code (?:native binary|executable) |Native CLI binary for |Failed to spawn Claude Code/i
