import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { GoneError, talkOverPipe } from './devtools.ts'

/** A browser at the other end of the pipe, which answers what the test says. */
function startTalk() {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()]
  const say = (...messages: object[]) =>
    fromBrowser.write(messages.map((message) => `${JSON.stringify(message)}\0`).join(''))
  return { ...talkOverPipe(toBrowser, fromBrowser), fromBrowser, say }
}

test('messages are whole, however the pipe cuts them', async () => {
  const { browser, fromBrowser } = startTalk()
  const hear = vi.fn()
  browser.on('Target.targetCrashed', ({ status }) => hear(status))
  const version = browser.send('Browser.getVersion')
  const event = (status: string) => `{"method":"Target.targetCrashed","params":{"status":"${status}"}}\0`
  const bytes = Buffer.from(`${event('Tür 🚪')}${event('zu')}{"id":1,"result":{"product":"🚪"}}\0`)
  for (const byte of bytes) fromBrowser.write(Buffer.of(byte))
  expect(await version).toEqual({ product: '🚪' })
  expect(hear.mock.calls).toEqual([['Tür 🚪'], ['zu']])
})

test('nothing waits for a page or a browser that is gone', async () => {
  const { browser, attach, fromBrowser, say } = startTalk()
  const attached = attach('page')
  say({ id: 1, result: { sessionId: 'page' } })
  const page = await attached

  const ofPage = page.send('Page.enable')
  const ofBrowser = browser.send('Browser.getVersion')
  say({ method: 'Target.detachedFromTarget', params: { sessionId: 'page' } })
  await expect(ofPage).rejects.toThrow(GoneError)
  await expect(page.send('Page.enable')).rejects.toThrow(GoneError)

  fromBrowser.destroy()
  await expect(ofBrowser).rejects.toThrow(GoneError)
  await expect(browser.send('Browser.getVersion')).rejects.toThrow(GoneError)
})
