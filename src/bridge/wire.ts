import type { Answer, LspMessage, Messages, PushChannel, Pushes, RequestChannel, Requests } from '../shared/channels.ts'

/** The page's side of the message channels, as the desktop shell offers it to the bridge objects. */
export interface RawWire {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Returns the operation that removes just this listener. */
  on(channel: string, listener: (...payload: unknown[]) => void): () => void
}

export interface Wire {
  call<Channel extends RequestChannel>(
    channel: Channel,
    ...ask: Parameters<Requests[Channel]>
  ): Promise<Answer<Channel>>
  send<Channel extends keyof Messages>(channel: Channel, message: LspMessage): void
  on<Channel extends PushChannel>(channel: Channel, tell: (news: Pushes[Channel]) => void): () => void
}

/** The one place on the page's side where channel names and values lose their types. */
export const typedWire = (raw: RawWire): Wire => ({
  call: (channel, ...ask) => raw.invoke(channel, ...ask) as Promise<never>,
  send: (channel, message) => raw.send(channel, message),
  on: (channel, tell) => raw.on(channel, (news) => tell(news as never)),
})
