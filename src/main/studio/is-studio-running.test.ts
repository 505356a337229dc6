import { expect, test } from 'vitest'
import { isStudioRunning } from './is-studio-running.ts'

const nothingFound = async () => ({ stdout: '', failure: new Error('exit code 1') })

test.each([
  ['darwin', async () => ({ stdout: '4711\n' }), true],
  ['darwin', nothingFound, false],
  ['win32', async () => ({ stdout: '"robloxstudiobeta.exe","4711","Console","1","9 K"\r\n' }), true],
  ['win32', async () => ({ stdout: '"NotRobloxStudio.exe","4711","Console","1","9 K"\r\n' }), false],
  ['linux', async () => ({ stdout: 'RobloxStudio' }), false],
])('on %s', async (platform, run, isRunning) => {
  expect(await isStudioRunning({ platform, run })).toBe(isRunning)
})
