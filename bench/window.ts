import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import '../e2e/drive-application.mjs'
import { startApplication } from '../e2e/application.ts'
import { skipFirstSteps } from '../e2e/launch.ts'
import { openedPage } from '../e2e/opened-page.ts'
import { openBrowserWindow } from '../src/platform/chromium/browser.ts'
import { findBrowser } from '../src/platform/chromium/programs.ts'
import { compare } from './compare.ts'

const program = findBrowser() ?? ''
const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : []
const newFolder = () => mkdtempSync(join(tmpdir(), 'orvane-bench-'))

/** Otherwise the port of the last start in this profile would be asked first. */
const forgetPort = (profile: string) => rmSync(join(profile, 'DevToolsActivePort'), { force: true })

async function emptyWindow(profile = newFolder()): Promise<number> {
  const start = performance.now()
  const flags = ['--headless=new', '--no-first-run', '--remote-debugging-port=0', `--user-data-dir=${profile}`]
  const browser = spawn(program, [...flags, ...sandbox, '--app=data:text/html,Empty'], { stdio: 'ignore' })
  const page = await openedPage(profile, 'data:text/html,Empty')
  await page.evaluate('1 + 1')
  const time = performance.now() - start
  browser.kill()
  await once(browser, 'exit')
  forgetPort(profile)
  return time
}

/** The first start in a data folder shows the checklist, every later one the sidebar and a chat. */
async function orvaneWindow(dataFolder = newFolder()): Promise<number> {
  const { startedAt, end } = startApplication({ dataFolder })
  const page = await openedPage(join(dataFolder, 'browser'))
  await page.evaluate('tesselyn.isFullScreen()')
  const time = performance.now() - startedAt
  await skipFirstSteps(page)
  await end('SIGTERM')
  forgetPort(join(dataFolder, 'browser'))
  return time
}

const CALLS = 300
const timeOf = (call: string) => `(async () => {
  const start = performance.now()
  for (let left = ${CALLS}; left > 0; left -= 1) await ${call}
  return (performance.now() - start) / ${CALLS}
})()`

/** A page whose calls travel over one binding and come back as they went, with nothing in between. */
async function barePage() {
  const profile = newFolder()
  const address = 'data:text/html,Bare'
  const bounds = { x: 0, y: 0, width: 1280, height: 800 }
  const options = { program, profile, bounds, isOffScreen: true }
  const { session, close } = await openBrowserWindow(options)
  await session.send('Page.navigate', { url: address })
  await session.send('Runtime.enable')
  await session.send('Runtime.addBinding', { name: 'bare' })
  session.on('Runtime.bindingCalled', ({ payload, executionContextId }) =>
    session.send('Runtime.callFunctionOn', {
      functionDeclaration: '(answer) => resolve(answer)',
      arguments: [{ value: payload }],
      executionContextId,
    }),
  )
  return { page: await openedPage(profile, address), close }
}

await compare('First start until the page answers', { rounds: 21, aim: 1.4 }, orvaneWindow, emptyWindow)

const [usedFolder, usedProfile] = [newFolder(), newFolder()]
await Promise.all([orvaneWindow(usedFolder), emptyWindow(usedProfile)])
await compare(
  'A later start until the page answers',
  { rounds: 21, aim: 1.4 },
  () => orvaneWindow(usedFolder),
  () => emptyWindow(usedProfile),
)

const application = startApplication()
const [orvane, bare] = await Promise.all([openedPage(join(application.dataFolder, 'browser')), barePage()])
await compare(
  'A bridge call',
  { rounds: 9, aim: 1.2 },
  () => orvane.evaluate<number>(timeOf('tesselyn.isFullScreen()')),
  () => bare.page.evaluate<number>(timeOf("new Promise((done) => { resolve = done; bare('') })")),
)
await Promise.all([application.end('SIGTERM'), bare.close()])
