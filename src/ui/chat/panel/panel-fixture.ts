import { vi } from 'vitest'
import type { ChatMessage, ChatRecord } from '../../../shared/chats.ts'
import { BUILTIN_PICKER_MODELS } from '../../../shared/models.ts'
import type { Seeds } from '../../demo/chats.ts'
import { loadPage, stubPage } from '../../testing/page-globals-fixture.ts'
import { createScriptedMain, type ScriptedMain, type ScriptedRun } from '../../testing/scripted-main-fixture.ts'
import { type ChatController, createChatController } from './controller.ts'
import { type ComposerAttachment, createPageMemory } from './page-memory.ts'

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

/** Brings every request, answer and event where it belongs, and whatever follows from them; or only some of them. */
export async function deliver({ requests, answers, news }: ScriptedMain, held = [requests, news, answers]) {
  await flush()
  for (;;) {
    const next = held.find((kind) => kind.length > 0)?.shift()
    if (!next) return
    next()
    await flush()
  }
}

export const PICTURE: ComposerAttachment = {
  localId: 'picture',
  mimeType: 'image/png',
  data: 'AAAA',
  previewUrl: 'data:image/png;base64,AAAA',
  name: 'door.png',
}

/** A stored chat of these messages, by the user unless they say otherwise. */
export function chatOf(...messages: Partial<ChatMessage>[]): ChatRecord {
  return {
    id: 'chat',
    title: 'Chat',
    projectId: 'p',
    projectName: 'P',
    placeKey: 'place:1',
    placeName: 'Town',
    createdAt: 1,
    updatedAt: 1,
    messages: messages.map((message, i) => ({ id: `m-${i}`, role: 'user', text: '', createdAt: i, ...message })),
  }
}
const asLines = (rows: readonly { kind?: string; role?: string; text: string }[]) =>
  rows.map(({ kind, role, text }) => `${kind ?? role}: ${text}`)

/** The rows of a chat on screen. */
export const shown = (panel: ChatController) => asLines(panel.get().log)

/** One chat on a page of its own, with Studio connected. Call it with the clock stopped. */
export function startPage(seeds?: Seeds) {
  stubPage()
  const main = createScriptedMain(seeds)
  let memory = createPageMemory()
  let bridge = main.openPage()
  const ends = new Map<ChatController, () => void>()

  const page = {
    main,
    /** Does something, then waits until all is quiet. */
    async after(act: () => unknown) {
      void act()
      await deliver(main)
    },
    async wait(ms: number) {
      vi.advanceTimersByTime(ms)
      await deliver(main)
    },

    async open(chatId?: string): Promise<ChatController> {
      const panel = createChatController({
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
      ends.set(panel, panel.open())
      await deliver(main)
      return panel
    },
    close: (panel: ChatController) => page.after(() => ends.get(panel)?.()),

    /** The page goes away in the middle of what it does. */
    reload() {
      bridge = main.openPage()
      memory = createPageMemory()
      loadPage()
    },

    loseStudio: (panel: ChatController) =>
      page.after(() => {
        panel.update({ connStatus: 'waiting' })
        main.loseStudio()
      }),
    findStudio: (panel: ChatController) =>
      page.after(() => {
        main.findStudio()
        panel.update({ connStatus: 'connected' })
      }),

    say: (panel: ChatController, text: string) =>
      page.after(() => {
        panel.setInput(text)
        panel.trySend()
      }),
    /** The run that was started last. */
    run(): ScriptedRun {
      const run = [...main.runs.values()].at(-1)
      if (!run) throw new Error('No run is going.')
      return run
    },
    /** The chat as the application keeps it. */
    stored: (chatId?: string) =>
      asLines((chatId ? main.chats.get(chatId) : [...main.chats.values()].at(-1))?.messages ?? []),
  }
  return page
}
