/*
 * Checks the order in which the resolver tries its candidates, using a made-up file list, then its
 * defaults against the installed package. The last cases run a real query with an unusable program
 * and expect the failure to match PROGRAM_NOT_STARTED.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { query } from '@anthropic-ai/claude-agent-sdk'
import { expect, test } from 'vitest'
import { PROGRAM_NOT_STARTED } from '../../../shared/run-failures.ts'
import { createRuntimeProcess } from './runtime-process.ts'
import { resolveClaudeCodeExecutable } from './runtime-program.ts'

const linux = { platform: 'linux', arch: 'x64', musl: false } as const
/**
 * Answers with a path inside app.asar, which the resolver turns into app.asar.unpacked before
 * testing it, hence GLIBC.
 */
const packages = (file: string) => `/app/app.asar/node_modules/${file}`
const GLIBC = '/app/app.asar.unpacked/node_modules/@anthropic-ai/claude-agent-sdk-linux-x64/claude'
const SHIPPED = join('/res', 'agent-sdk', 'claude')
const MUSL = GLIBC.replace('x64', 'x64-musl')

// MUSL stands first in the file lists, yet linux finds GLIBC: the machine sets the order, not the
// list.
test.each([
  ['the shipped program first', [SHIPPED, GLIBC], linux, SHIPPED],
  ['else the package, outside the packed archive', [MUSL, GLIBC], linux, GLIBC],
  ['for the C library of this machine', [MUSL, GLIBC], { ...linux, musl: true }, MUSL],
  ['none', [''], linux, undefined],
])('%s', (_, files, machine, found) => {
  const exists = (path: string) => files.includes(path)
  expect(resolveClaudeCodeExecutable({ resourcesPath: '/res', machine, exists, locate: packages })).toBe(found)
})

test('the installed runtime is found here', () => {
  expect(resolveClaudeCodeExecutable({})).toMatch(/claude-agent-sdk-.*claude(\.exe)?$/)
})

test.each([
  ['was removed', undefined],
  ['may not be started', 'x'],
])('the runtime names a program that %s in words that Orvane recognises', async (_, content) => {
  const program = join(mkdtempSync(join(tmpdir(), 'orvane-program-')), 'claude')
  // Without content no file is written; with it, mode 0o644 lacks the execute bit, so the file
  // exists but POSIX systems refuse to run it.
  if (content) writeFileSync(program, content, { mode: 0o644 })
  const options = { pathToClaudeCodeExecutable: program, spawnClaudeCodeProcess: createRuntimeProcess().spawn }
  const started = query({ prompt: 'Hi', options }).next()
  await expect(started).rejects.toThrow(PROGRAM_NOT_STARTED)
})
