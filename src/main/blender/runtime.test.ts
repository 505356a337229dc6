import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { BlenderInstaller } from './installer.ts'
import { type BlenderLookup, findBlender } from './lookup.ts'
import { createBlenderRuntime } from './runtime.ts'

const folder = testDataFolder()
afterEach(() => vi.unstubAllEnvs())

const LIMITS = { timeoutMs: 20_000 }

function writeProgram(path: string, script: string): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return path
}

describe.skipIf(process.platform === 'win32')('finding Blender', () => {
  test.each([
    ['echo "blender 4.2"', { found: true, install: { version: '4.2' } }],
    ['echo "warning"; echo "Blender 5.0.1 LTS"', { found: true, install: { version: '5.0.1' } }],
    ['echo "Blender 4.1.0"', { found: false, reason: 'too-old', version: '4.1.0' }],
    ['echo "Blender 5.2.1"; exit 1', { found: false, reason: 'missing' }],
    ['echo "Something else 9.9"', { found: false, reason: 'missing' }],
  ])('a program that does %s', async (script, lookup) => {
    const managed = writeProgram(join(folder.path(), 'blender'), script)
    // An override that is no file does not count.
    expect(await findBlender(managed, LIMITS, { TESSELYN_BLENDER_PATH: folder.path() })).toMatchObject(lookup)
  })

  test('a Blender that is still starting does not hold up its removal', async () => {
    vi.stubEnv('TESSELYN_BLENDER_PATH', '')
    const installer = new BlenderInstaller({ rootDir: join(folder.path(), 'blender'), platform: 'win32', arch: 'x64' })
    const pidFile = join(folder.path(), 'pid')
    writeProgram(installer.exe, `echo $$ > "${pidFile}"; exec sleep 600`)
    const runtime = createBlenderRuntime({ userDataDir: folder.path(), installer })
    const asked = runtime.ctx()
    // The file is empty at first.
    const pid: number = await vi.waitFor(() => JSON.parse(readFileSync(pidFile, 'utf8')))
    expect(await runtime.remove()).toMatchObject({ state: 'not-installed' })
    expect(await asked).toBeUndefined()
    expect(() => process.kill(pid, 0)).toThrow('ESRCH')
  })

  test('runs share one session from the install until the removal, and none after the end', async () => {
    vi.stubEnv('TESSELYN_BLENDER_PATH', '')
    const installer = new BlenderInstaller({ rootDir: join(folder.path(), 'blender'), platform: 'win32', arch: 'x64' })
    const events: string[] = []
    const runtime = createBlenderRuntime({
      userDataDir: folder.path(),
      installer,
      makeSession() {
        events.push('made')
        return {
          request: async () => ({ ok: true }),
          stop: async () => void events.push(`stopped when ${installer.status().state}`),
        }
      },
    })
    expect(await runtime.ctx()).toBeUndefined()
    writeProgram(installer.exe, 'echo "Blender 5.2.1"')
    expect(await runtime.ctx()).toBeUndefined()

    expect(await runtime.install()).toMatchObject({ state: 'ready' })
    const [first, second] = await Promise.all([runtime.ctx(), runtime.ctx()])
    expect(first?.uploadCache).toBe(second?.uploadCache)
    expect(await first?.service.request('/run', {}, 1)).toEqual({ ok: true })
    vi.stubEnv('TESSELYN_DISABLE_BLENDER', '1')
    expect(await runtime.ctx()).toBeUndefined()
    vi.stubEnv('TESSELYN_DISABLE_BLENDER', '0')

    expect(await runtime.remove()).toMatchObject({ state: 'not-installed' })
    expect(events).toEqual(['made', 'stopped when ready'])
    expect(await runtime.ctx()).toBeUndefined()
    await runtime.dispose()
    expect(await first?.service.request('/run', {}, 1)).toEqual({ ok: false, error: 'Blender stopped responding.' })
  })
})

test('a Blender that starts late holds up no run, and later ones have it', async () => {
  const find = vi.fn<() => Promise<BlenderLookup>>()
  let answer = (_: BlenderLookup) => {}
  find.mockResolvedValueOnce({ found: false, reason: 'missing', path: 'blender' })
  find.mockReturnValueOnce(
    new Promise((done) => {
      answer = done
    }),
  )
  const runtime = createBlenderRuntime({ userDataDir: folder.path(), isEnabled: () => true, find })
  expect(await runtime.ctx()).toBeUndefined()
  expect(await runtime.ctx()).toBeUndefined()
  answer({ found: true, install: { path: 'blender', version: '5.2.1' } })
  await expect.poll(() => runtime.ctx()).toBeDefined()
  expect(find).toHaveBeenCalledTimes(2)
})
