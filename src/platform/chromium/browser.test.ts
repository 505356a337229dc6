import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testDataFolder } from '../../main/stores/data-folder-fixture.ts'
import { openBrowserWindow } from './browser.ts'

const folder = testDataFolder()

/** Stores what its page has written only as it ends, which takes it long. */
const SLOW_BROWSER = `#!${process.execPath}
const { writeFileSync, writeSync } = require('node:fs')
const { Socket } = require('node:net')
const say = (message) => writeSync(4, JSON.stringify(message) + '\\0')
const store = () => {
  writeFileSync(__filename + '.stored', '')
  process.exit()
}
new Socket({ fd: 3 }).setEncoding('utf8').on('data', (text) => {
  for (const { id, method } of text.split('\\0').filter(Boolean).map(JSON.parse)) {
    say({ id, result: { sessionId: 'session' } })
    if (method === 'Target.setDiscoverTargets') {
      say({ method: 'Target.targetCreated', params: { targetInfo: { type: 'page', targetId: 'page' } } })
    }
    if (method === 'Browser.close') setTimeout(store, 6000)
  }
})`

test.skipIf(process.platform === 'win32')(
  'a browser that is closing has the time to store what its page has written',
  async () => {
    const program = join(folder.path(), 'browser')
    writeFileSync(program, SLOW_BROWSER, { mode: 0o755 })
    const bounds = { x: 0, y: 0, width: 800, height: 600 }
    const { close, ended } = await openBrowserWindow({ program, profile: folder.path(), bounds, isOffScreen: true })
    await close()
    await ended
    expect(existsSync(`${program}.stored`)).toBe(true)
  },
)
