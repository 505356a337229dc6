import { createBridges } from '../../../bridge/bridge.ts'
import type { RawWire } from '../../../bridge/wire.ts'
import { createEvents } from '../../events.ts'
import type { FromPage, ToPage } from '../page-messages.ts'
import { keepInside } from './keep-inside.ts'
import { drawMessageBox } from './message-box.ts'

declare global {
  /** The way to the main process. It exists in this world only, so the page's code cannot use it. */
  function orvaneTell(message: string): void
  /** Called by the main process to deliver a message. */
  var orvaneTake: (message: ToPage) => void
}

interface Ask {
  id: number
  path: string[]
  args: unknown[]
}

type Member = (...args: unknown[]) => unknown

/** Runs in a world of its own beside every document of the window, before the page's own code. */
export function standBesidePage(launch: { arguments: string[]; platform: string }) {
  if (window.top !== window) return
  const tell = (message: FromPage) => orvaneTell(JSON.stringify(message))
  const calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const pushes = createEvents<Record<string, unknown[]>>()
  let lastCallId = 0

  globalThis.orvaneTake = (message) => {
    switch (message.kind) {
      case 'answer': {
        const { callId, value, error } = message
        if (error === undefined) calls.get(callId)?.resolve(value)
        else calls.get(callId)?.reject(new Error(error))
        calls.delete(callId)
        return
      }
      case 'push':
        return pushes.emit(message.channel, ...message.payload)
      case 'box': {
        const { boxId, box } = message
        return drawMessageBox(box, (button) => tell({ kind: 'chosen', boxId, button }))
      }
    }
  }

  const wire: RawWire = {
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const callId = ++lastCallId
        calls.set(callId, { resolve, reject })
        tell({ kind: 'invoke', callId, channel, args })
      }),
    send: (channel, ...args) => tell({ kind: 'send', channel, args }),
    on: pushes.on,
  }
  answerPage(createBridges(wire, launch))
  keepInside(launch.platform, (kind, url) => tell({ kind, url }))
  reportLook((isFocused, isDark) => tell({ kind: 'look', isFocused, isDark }))
}

/** Carries out the calls that the page makes on its stand-ins for these objects. */
function answerPage(objects: object) {
  const subscriptions = new Map<number, () => void>()
  const reply = (event: string, detail: unknown) => window.dispatchEvent(new CustomEvent(event, { detail }))

  function memberAt(path: string[]): Member {
    let member: unknown = objects
    for (const name of path) member = Object.hasOwn(member as object, name) && (member as Record<string, unknown>)[name]
    if (typeof member !== 'function') throw new Error(`There is no ${path.join('.')}.`)
    return member as Member
  }

  window.addEventListener('orvane:call', async (event) => {
    const { id, path, args } = (event as CustomEvent<Ask>).detail
    try {
      reply('orvane:answer', { id, value: await memberAt(path)(...args) })
    } catch (error) {
      reply('orvane:answer', { id, error: (error as Error).message })
    }
  })
  window.addEventListener('orvane:listen', (event) => {
    const { id, path } = (event as CustomEvent<Ask>).detail
    const end = memberAt(path)((value: unknown) => reply('orvane:news', { id, value }))
    subscriptions.set(id, end as () => void)
  })
  window.addEventListener('orvane:leave', (event) => {
    const { id } = (event as CustomEvent<Ask>).detail
    subscriptions.get(id)?.()
    subscriptions.delete(id)
  })
}

const MOVE_CHECK_MS = 400

/** Tells at once, and whenever the window was moved, resized, focused or left, or the system changed its colours. */
function reportLook(tell: (isFocused: boolean, isDark: boolean) => void) {
  const dark = matchMedia('(prefers-color-scheme: dark)')
  const report = () => tell(document.hasFocus(), dark.matches)
  for (const event of ['focus', 'blur', 'resize']) window.addEventListener(event, report)
  document.addEventListener('visibilitychange', report)
  dark.addEventListener('change', report)
  report()

  // No event tells that a window was moved.
  let place = ''
  setInterval(() => {
    const now = `${screenX},${screenY}`
    if (place !== now) report()
    place = now
  }, MOVE_CHECK_MS)
}
