import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import type { Options, Query, query, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { userMessage } from './conversation.ts'
import { machineObjection, type RuntimeHooks, type RuntimeSettings } from './machine-settings.ts'
import type { RuntimeQuery } from './query-messages.ts'
import { errorText } from './retry-rules.ts'
import { sessionTokens, type TokenCounts } from './run-meter.ts'
import { createRuntimeProcess } from './runtime-process.ts'

/** The library has these calls, though its types leave them out. */
type TellingQuery = Query & { getSettings(): Promise<RuntimeSettings>; getHooksListing(): Promise<RuntimeHooks> }

/**
 * Starts a query of the agent runtime. Its program gets the prompt only after it has reported its settings, and only if
 * the machine-wide ones do not rule the query out.
 */
export function startQuery(
  start: typeof query,
  prompt: string | AsyncIterable<SDKUserMessage>,
  options: Options & { model: string },
): { query: Query; messages: RuntimeQuery; tokensBefore(): TokenCounts | null } {
  const program = createRuntimeProcess()
  /** A message that arrives behind the interrupt would start a turn. */
  let isInterrupted = false

  async function* permittedPrompt() {
    const { isPermitted } = await check
    if (!isPermitted) return
    for await (const message of typeof prompt === 'string' ? [userMessage(prompt)] : prompt) {
      if (isInterrupted) return
      yield message
    }
  }
  const started = start({
    prompt: permittedPrompt(),
    options: { ...options, spawnClaudeCodeProcess: program.spawn },
  }) as TellingQuery
  const check = Promise.all([started.getSettings(), started.getHooksListing()]).then(
    ([settings, hooks]) => {
      const objection = machineObjection(settings, hooks, options.model)
      return { isPermitted: !objection, objection }
    },
    // The program has ended without an answer. The next message tells why.
    () => ({ isPermitted: false, objection: undefined }),
  )

  /** A resumed session goes on with its earlier count. */
  let before: TokenCounts | null = null
  started.usage_EXPERIMENTAL_MAY_CHANGE_DO_NOT_RELY_ON_THIS_API_YET({ skipBehaviors: true }).then(
    ({ session }) => {
      before = sessionTokens(session.model_usage)
    },
    () => {}, // The run's tokens then lack those of some subagents.
  )

  const messages: RuntimeQuery = {
    async next() {
      const { objection } = await check
      if (objection) throw new Error(objection)
      try {
        return await started.next()
      } catch (cause) {
        const words = await program.lastWords()
        throw words ? new Error(`${errorText(cause)}\n${words}`, { cause }) : cause
      }
    },
    close: () => started.close(),
    async interrupt(how) {
      isInterrupted = true
      // The library still writes a message that it has taken by now. The interrupt cancels only what was written before.
      await yieldToEventLoop()
      return (started as RuntimeQuery).interrupt(how)
    },
  }
  return { query: started, messages, tokensBefore: () => before }
}
