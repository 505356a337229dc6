import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import type { Outcome } from '../../shared/outcome.ts'
import { cutHead, cutTail } from '../../shared/text.ts'
import type { ImageBlock } from '../studio/pictures.ts'
import { mayBeCut, type StudioFailure, type StudioResult } from '../studio/result.ts'

const TOOL_RESULT_MAX_CHARS = 40_000
const HEAD_SHARE = 0.7

/** For tools with long results, which the agent runtime would otherwise cut and store in a file. */
export const LONG_RESULT_CHARS = 500_000

export const textResult = (text: string): CallToolResult => ({ content: [{ type: 'text', text }] })

/** How a tool refuses a call or reports its failure to the model. */
export const errorResult = (message: string): CallToolResult => ({ ...textResult(`Error: ${message}`), isError: true })

export const outcomeResult = (outcome: Outcome<{ text: string }>): CallToolResult =>
  outcome.ok ? textResult(outcome.text) : errorResult(outcome.error)

/** A text, then each picture under its label. */
export const resultWithImages = (text: string, images: { label: string; image: ImageBlock }[]): CallToolResult => ({
  content: [
    { type: 'text', text },
    ...images.flatMap(({ label, image }) => [{ type: 'text' as const, text: `${label}:` }, image]),
  ],
})

/** One line of the facts that are known. */
export const joinFacts = (...facts: (string | false | undefined)[]): string => facts.filter(Boolean).join(' · ')

/** The head and the tail of a long text: what Studio adds stands at its end. */
export function capToolText(text: string, maxChars = TOOL_RESULT_MAX_CHARS): string {
  if (text.length <= maxChars) return text
  const head = Math.floor(maxChars * HEAD_SHARE)
  const note = `[... ${text.length - maxChars} characters omitted. Narrow the request (a smaller path, a range, a query, or fewer fields) to see the rest ...]`
  return `${cutHead(text, head)}\n\n${note}\n\n${cutTail(text, maxChars - head)}`
}

/** Names where the call failed, so that the model can tell a dead link from a refusal. */
export const studioError = (result: StudioFailure): string => `Error (${result.channel}): ${result.error}`

const CUT_NOTE = '\n\n[Studio cuts its replies at 100,000 characters, so the end of this one may be missing.]'

/** Studio's own reply for the model. */
export const toToolResult = (result: StudioResult): CallToolResult =>
  result.ok
    ? textResult(capToolText(result.text) + (mayBeCut(result.text) ? CUT_NOTE : ''))
    : { ...textResult(studioError(result)), isError: true }
