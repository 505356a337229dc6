import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { blenderPath } from '../src/main/blender/blender-fixture.ts'
import { describeModel, IMPORTED_RIGGED_MODEL, RIGGED_MODEL } from '../src/main/blender/rigged-model-fixture.ts'
import type { ChatRecord } from '../src/shared/chats.ts'
import type { Turn } from '../stand-ins/model/model.ts'
import type { Orvane } from './launch.ts'
import { launchForTest, runToEnd, startRun } from './test-steps.ts'

const call = (tool: string, input: Record<string, unknown>): Turn => ({
  calls: [{ name: `mcp__orvane__blender_${tool}`, input }],
})

/** The tool results in the model's last request, each as JSON. */
const toolResults = ({ model }: Orvane) =>
  (model.requests.at(-1)?.messages ?? [])
    .flatMap(({ content }) => (Array.isArray(content) ? content : []))
    .filter(({ type }) => type === 'tool_result')
    .map(({ content }) => JSON.stringify(content))

const blenderPid = ({ dataFolder }: Orvane): number =>
  JSON.parse(readFileSync(join(dataFolder, 'blender/adapter-state.json'), 'utf8')).pid

/** An orphan that has exited stays listed, as a zombie, where nothing reaps it. */
function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return process.platform !== 'linux' || !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, 'utf8'))
  } catch {
    return false
  }
}

/** Python in Blender waits for the user, whatever else may run unasked. */
async function approvePython({ events, bridge }: Orvane, count = 1) {
  for (let nth = 1; nth <= count; nth++) {
    const asked = () => events.flatMap((event) => (event.type === 'review-requested' ? [event.toolUseID] : []))
    await vi.waitFor(() => expect(asked()).toHaveLength(nth), 120_000)
    await bridge('approveReview', asked().at(-1))
  }
}

// The old Blender is a shell script.
test.skipIf(process.platform === 'win32')('a Blender that is too old gives the model no tools', async () => {
  const program = join(mkdtempSync(join(tmpdir(), 'orvane-old-')), 'blender')
  writeFileSync(program, '#!/bin/sh\necho "Blender 3.4.1"\n', { mode: 0o755 })
  const orvane = await launchForTest({ env: { TESSELYN_BLENDER_PATH: program } })
  expect(await runToEnd(orvane)).toBe('done')
  const offered = orvane.model.requests.flatMap(({ tools = [] }) => tools.map(({ name }) => name)).join()
  expect(offered).toContain('offer_action')
  expect(offered).not.toContain('blender')
  expect(await orvane.bridge('getBlenderState')).toHaveProperty('state')
})

describe.skipIf(!blenderPath)('with the real Blender', () => {
  test('the model builds a rigged model, looks at it and imports it twice; quitting ends Blender', async () => {
    const orvane = await launchForTest({ blender: true })
    const robot = { name: 'Robot', animations: ['Wave'] }
    orvane.model.script([
      call('run_python', { code: `${RIGGED_MODEL}\nimport os\nprint(list(os.environ))` }),
      call('screenshot', { views: ['front'], size: 128 }),
      call('import', robot),
      call('import', { ...robot, position: [10, 5, 0] }),
    ])
    const end = runToEnd(orvane)
    await approvePython(orvane)
    expect(await end).toBe('done')

    const [built, seen, ...imports] = toolResults(orvane)
    expect(built).toContain('(X,Y,Z), 188 tris, materials Body_mat')
    expect(built).not.toContain('ANTHROPIC')
    expect(seen).toContain('"type":"image"')
    expect(imports).toEqual(Array(2).fill(expect.stringContaining('as Model Workspace.Robot, size 6 x 4 x 1 studs.')))
    expect(orvane.events.filter(({ type }) => type === 'ui-screenshot')).toMatchObject([{ label: 'Blender preview' }])
    expect(JSON.parse(await orvane.studio.run(describeModel('workspace.Robot')))).toEqual(IMPORTED_RIGGED_MODEL)
    expect(await orvane.studio.run('workspace.Robot:Destroy() return workspace:FindFirstChild("Robot")')).toBe('nil')

    expect(await orvane.quit()).toBe(0)
    await expect.poll(() => isRunning(blenderPid(orvane))).toBe(false)
  })

  test('the user is asked about Python, even under "Run everything", until he has approved a call; then as about commands', async () => {
    const orvane = await launchForTest({ blender: true })
    const { page, events, bridge, model } = orvane
    await bridge('connect')
    model.script(['first', 'second', 'third'].map((word) => call('run_python', { code: `print("${word}")` })))
    const switchRunEverything = () => page.keyboard.press('ControlOrMeta+Shift+M')
    const card = page.getByRole('region', { name: 'Review action' })

    await switchRunEverything()
    await page.setViewportSize({ width: 640, height: 400 })
    await page.getByRole('textbox', { name: 'Message' }).fill('Build a chair')
    await page.keyboard.press('Enter')
    await card.getByText('print("first")').waitFor()
    await card.getByText(/^Python in Blender reaches your computer/).waitFor()
    await switchRunEverything()
    await card.getByRole('button', { name: /^Approve/ }).click()

    await card.getByText('print("second")').waitFor()
    await switchRunEverything()
    await events.until(({ type }) => type === 'done')
    expect(events.filter(({ type }) => type === 'review-requested')).toHaveLength(2)
    expect(toolResults(orvane)).toEqual(['first', 'second', 'third'].map((word) => expect.stringContaining(word)))
  })

  test('code that quitting cuts off is stored with an unknown outcome', async () => {
    const orvane = await launchForTest({ blender: true })
    const began = join(orvane.dataFolder, 'blender/output/began')
    orvane.model.script([call('run_python', { code: `open(${JSON.stringify(began)}, "w").close()\nwhile True: pass` })])
    const chat = await orvane.bridge('createChat', { projectId: 'unconnected', projectName: 'Unsorted' })
    await startRun(orvane, (chat as ChatRecord).id)
    await approvePython(orvane)
    await vi.waitFor(() => expect(existsSync(began)).toBe(true), 180_000)

    expect(await orvane.quit()).toBe(0)
    expect(readFileSync(join(orvane.dataFolder, 'chat-history.json'), 'utf8')).toContain('"outcomeUnknown":true')
  })

  test('after a crash in a render the next call works, and a calculating Blender does not outlive the application', async () => {
    const orvane = await launchForTest({ blender: true })
    const began = join(orvane.dataFolder, 'blender/output/began')
    orvane.model.script([
      call('run_python', {
        code: 'import os\nsphere("Ball", 1)\nbpy.app.handlers.render_pre.append(lambda *_: os._exit(1))',
      }),
      call('screenshot', { size: 128 }),
      call('run_python', { code: `open(${JSON.stringify(began)}, "w").close()\nsum(range(10 ** 15))` }),
    ])
    await startRun(orvane)
    await approvePython(orvane, 2)
    await vi.waitFor(() => expect(existsSync(began)).toBe(true), 180_000)
    expect(toolResults(orvane)[1]).toContain('Error: Nothing to render: no visible mesh objects.')

    const pid = blenderPid(orvane)
    expect(isRunning(pid)).toBe(true)
    await orvane.kill()
    await expect.poll(() => isRunning(pid), { timeout: 60_000 }).toBe(false)
  })
})
