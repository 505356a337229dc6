import { createBridges } from '../../bridge/bridge.ts'
import type { Tesselyn } from '../../bridge/tesselyn.ts'
import type { RawWire } from '../../bridge/wire.ts'
import type { RequestChannel } from '../../shared/channels.ts'

/**
 * Holds back what travels between pages and the application until the test lets it go. Requests arrive in their order,
 * and so do the agent's events; answers may take longer than events.
 */
export function createHeldWire(raw: RawWire) {
  const requests: (() => void)[] = []
  const answers: (() => void)[] = []
  const news: (() => void)[] = []
  let leavePage = () => {}

  const wire = {
    requests,
    answers,
    news,
    /** Lets a request fail, before or after it was carried out. */
    failure: (_channel: RequestChannel): 'before' | 'after' | undefined => undefined,

    /** A page that is loaded takes the place of the one before, which hears nothing any more. */
    openPage(): Tesselyn {
      leavePage()
      let isGone = false
      const listeners = new Set<(event: unknown) => void>()
      const stopListening = raw.on('agent:event', (event) =>
        news.push(() => {
          for (const tell of isGone ? [] : listeners) tell(event)
        }),
      )
      leavePage = () => {
        isGone = true
        stopListening()
      }

      async function carryOut(channel: string, args: unknown[]) {
        const failure = wire.failure(channel as RequestChannel)
        if (failure === 'before') throw new Error(`${channel} did not get through`)
        const value = await raw.invoke(channel, ...args)
        if (failure === 'after') throw new Error(`${channel} was not answered`)
        return value
      }

      const invoke: RawWire['invoke'] = (channel, ...args) =>
        new Promise((resolve, reject) => {
          if (isGone) return
          const asked = structuredClone(args)
          const reply = (settle: () => void) => answers.push(() => isGone || settle())
          requests.push(() => {
            carryOut(channel, asked).then(
              (value) => reply(() => resolve(value)),
              (error) => reply(() => reject(error)),
            )
          })
        })
      const on: RawWire['on'] = (channel, tell) => {
        if (channel !== 'agent:event') return raw.on(channel, tell)
        listeners.add(tell)
        return () => listeners.delete(tell)
      }
      return createBridges({ ...raw, invoke, on }, { arguments: [], platform: 'win32' }).tesselyn
    },
  }
  return wire
}
