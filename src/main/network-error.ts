/*
 * Turns the cause of a failed request into readable text, with timeouts and aborts sharing one
 * fixed message.
 */
import { errorMessage } from '../shared/outcome.ts'

export const isTimeout = (cause: unknown) => cause instanceof Error && /^(?:Timeout|Abort)Error$/.test(cause.name)

/** Why a request got no answer. */
export const networkErrorMessage = (cause: unknown): string =>
  isTimeout(cause) ? 'the request timed out (network too slow or offline)' : errorMessage(cause)
