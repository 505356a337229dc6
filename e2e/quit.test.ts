import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import type { ChatRecord } from '../src/shared/chats.ts'
import type { AgentSnapshot } from '../src/shared/studio.ts'
import type { Turn } from '../stand-ins/model/model.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'
import { startApplication } from './application.ts'
import { type LaunchOptions, launchOrvane } from './launch.ts'
import { openedPage } from './opened-page.ts'
import { isPlaying } from './test-steps.ts'

async function launch(options?: LaunchOptions) {
  const orvane = await launchOrvane(options)
  onTestFinished(() => void orvane.kill())
  const { id } = (await orvane.bridge('createChat', { projectId: 'p', projectName: 'Doors' })) as ChatRecord
  return {
    ...orvane,
    append: (text: string) => orvane.bridge('appendChatMessage', { chatId: id, role: 'user', text }),
    history: () => readFileSync(join(orvane.dataFolder, 'chat-history.json'), 'utf8'),
    /** A run whose model has fallen silent. */
    async startRun(...before: Turn[]) {
      orvane.model.script([...before, { text: 'I begin.', fault: 'stalls' }])
      const { defaultModel } = (await orvane.bridge('connect')) as AgentSnapshot
      await orvane.bridge('run', 'Build a door', defaultModel, 'agent', undefined, id, undefined, true)
      await orvane.events.until(({ type }) => type === 'text-delta')
    },
  }
}

test('quitting twice in a row, with a run open, loses no message', async () => {
  const { append, history, quit, startRun } = await launch()
  await startRun()
  await append('Make it red')
  const start = Date.now()
  const ended = quit()
  await sleep(10)
  void quit()
  expect(await ended).toBe(0)
  expect(Date.now() - start).toBeLessThan(30_000)
  expect(history()).toContain('Make it red')
})

test('a window closed during a run comes back when the user cancels the quit', async () => {
  const { page, dataFolder, startRun, events } = await launch()
  await startRun()
  await page.close()
  const box = await openedPage(join(dataFolder, 'browser-box'))
  await box.getByText('Orvane is still working.').waitFor()
  const cancel = box.getByRole('button', { name: 'Cancel' })
  // The box closes with the answer, sometimes before the click is reported.
  await cancel.click().catch(() => {})

  const again = await openedPage(join(dataFolder, 'browser'))
  expect(await again.evaluate('tesselyn.isFullScreen()')).toBe(false)
  expect(events.some(({ type }) => type === 'stopped')).toBe(false)
})

test.skipIf(process.platform !== 'linux')('a browser that does not react any more is ended at quit', async () => {
  const { quit, dataFolder } = await launch()
  const profile = `--user-data-dir=${join(dataFolder, 'browser')}`
  const argumentsOf = (pid: string) => {
    try {
      return readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0')
    } catch {
      return []
    }
  }
  const browser = readdirSync('/proc').find((pid) => {
    const args = argumentsOf(pid)
    return args.includes(profile) && !args.some((arg) => arg.startsWith('--type='))
  })
  process.kill(Number(browser), 'SIGSTOP')
  expect(await Promise.race([quit(), sleep(30_000)])).toBe(0)
})

test('a quit ends a game that has only just begun, which Studio refuses to stop for some seconds', async () => {
  // The launcher's own Studio ends with the application.
  const studio = await startStudio()
  onTestFinished(() => studio.close())
  const { quit, startRun } = await launch({ env: { TESSELYN_STUDIOMCP_PATH: studio.program } })
  await startRun({ calls: [{ name: 'mcp__orvane__start_stop_play', input: { is_start: true } }] })
  expect(await studio.run('return workspace:GetAttribute("OrvaneTest")', 'Server')).toBe('true')
  studio.faults.isPlayStuck = true
  const ended = quit()
  await sleep(7000)
  studio.faults.isPlayStuck = false
  await ended
  await expect.poll(() => isPlaying(studio)).toBe(false)
})

test('a launch during the quit opens the application afterwards', async () => {
  const { quit, dataFolder, startRun, studio } = await launch()
  await startRun({ calls: [{ name: 'mcp__orvane__start_stop_play', input: { is_start: true } }] })
  // The quit waits some seconds for the end of Play.
  studio.faults.tools.start_stop_play = { hangs: true }
  const ended = quit()
  const next = startApplication({ dataFolder })
  await ended
  const page = await openedPage(join(dataFolder, 'browser'))
  expect(await page.evaluate('tesselyn.opening')).toBe('new')
  await next.end('SIGTERM')
})
