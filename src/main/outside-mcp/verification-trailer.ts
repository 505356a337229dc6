import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { cutHead } from '../../shared/text.ts'
import { VerificationTracker } from '../agent/checks/verification.ts'

const UNCONFIRMED_PLACE =
  'The active Studio place could not be confirmed for this result. Inspect the current place and repeat any affected checks.'
const MAX_REASON_CHARS = 420

/** A place with the checks that are owed in it. Coming back to a place begins a new scope. */
export interface VerificationScope {
  placeId: string
  tracker: VerificationTracker
}

interface FinishedCall {
  name: string
  input: Record<string, unknown>
  /** The scope in which the call began. */
  scope?: VerificationScope
  admittedAt?: number
}

const shorten = (reason: string) =>
  cutHead(
    reason
      .split(/(?<=\.) /)
      .slice(0, 2)
      .join(' '),
    MAX_REASON_CHARS,
  )

/** Nothing can hold an outside agent back at the end of its turn, so each result tells it which check it still owes. */
export function createVerificationTrailer(activePlace: () => Promise<string | undefined>) {
  let current: VerificationScope | undefined
  let lastReminder = ''

  /** None while Studio names no active place. */
  async function lookUpScope(): Promise<VerificationScope | undefined> {
    const placeId = await activePlace()
    if (!placeId) return undefined
    if (placeId !== current?.placeId) {
      current = { placeId, tracker: new VerificationTracker({ canSee: true }) }
      lastReminder = ''
    }
    return current
  }

  return {
    lookUpScope,

    /** Counts the call when the place is still the one in which it began, and adds what is owed to its result. */
    async finish(result: CallToolResult, { name, input, scope, admittedAt }: FinishedCall): Promise<CallToolResult> {
      const confirmed = (await lookUpScope()) === scope ? scope : undefined
      confirmed?.tracker.onToolDone(name, input, result, admittedAt)
      const reason = shorten(confirmed ? (confirmed.tracker.reasonToVerify() ?? '') : UNCONFIRMED_PLACE)
      const isNews = reason !== '' && reason !== lastReminder
      lastReminder = reason

      // Clients would show their model the structured content in place of the text.
      const { structuredContent, content, _meta, ...rest } = result
      return {
        ...rest,
        content: isNews ? [...content, { type: 'text', text: `Orvane verification pending: ${reason}` }] : content,
        _meta: {
          ..._meta,
          ...(structuredContent && { orvane: structuredContent }),
          orvaneVerification: {
            pending: reason !== '',
            ...(reason && { reason }),
            placeId: confirmed?.placeId ?? null,
          },
        },
      }
    },
  }
}

export type VerificationTrailer = ReturnType<typeof createVerificationTrailer>
