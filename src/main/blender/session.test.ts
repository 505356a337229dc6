import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { blenderPath, openBlender } from './blender-fixture.ts'

const folder = testDataFolder()

function open(options?: Parameters<typeof openBlender>[0]) {
  const blender = openBlender(options)
  onTestFinished(blender.close)
  return blender
}

/** A program that behaves as Blender should not. */
function program(script: string): string {
  const path = join(folder.path(), 'blender')
  writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return path
}

const hasEnded = ({ exitCode, signalCode }: { exitCode: number | null; signalCode: string | null }) =>
  exitCode !== null || signalCode !== null

describe.skipIf(process.platform === 'win32')('a launch that fails', () => {
  test.each([
    ['is gone', () => join(folder.path(), 'gone'), undefined, /^Blender exited while starting\. spawn .*gone ENOENT$/],
    ['exits', () => program('echo "no GL" >&2; exit 1'), undefined, /^Blender exited while starting\. no GL$/],
    ['never listens', () => program('exec sleep 600'), 600, /^Blender did not start within 1s\.$/],
  ])('a Blender that %s is reported, leaves no process, and is tried again', async (_, path, limitMs, message) => {
    const { run, children } = open({ blenderPath: path(), startTimeoutMs: limitMs ?? 60_000 })
    await expect(run('')).rejects.toThrow(message)
    await expect(run('')).rejects.toThrow(message)
    expect(children).toHaveLength(2)
    await expect.poll(() => children.every(hasEnded)).toBe(true)
  })

  test('a stop during the launch ends the process and the request', async () => {
    const { run, session, children } = open({ blenderPath: program('exec sleep 600') })
    const waiting = run('')
    await session.stop()
    expect(await waiting).toEqual({ ok: false, error: 'Blender stopped responding.' })
    expect(children.map(hasEnded)).toEqual([true])
  })
})

/** Code that tells that it has begun and then loops, unless it has run before. */
const LOOP_ONCE = `
import os
mark = os.path.join(os.environ["ORVANE_BLENDER_OUTPUT"], "began")
if not os.path.exists(mark):
    open(mark, "w").close()
    while True: pass`

/** Code that never returns to Python once it has told that it has begun. */
const CALCULATION = `
import itertools, os
mark = os.path.join(os.environ["ORVANE_BLENDER_OUTPUT"], "began")
sum(itertools.chain(map(os.open, [mark], [os.O_CREAT]), range(10 ** 15)))`

describe.skipIf(!blenderPath)('with the real Blender', () => {
  test('two requests share one launch, and one relaunch when Blender dies under them', async () => {
    const { run, begun, children } = open()
    const first = await Promise.all([run('kept = 1'), run('')])
    expect(first.map(({ ok, restarted }) => [ok, restarted])).toEqual([
      [true, undefined],
      [true, undefined],
    ])

    const looping = run(LOOP_ONCE)
    await begun()
    const waiting = run('result = "kept" in globals()')
    children[0]?.kill('SIGKILL')
    expect(await Promise.all([looping, waiting])).toMatchObject([
      { ok: true, restarted: true },
      { ok: true, restarted: true, result: 'False' },
    ])
    expect(children).toHaveLength(2)
  })

  test('a request that a stop cuts off launches nothing; the next one does', async () => {
    const { session, run, begun, children } = open()
    const looping = run(LOOP_ONCE)
    await begun()
    await session.stop()
    expect(await looping).toEqual({ ok: false, error: 'Blender stopped responding.', cutOff: true })
    expect(children.map(hasEnded)).toEqual([true])
    expect(await run('')).toMatchObject({ ok: true, restarted: true })
  })

  test('code that crashes Blender is sent twice, not more', async () => {
    const { run, children } = open()
    expect(await run('import os; os._exit(1)')).toEqual({ ok: false, error: 'Blender stopped responding.' })
    expect(children).toHaveLength(2)
  })

  test('a stop ends the code of its run, and no other code', async () => {
    const { session, children } = open()
    const runOf = (signal: AbortSignal, code: string, timeoutSec?: number) =>
      session.request('/run', { code }, timeoutSec, signal)
    const [stopped, going] = [new AbortController(), new AbortController()]
    const early = new AbortController()
    const launching = runOf(early.signal, 'rbox("Early", (1, 1, 1))')
    early.abort()
    expect(await launching).toMatchObject({ ok: false })
    await runOf(stopped.signal, 'rbox("Kept", (1, 1, 1))')
    expect(await runOf(stopped.signal, 'while True: pass', 1)).toMatchObject({ ok: false })
    const waiting = [runOf(stopped.signal, 'rbox("Late", (1, 1, 1))'), runOf(going.signal, 'result = 1')]
    stopped.abort()
    expect(await Promise.all(waiting)).toMatchObject([
      { ok: false },
      { ok: true, result: '1', scene: [expect.stringContaining('Kept')] },
    ])
    expect(await runOf(stopped.signal, 'result = 1')).toMatchObject({ ok: false })
    expect(children).toHaveLength(1)
  })

  test('a stop ends a Blender whose code cannot be interrupted', async () => {
    const { session, run, begun, children } = open({ interruptMs: 100 })
    const stop = new AbortController()
    const calculating = session.request('/run', { code: CALCULATION }, undefined, stop.signal)
    await begun()
    stop.abort()
    expect(await calculating).toMatchObject({ ok: false })
    expect(await run('result = 2')).toMatchObject({ ok: true, result: '2', restarted: true })
    expect(children).toHaveLength(2)
  })

  test('an endless loop times out, and gives way to the next call with the scene intact', async () => {
    const { run, children } = open({ env: { ORVANE_BLENDER_OVERDUE_SECONDS: '0' } })
    await run('rbox("Kept", (1, 1, 1))')
    expect(await run('while True:\n  try: pass\n  except Exception: pass', 0.5)).toEqual({
      ok: false,
      error: 'Timed out after 1s. The job may still be running; check with a short call.',
    })
    expect(await run('')).toMatchObject({
      ok: true,
      scene: [expect.stringContaining('Kept')],
      notes: [expect.stringContaining('was interrupted')],
    })
    expect(children).toHaveLength(1)
  })

  // Windows has no signal that pauses a process.
  test.skipIf(process.platform === 'win32')('an adapter that stays silent is given up on, and kept', async () => {
    const { run, session, children } = open({ answerGraceMs: 0 })
    await session.start()
    children[0]?.kill('SIGSTOP')
    expect(await run('', 0.1)).toEqual({ ok: false, error: 'Blender did not answer within 0.1s.' })
    children[0]?.kill('SIGCONT')
    expect(await run('')).toEqual({ ok: true, output: '', scene: [], notes: [] })
  })

  test('an idle Blender exits by itself', async () => {
    const { session, children } = open({ env: { ORVANE_BLENDER_IDLE_SECONDS: '2' } })
    // On a busy machine it may be gone before Orvane has noticed its start.
    const started = session.start().catch(() => {})
    expect(await once(children[0] as ChildProcess, 'exit')).toEqual([0, null])
    await started
    expect(session.running).toBe(false)
  })
})
