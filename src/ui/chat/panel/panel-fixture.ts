import { vi } from 'vitest'
import { BUILTIN_PICKER_MODELS } from '../../../shared/models.ts'
import { loadPage, stubPage } from '../../testing/page-globals.ts'
import { createScriptedMain, type ScriptedMain } from '../../testing/scripted-main.ts'
import { type ChatPanel, createChatPanel } from './controller.ts'
import { createPageMemory } from './page-memory.ts'

/** These tests run in Node, without a page. */
declare const setImmediate: (done: () => void) => void

/** The clock stands still until a test moves it. */
export function startClock() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: 1e12 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
}
export function stopClock() {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
}

/** Lets everything happen that waits for nothing. */
export const flush = () => new Promise<void>(setImmediate)

/** Brings every request, answer and event where it belongs, and whatever follows from them. */
export async function deliver(main: ScriptedMain): Promise<void> {
  await flush()
  for (;;) {
    const next = main.requests.shift() ?? main.answers.shift() ?? main.news.shift()
    if (!next) return
    next()
    await flush()
  }
}

/** One chat on a page of its own, with Studio connected. Call it with the clock stopped. */
export function startPage() {
  stubPage()
  const main = createScriptedMain()
  let memory = createPageMemory()
  let bridge = main.openPage()

  return {
    main,
    /** Does what the user does, then waits until all is quiet. */
    async after(act: () => unknown) {
      await act()
      await deliver(main)
    },
    async wait(ms: number) {
      vi.advanceTimersByTime(ms)
      await deliver(main)
    },

    async open(chatId?: string): Promise<ChatPanel> {
      const panel = createChatPanel({
        bridge,
        memory,
        panelId: 'panel',
        chatId,
        onChatCreated() {},
        onChatUpdated() {},
      })
      panel.update({
        projectId: 'p',
        projectName: 'P',
        placeKey: 'place:1',
        placeName: 'Town',
        connStatus: 'connected',
        availableModels: BUILTIN_PICKER_MODELS,
        defaultModel: BUILTIN_PICKER_MODELS[0]?.id,
      })
      panel.open()
      await deliver(main)
      return panel
    },

    /** The page goes away in the middle of what it does. */
    reload() {
      bridge = main.openPage()
      memory = createPageMemory()
      loadPage()
    },
  }
}
