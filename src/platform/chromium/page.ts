import { basename, dirname } from 'node:path'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { createEvents } from '../events.ts'
import type { MessageBox, WebPage, WebPageEvents } from '../shell.ts'
import { answerFromFolder, EMPTY_DOCUMENT, PAGE_ORIGIN } from './page-files.ts'
import type { FromPage, ToPage } from './page-messages.ts'

/** The world beside the page's own, in which the bridge objects live. */
const WORLD = 'orvane'
const PULSE_MS = 5000

export interface PageDesk {
  answer(from: WebPage, channel: string, args: unknown[]): unknown
  take(from: WebPage, channel: string, args: unknown[]): void
  /** Runs beside every document, before its own code. */
  besidePage: string
  /** Runs in every document, before its own code. */
  pageObjects: string
}

interface PageChanges {
  look: [look: { isFocused: boolean; isDark: boolean }]
  loaded: []
  unresponsive: []
  responsive: []
}

let pageCount = 0

/** The page of one window: its documents come and go, and so may its process. */
export function createChromiumPage(desk: PageDesk) {
  const events = createEvents<WebPageEvents>()
  const changes = createEvents<PageChanges>()
  const openBoxes = new Map<number, (button: number) => void>()
  let state: 'alive' | 'gone' | 'destroyed' = 'alive'
  let isSilent = false
  let guard: Parameters<WebPage['guard']>[0] | undefined
  let session: CDPSession | undefined
  /** Settles when every document from then on gets the bridge objects. */
  let isPrepared: Promise<unknown> = Promise.resolve()
  let world: number | undefined
  let folder: string | undefined
  let address = ''
  let boxCount = 0

  const page: WebPage = {
    id: ++pageCount,
    isDestroyed: () => state === 'destroyed',
    url: () => address,
    send(channel, ...payload) {
      if (state !== 'alive') throw new Error('The page is gone.')
      tell({ kind: 'push', channel, payload })
    },
    guard(rules) {
      guard = rules
    },
    on: events.on,
  }

  function tell(message: ToPage, executionContextId = world) {
    if (executionContextId === undefined) return
    session
      ?.send('Runtime.callFunctionOn', {
        functionDeclaration: '(message) => orvaneTake(message)',
        arguments: [{ value: message }],
        executionContextId,
      })
      .catch(() => {}) // The document it was meant for has been replaced.
  }

  async function answer(callId: number, channel: string, args: unknown[], from: number) {
    try {
      tell({ kind: 'answer', callId, value: await desk.answer(page, channel, args) }, from)
    } catch (error) {
      tell({ kind: 'answer', callId, error: (error as Error).message }, from)
    }
  }

  function hear(message: FromPage, from: number) {
    switch (message.kind) {
      case 'invoke':
        return void answer(message.callId, message.channel, message.args, from)
      case 'send':
        return desk.take(page, message.channel, message.args)
      case 'navigate':
        if (guard?.mayNavigate(message.url)) void load(message.url)
        return
      case 'open':
        return guard?.onWindowOpen(message.url)
      case 'chosen':
        openBoxes.get(message.boxId)?.(message.button)
        openBoxes.delete(message.boxId)
        return
      case 'look':
        // The first that is heard of a new document.
        world = from
        return changes.emit('look', message)
    }
  }

  async function answerRequest({ requestId, request }: Protocol.Fetch.RequestPausedEvent) {
    await isPrepared
    const { origin } = new URL(request.url)
    if (origin === PAGE_ORIGIN) {
      const { status, type, body } = folder ? await answerFromFolder(folder, request.url) : EMPTY_DOCUMENT
      return session?.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: status,
        responseHeaders: [
          { name: 'content-type', value: type },
          { name: 'cache-control', value: 'no-store' },
        ],
        body: body.toString('base64'),
      })
    }
    if (origin === new URL(address).origin) return session?.send('Fetch.continueRequest', { requestId })
    return session?.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  }

  async function load(url: string) {
    address = url
    state = 'alive'
    await session?.send('Page.navigate', { url })
  }

  function beginPulse(session: CDPSession) {
    let isWaiting = false
    const timer = setInterval(() => {
      if (state !== 'alive') return
      if (isWaiting && !isSilent) {
        isSilent = true
        changes.emit('unresponsive')
      }
      if (isWaiting) return
      isWaiting = true
      const hearPulse = () => {
        isWaiting = false
        if (isSilent) changes.emit('responsive')
        isSilent = false
      }
      session.send('Runtime.evaluate', { expression: '0' }).then(hearPulse, hearPulse)
    }, PULSE_MS)
    session.once('Inspector.detached', () => clearInterval(timer))
  }

  function forgetDocument() {
    world = undefined
    for (const choose of openBoxes.values()) choose(-1)
    openBoxes.clear()
  }

  return {
    page,
    on: changes.on,
    load,
    loadFile(path: string) {
      folder = dirname(path)
      return load(`${PAGE_ORIGIN}/${basename(path)}`)
    },
    reload: () => load(address),

    /** Whether it could draw a message box now. */
    isAnswering: () => state === 'alive' && world !== undefined && !isSilent,
    /** Answers -1 when the document goes away before anybody chose. */
    ask: (box: MessageBox) =>
      new Promise<number>((choose) => {
        openBoxes.set(++boxCount, choose)
        tell({ kind: 'box', boxId: boxCount, box })
      }),

    /** A page may be loaded right after. */
    attach(newSession: CDPSession) {
      session = newSession
      session.on('Runtime.executionContextsCleared', forgetDocument)
      session.on('Runtime.bindingCalled', ({ payload, executionContextId }) =>
        hear(JSON.parse(payload) as FromPage, executionContextId),
      )
      session.on('Runtime.consoleAPICalled', ({ args }) =>
        events.emit('console-message', args.map(({ value, description }) => value ?? description).join(' ')),
      )
      session.on('Fetch.requestPaused', (request) => void answerRequest(request).catch(() => {}))
      session.on('Page.windowOpen', ({ url }) => guard?.onWindowOpen(url))
      session.on('Page.loadEventFired', () => changes.emit('loaded'))
      session.on('Inspector.targetCrashed', () => {
        state = 'gone'
        forgetDocument()
        events.emit('gone', { reason: 'crashed', exitCode: 1 })
      })
      beginPulse(session)
      isPrepared = Promise.all([
        session.send('Page.enable'),
        session.send('Runtime.enable'),
        session.send('Inspector.enable'),
        session.send('Runtime.addBinding', { name: 'orvaneTell', executionContextName: WORLD }),
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: desk.besidePage, worldName: WORLD }),
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: desk.pageObjects }),
        session.send('Fetch.enable', {
          patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: '*', resourceType: 'Document' }],
        }),
      ])
      isPrepared.catch((cause) => {
        if (state !== 'destroyed') console.error('[window] The page cannot be prepared.', cause)
      })
    },
    destroy() {
      forgetDocument()
      state = 'destroyed'
    },
  }
}

export type ChromiumPage = ReturnType<typeof createChromiumPage>
