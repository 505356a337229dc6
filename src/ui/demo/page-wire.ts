import type { RawWire } from '../../bridge/wire.ts'
import type { Answer, Ask, PushChannel, Pushes, RequestChannel } from '../../shared/channels.ts'
import { errorMessage } from '../../shared/outcome.ts'

/** What answers the page in place of the main process, by channel. */
export type PageHandlers<Channels extends RequestChannel = RequestChannel> = {
  [Channel in Channels]: (ask: Ask<Channel>) => Answer<Channel> | Promise<Answer<Channel>>
}

/** The channels of these families, such as "chat". */
export type Family<Name extends string> = Extract<RequestChannel, `${Name}:${string}`>

/** Connects the bridge to handlers inside the page. Like the real channels, it copies values and wraps errors. */
export function createPageWire() {
  const handlers: Partial<PageHandlers> = {}
  const listeners = new Map<string, Set<{ tell(news: unknown): void }>>()

  const raw: RawWire = {
    async invoke(channel, ...args) {
      try {
        const handler = handlers[channel as RequestChannel] as ((ask: unknown) => unknown) | undefined
        if (!handler) throw new Error(`No handler registered for '${channel}'`)
        const asked = structuredClone(args)
        return structuredClone(await handler(asked.length > 1 ? asked : asked[0]))
      } catch (cause) {
        throw new Error(`Error invoking remote method '${channel}': Error: ${errorMessage(cause)}`)
      }
    },
    send() {},
    on(channel, tell) {
      const entry = { tell }
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(entry))
      return () => all.delete(entry)
    },
  }

  return {
    raw,
    /** Later handlers take the place of earlier ones. */
    answer(more: Partial<PageHandlers>) {
      Object.assign(handlers, more)
    },
    push<Channel extends PushChannel>(channel: Channel, news: Pushes[Channel]) {
      for (const { tell } of [...(listeners.get(channel) ?? [])]) tell(structuredClone(news))
    },
  }
}

export type PageWire = ReturnType<typeof createPageWire>
export type PushToPage = PageWire['push']
