import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts'
import { createEvents } from '../events.ts'
import type { Unsubscribe } from '../shell.ts'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** A talk with the browser, or with one of its pages. */
export interface DevToolsSession {
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>
  on<Name extends keyof Events>(name: Name, tell: (...news: Events[Name]) => void): Unsubscribe
}

/** The browser or the page ended before it answered a call. */
export class GoneError extends Error {
  override name = 'GoneError'
}

/** What the browser says: an answer to a call, or an event. */
interface Message {
  id?: number
  sessionId?: string
  method?: keyof Events
  params?: never
  result?: never
  error?: { message: string }
}

/** Talks with a browser over its debugging pipe, one JSON text after the other, each ended by a zero byte. */
export function talkOverPipe(toBrowser: Writable, fromBrowser: Readable) {
  const calls = new Map<number, { sessionId?: string; resolve(result: never): void; reject(cause: Error): void }>()
  const sessions = new Map<string | undefined, ReturnType<typeof createEvents<Events>>>()
  let callCount = 0

  function openSession(sessionId?: string): DevToolsSession {
    const events = createEvents<Events>()
    sessions.set(sessionId, events)
    return {
      on: events.on,
      send: (method, params?: object) =>
        new Promise((resolve, reject) => {
          if (!sessions.has(sessionId)) throw new GoneError(`${method}: the page is gone.`)
          callCount += 1
          calls.set(callCount, { sessionId, resolve, reject })
          toBrowser.write(`${JSON.stringify({ id: callCount, method, params, sessionId })}\0`)
        }),
    }
  }

  function endSession(sessionId?: string) {
    sessions.delete(sessionId)
    for (const [id, call] of calls) {
      if (call.sessionId !== sessionId) continue
      calls.delete(id)
      call.reject(new GoneError('The page is gone.'))
    }
  }

  function hear({ id, sessionId, method, params, result, error }: Message) {
    if (method) return sessions.get(sessionId)?.emit(method, ...([params] as never))
    const call = calls.get(id ?? 0)
    calls.delete(id ?? 0)
    if (error) call?.reject(new Error(error.message))
    else call?.resolve(result as never)
  }

  let begun = ''
  fromBrowser.setEncoding('utf8').on('data', (text: string) => {
    const [end, ...starts] = text.split('\0')
    begun += end
    for (const start of starts) {
      hear(JSON.parse(begun))
      begun = start
    }
  })
  fromBrowser.on('close', () => {
    for (const sessionId of sessions.keys()) endSession(sessionId)
  })
  // Writing fails once the browser has ended. Its open calls are rejected when `fromBrowser` closes.
  toBrowser.on('error', () => {})

  const browser = openSession()
  browser.on('Target.detachedFromTarget', ({ sessionId }) => endSession(sessionId))
  return {
    browser,
    async attach(targetId: string): Promise<DevToolsSession> {
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
      return openSession(sessionId)
    },
  }
}
