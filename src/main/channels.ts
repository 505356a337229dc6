import type { Shell, WebPage } from '../platform/shell.ts'
import type { Answer, Ask, Messages, PushChannel, Pushes, RequestChannel } from '../shared/channels.ts'

type Family<Name extends string> = Extract<RequestChannel, `${Name}:${string}`>

/** One handler for every channel of a family; a forgotten one does not compile. */
export type Handlers<Name extends string> = {
  [Channel in Family<Name>]: (ask: Ask<Channel>, from: WebPage) => Answer<Channel> | Promise<Answer<Channel>>
}

export type Push = <Channel extends PushChannel>(
  target: WebPage | undefined,
  channel: Channel,
  ...payload: Pushes[Channel] extends undefined ? [] : [Pushes[Channel]]
) => boolean

/** The one place in the main process that touches the raw transport, and the one that checks who is asking. */
export function createChannels(shell: Shell) {
  const isWindowPage = (page: WebPage) => shell.windows.of(page) !== undefined

  return {
    /** `hear` learns of each page that asks, before its question is answered. */
    answer<Name extends string>(handlers: Handlers<Name>, hear?: (from: WebPage) => void) {
      for (const [channel, handler] of Object.entries(handlers) as [
        string,
        (ask: unknown, from: WebPage) => unknown,
      ][]) {
        shell.channels.handle(channel, (from, ...args) => {
          if (!isWindowPage(from)) throw new Error('This page may not ask.')
          hear?.(from)
          return handler(args.length > 1 ? args : args[0], from)
        })
      }
    },
    take<Channel extends keyof Messages>(
      channel: Channel,
      handler: (message: Messages[Channel], from: WebPage) => void,
    ) {
      shell.channels.onMessage(channel, (from, message) => {
        if (!isWindowPage(from)) return
        try {
          handler(message as Messages[Channel], from)
        } catch (error) {
          // A message gets no reply that could report the failure.
          console.error(`[channels] ${channel} failed:`, error)
        }
      })
    },
  }
}

export type Channels = ReturnType<typeof createChannels>

/** Pushes to one page; false when there is none or it is gone. Never throws. */
export const safeSend: Push = (target, channel, ...payload) => {
  try {
    if (!target || target.isDestroyed()) return false
    target.send(channel, ...payload)
    return true
  } catch {
    return false
  }
}
