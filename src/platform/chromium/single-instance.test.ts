import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { takeSingleInstance } from './single-instance.ts'

// On Windows the address is a name that the module makes up.
test.skipIf(process.platform === 'win32')('a launch that is ended early does not disturb one that waits', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvane-instance-'))
  const heard: string[][] = []
  takeSingleInstance(dataFolder, [], (commandLine) => {
    heard.push(commandLine)
    return { waits: true }
  })
  const launch = () => connect(join(dataFolder, 'instance.sock'))

  const early = launch()
  early.write('["early"]\n', () => early.destroy())
  await vi.waitFor(() => expect(heard).toEqual([['early']]))

  const waiting = launch()
  // Its own side stays open for writing, as on Windows.
  waiting.write('["waiting"]\n')
  expect(String(await once(waiting, 'data'))).toBe('ending')
  expect(heard).toEqual([['early'], ['waiting']])
  waiting.destroy()
})
