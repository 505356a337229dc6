/*
 * Runs a real Node child that prints to stderr and exits with code 1, then compares the cleaned
 * text the wrapper returns.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createRuntimeProcess } from './runtime-process.ts'

test('a program that has ended says why, without secrets and paths, and where to read on', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const said = `The key my-key in ${join(homedir(), 'a/b')} and /srv/c/d is no URL, e.g. "http://proxy:8080". See https://h.example/docs/proxy?token=1`
  const env = { SAID: said, ANTHROPIC_AUTH_TOKEN: 'my-key' }
  const program = createRuntimeProcess()
  const child = program.spawn({
    command: process.execPath,
    args: ['-e', 'console.error(process.env.SAID); process.exitCode = 1'],
    env,
    signal: new AbortController().signal,
  })
  // The wrapper registered its own exit listener first, so by now lastWords has a close to wait
  // for; called earlier, it would return an empty string.
  await new Promise((ended) => child.once('exit', ended))
  expect(await program.lastWords()).toBe(
    'The key <secret> in <home><path> and <path> is no URL, e.g. "http://proxy:8080". See https://h.example/docs/proxy?<query>',
  )
})
