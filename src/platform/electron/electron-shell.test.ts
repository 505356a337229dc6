import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { afterEach, expect, test, vi } from 'vitest'
import { PLAIN_WINDOW } from '../memory/shell.ts'
import { createElectronShell } from './electron-shell.ts'

/** As Electron's own objects: once it is destroyed, all but this question fails. */
class Destroyable extends EventEmitter {
  #isDestroyed = false
  isDestroyed = () => this.#isDestroyed

  protected own<Value>(value: Value): Value {
    if (this.#isDestroyed) throw new TypeError('Object has been destroyed')
    return value
  }
  destroy(lastWord: string) {
    this.#isDestroyed = true
    this.emit(lastWord)
  }
}

let idCount = 0

class FakeContents extends Destroyable {
  #id = ++idCount
  get id() {
    return this.own(this.#id)
  }
}

/** As much of Electron as a window and its page need. */
function fakeElectron() {
  const app = Object.assign(new EventEmitter(), {
    getVersion: () => '1.2.3',
    getAppPath: () => '/app',
    setAsDefaultProtocolClient: vi.fn(() => true),
  })
  const handlers = new Map<string, (event: object, ...args: unknown[]) => unknown>()

  class BrowserWindow extends Destroyable {
    #id = ++idCount
    #contents = new FakeContents()
    constructor() {
      super()
      app.emit('web-contents-created', {}, this.#contents)
    }
    get id() {
      return this.own(this.#id)
    }
    get webContents() {
      return this.own(this.#contents)
    }
    close() {
      const contents = this.webContents
      this.destroy('closed')
      contents.destroy('destroyed')
    }
  }
  const electron = {
    app,
    BrowserWindow,
    autoUpdater: new EventEmitter(),
    ipcMain: { handle: (channel: string, answer: () => unknown) => handlers.set(channel, answer) },
  }
  return { electron: electron as unknown as typeof Electron, app, handlers }
}

afterEach(() => vi.unstubAllGlobals())

test('a window that was closed is forgotten', () => {
  const { electron } = fakeElectron()
  const shell = createElectronShell(electron, { preload: 'preload.cjs' })
  const window = shell.windows.create(PLAIN_WINDOW)
  expect(shell.windows.of(window.page)).toBe(window)
  window.close()
  expect([shell.windows.all(), window.isDestroyed()]).toEqual([[], true])
})

test('a failure of any kind reaches the page in the same form', async () => {
  const { electron, handlers } = fakeElectron()
  const shell = createElectronShell(electron, { preload: 'preload.cjs' })
  shell.channels.handle('agent:stop', () => {
    throw new TypeError('No such run.')
  })
  const failure = await Promise.resolve(handlers.get('agent:stop')?.({ sender: new FakeContents() })).catch(String)
  expect(failure).toBe('Error: No such run.')
})

test.each([
  ['installed', { argv: ['/opt/orvane'] }, ['tesselyn']],
  [
    'run from its folder',
    { argv: ['/bin/electron', '/src/orvane'], defaultApp: true },
    ['tesselyn', '/bin/electron', ['/src/orvane']],
  ],
])('links open the application that is %s', (_, launch, client) => {
  const { electron, app } = fakeElectron()
  vi.stubGlobal('process', { ...process, ...launch })
  createElectronShell(electron, { preload: 'preload.cjs' }).app.registerProtocolClient('tesselyn')
  expect(app.setAsDefaultProtocolClient.mock.calls).toEqual([client])
})
