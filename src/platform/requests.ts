/*
 * Routes what pages send by channel: a request gets its handler's result or failure back, a
 * message gets no answer.
 */
import { errorMessage } from '../shared/outcome.ts'
import type { ShellChannels, WebPage } from './shell.ts'

/** The handlers of a desktop that carries messages itself, and what becomes of a page's request. */
export function createRequests() {
  const handlers = new Map<string, Parameters<ShellChannels['handle']>[1]>()
  const takers = new Map<string, Parameters<ShellChannels['onMessage']>[1]>()

  const channels: ShellChannels = {
    handle(channel, answer) {
      if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
      handlers.set(channel, answer)
    },
    // Unlike `handle`, a second taker replaces the first.
    onMessage: (channel, take) => void takers.set(channel, take),
  }
  return {
    channels,
    async answer(from: WebPage, channel: string, args: unknown[]) {
      try {
        const handler = handlers.get(channel)
        if (!handler) throw new Error(`No handler registered for '${channel}'`)
        // Without `await`, a rejected promise would leave past the `catch` and miss the wording
        // below.
        return await handler(from, ...args)
      } catch (error) {
        throw new Error(`Error invoking remote method '${channel}': Error: ${errorMessage(error)}`)
      }
    },
    // A message on a channel without a taker is dropped.
    take: (from: WebPage, channel: string, args: unknown[]) => takers.get(channel)?.(from, ...args),
  }
}
