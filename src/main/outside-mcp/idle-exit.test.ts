/*
 * Launches the application without a window, connects a client to its socket and moves fake time
 * forward to see when it quits. Only the timeout functions are faked, so sockets and files keep
 * working in real time.
 */
import { once } from 'node:events'
import { existsSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startStudio } from '../../../stand-ins/studio/start-studio.ts'
import { launchInMemory } from '../app/launch-fixture.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { HEADLESS_ARG, socketPath } from './launcher.ts'

const home = testDataFolder()

test('without a window the application stays for its client, and quits three minutes after that has left', async () => {
  const studio = await startStudio()
  vi.stubEnv('HOME', home.path())
  vi.stubEnv('TESSELYN_STUDIOMCP_PATH', studio.program)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(async () => {
    vi.useRealTimers()
    vi.unstubAllEnvs()
    await studio.close()
  })
  // The settings file puts the mode at `orvane` from the start, without a switch during the test.
  const { app, desktop } = await launchInMemory({ platform: 'darwin', commandLine: ['orvane', HEADLESS_ARG] }, (data) =>
    writeFileSync(join(data, 'external-mcp.json'), '{"mode":"orvane"}'),
  )
  const path = socketPath(app.folder('userData'))
  await vi.waitFor(() => expect(existsSync(path)).toBe(true))

  const client = connect(path)
  client.write('{"jsonrpc":"2.0","id":1,"method":"ping"}\n')
  // The reply proves that the server has accepted the client before any time passes.
  await once(client, 'data')
  // Ten minutes is well beyond the three-minute limit, so only the open connection can explain
  // that it stays.
  await vi.advanceTimersByTimeAsync(600_000)
  expect([desktop.exitCode, existsSync(path)]).toEqual([undefined, true])

  await once(client.end(), 'close')
  // 170 seconds is just short of the limit; the 10 that follow make up the full 180.
  await vi.advanceTimersByTimeAsync(170_000)
  expect(existsSync(path)).toBe(true)
  await vi.advanceTimersByTimeAsync(10_000)
  await vi.waitFor(() => expect(desktop.exitCode).toBe(0))
  expect(existsSync(path)).toBe(false)
})
