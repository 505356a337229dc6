import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startModel } from '../stand-ins/model/model.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'
import { openedPage } from './opened-page.ts'
import { launchForTest, startRun } from './test-steps.ts'

const PATIENT = { timeout: 30_000 }

/** The running processes. One that has ended but was not yet collected by its parent does not count. */
const processes = () =>
  execFileSync('ps', ['-A', '-o', 'pid=,ppid=,stat=,comm='], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .filter(([, , state]) => !state?.startsWith('Z'))
    .map(([pid, parent, , name]) => ({ pid: Number(pid), parent: Number(parent), name }))

const descendantsOf = (pid: number | undefined, all = processes()): typeof all =>
  all.filter(({ parent }) => parent === pid).flatMap((child) => [child, ...descendantsOf(child.pid, all)])

// Windows has no `ps`.
test.skipIf(process.platform === 'win32')(
  'a crash in mid-run leaves no process and no further model call',
  async () => {
    // The launcher's own model ends with the application, and would miss later requests.
    const model = await startModel()
    onTestFinished(() => void model.stop())
    const orvane = await launchForTest({ env: { ANTHROPIC_BASE_URL: model.url } })
    const read = { calls: [{ name: 'mcp__orvane__game_tree', input: {} }] }
    model.script([read, { ...read, text: 'I look once more. '.repeat(20), pieceMs: 50 }, ...Array(20).fill(read)])
    await (await startRun(orvane)).next('text-delta')
    const started = descendantsOf(orvane.pid)
    expect(started.some(({ name }) => name?.endsWith('claude'))).toBe(true)

    await orvane.kill()
    const left = () => processes().filter(({ pid }) => started.some((one) => one.pid === pid))
    await expect.poll(left, PATIENT).toEqual([])
    expect(model.requests).toHaveLength(2)
  },
)

test('the scripts of a playtest that a crash cut off are removed once Studio is idle again', async () => {
  const studio = await startStudio()
  onTestFinished(() => studio.close())
  const env = { TESSELYN_STUDIOMCP_PATH: studio.program }
  const harness = () => studio.source('ServerScriptService.Tesselyn_PlaytestHarness_Server')
  const orvane = await launchForTest({ env })
  const input = { server_code: 'task.wait(100)', timeout_seconds: 120 }
  orvane.model.script([{ calls: [{ name: 'mcp__orvane__playtest', input }] }])
  await startRun(orvane)
  await expect.poll(() => studio.requests.some(({ tool }) => tool === 'start_stop_play'), PATIENT).toBe(true)
  await orvane.kill()
  expect(await harness()).toMatch(/^if not \(game:GetService\("RunService"\):IsStudio\(\) and .*\) then return end /)

  const { bridge } = await launchForTest({ env })
  await bridge('connect')
  await bridge('exitStudioPlay')
  await expect.poll(harness, PATIENT).toBeFalsy()
})

test('a chat that cannot be written says so, asks before quitting, and is saved when the disk allows', async () => {
  const { page, bridge, dataFolder } = await launchForTest()
  const file = join(dataFolder, 'chat-history.json')
  // A folder in place of the draft stops every write, also those of an administrator.
  mkdirSync(`${file}.tmp`)
  await bridge('connect')
  await page.getByRole('textbox', { name: 'Message' }).fill('Make the door red')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  const warning = page.getByRole('alert').getByText('This chat is not saved.')
  await warning.waitFor()
  await page.getByRole('log').getByText('Done.').waitFor()

  await page.close()
  const box = await openedPage(join(dataFolder, 'browser-box'))
  await box.getByText('Your latest messages are not saved.').waitFor()
  // The box closes with the answer, sometimes before the click is reported.
  await box
    .getByRole('button', { name: 'Cancel' })
    .click()
    .catch(() => {})
  const again = await openedPage(join(dataFolder, 'browser'))
  await again.getByText('This chat is not saved.').waitFor()

  rmSync(`${file}.tmp`, { recursive: true })
  await again.getByText('This chat is not saved.').waitFor({ state: 'hidden' })
  expect(readFileSync(file, 'utf8')).toContain('Make the door red')
})
