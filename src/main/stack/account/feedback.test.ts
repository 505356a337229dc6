/*
 * Submits feedback to a scripted backend and compares the returned message and the posted body.
 * The long transcripts are sized so that the character limit or the byte limit takes effect.
 */
import { expect, test } from 'vitest'
import type { FeedbackSubmission } from '../../../shared/stack.ts'
import { answered, failed, scriptedBackend } from '../backend-fixture.ts'
import { submitFeedback } from './feedback.ts'

/**
 * Fills in what a test leaves out. The body is undefined when nothing was posted.
 */
async function submit(given: Partial<FeedbackSubmission>, answer = answered()) {
  const { backend, calls } = scriptedBackend(() => answer)
  const input = { rating: null, transcript: null, model: null, ...given }
  const { message } = await submitFeedback({ backend, local: false, input })
  return { message, body: calls[0]?.body as FeedbackSubmission | undefined }
}

test('the transcript is redacted, the note is not', async () => {
  expect(await submit({ message: 'Write to a@b.co', transcript: 'I am a@b.co', model: ' ' })).toEqual({
    message: null,
    body: { rating: null, message: 'Write to a@b.co', transcript: 'I am <email>', model: null },
  })
})

test('a secret in which the cut falls is not sent', async () => {
  // From Bearer on there are 380,037 characters, so a cut to 380,000 made first would remove
  // Bearer, its blank and 30 of the Qs, leaving 30 unrecognised.
  const { body } = await submit({ transcript: `Bearer ${'Q'.repeat(60)} ${'x'.repeat(379_969)}`.padStart(400_000) })
  expect(body?.transcript).toHaveLength(380_000)
  expect(body?.transcript).not.toContain('Q')
})

test('a transcript that is too large as JSON loses quarters from its start', async () => {
  // Each control character takes six bytes in JSON, about 2.28 million in all. One cut to 285,000
  // characters brings that to about 1.71 million, under the limit.
  const { body } = await submit({ transcript: `${'\u0001'.repeat(379_997)}end` })
  expect(body?.transcript).toHaveLength(285_000)
  expect(body?.transcript?.endsWith('end')).toBe(true)
})

test.each([
  [{ message: '  ', model: 'm' }, answered(), 'Add a rating or a note.'],
  [{ rating: 'up' }, failed(401), 'Sign in to send feedback.'],
  [{ rating: 'up' }, failed(0), 'Could not send. Try again in a moment.'],
] as const)('feedback that is not sent: %j', async (given, answer, message) => {
  expect((await submit(given, answer)).message).toBe(message)
})
