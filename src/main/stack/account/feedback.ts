/*
 * Builds the feedback body from the user's input and posts it to the backend. Blank texts become
 * null, and the transcript is redacted and then shortened from its start until the body fits.
 * Local mode and an empty body end with a message before any request.
 */
import type { AccountActionResult, FeedbackSubmission } from '../../../shared/stack.ts'
import { cutTail } from '../../../shared/text.ts'
import type { BackendClient } from '../backend.ts'
import { redactSecrets } from '../telemetry/redaction.ts'

const TRANSCRIPT_SEND_MAX = 380_000
const BODY_SEND_MAX_BYTES = 1_900_000
const MIN_TRANSCRIPT_TO_CUT = 1000

const unlessBlank = (text: string | null | undefined) => (text?.trim() ? text : null)

function buildFeedbackBody({ rating, message, transcript, model }: FeedbackSubmission) {
  const body = {
    rating,
    message: unlessBlank(message),
    // Redacted before it is cut: a secret that has lost its beginning is no longer recognised.
    transcript: transcript?.trim() ? cutTail(redactSecrets(transcript), TRANSCRIPT_SEND_MAX) : null,
    model: unlessBlank(model),
  }
  // Counts the bytes of the whole body as JSON, since escapes and multi-byte characters can make
  // it far larger than its character count.
  const isTooLarge = () => Buffer.byteLength(JSON.stringify(body)) > BODY_SEND_MAX_BYTES
  // Lengths run 380,000, 285,000, 213,750 and so on. At 1,000 characters or fewer the loop stops
  // even if a long note still keeps the body too large.
  while (body.transcript && body.transcript.length > MIN_TRANSCRIPT_TO_CUT && isTooLarge()) {
    body.transcript = cutTail(body.transcript, Math.ceil(body.transcript.length * 0.75))
  }
  return body
}

/** Sends a rating, a note and a transcript. The note goes as the user wrote it. */
export async function submitFeedback({
  backend,
  local,
  input,
}: {
  backend: BackendClient
  local: boolean
  input: FeedbackSubmission
}): Promise<AccountActionResult> {
  if (local) return { ok: false, message: 'Feedback needs an account. Sign in to send it.' }
  const body = buildFeedbackBody(input)
  // A model alone does not count as feedback.
  if (!body.rating && !body.message && !body.transcript) return { ok: false, message: 'Add a rating or a note.' }
  const { ok, status } = await backend.post('/feedback', body, { retries: 1, timeoutMs: 30_000 })
  if (ok === true) return { ok, message: null }
  return { ok: false, message: status === 401 ? 'Sign in to send feedback.' : 'Could not send. Try again in a moment.' }
}
