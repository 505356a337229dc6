import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { zipSync } from 'fflate'
import { expect, onTestFinished, test, vi } from 'vitest'
import { luauLspFiles } from '../src/main/lsp/resources.ts'
import { testDataFolder } from '../src/main/stores/data-folder-fixture.ts'
import { type Reply, startService } from '../stand-ins/web/service.ts'
import { needAnalyser } from './need-analyser.ts'

const data = testDataFolder()
const PROGRAM = Buffer.from('the program')
const FILES: Record<string, Buffer> = {
  '/luau-lsp.zip': Buffer.from(zipSync({ 'luau-lsp': PROGRAM, 'luau-lsp.exe': PROGRAM })),
  '/types.luau': Buffer.from('declare game: DataModel'),
}

async function setUp() {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const server = await startService(({ path }) => ({ body: FILES[path] }))
  onTestFinished(server.stop)
  const file = (path: string) => ({
    url: server.url + path,
    sha256: createHash('sha256')
      .update(FILES[path] ?? '')
      .digest('hex'),
  })
  const release = { version: '1.0.0', archive: file('/luau-lsp.zip'), definitions: file('/types.luau') }
  return { server, options: { folder: join(data.path(), 'luau-lsp'), release, stallMs: 100_000 } }
}

test.each(['darwin', 'win32'])('on %s the analyser is downloaded once', async (platform) => {
  const { server, options } = await setUp()
  const need = (version = '1.0.0') => needAnalyser({ ...options, platform, release: { ...options.release, version } })
  const { binPath, definitionsPath } = luauLspFiles(options.folder, platform)

  expect([await need(), await need()]).toEqual([{ ok: true }, { ok: true }])
  expect([readFileSync(binPath), readFileSync(definitionsPath)]).toEqual([PROGRAM, FILES['/types.luau']])
  accessSync(binPath, constants.X_OK)
  expect(server.requests).toHaveLength(2)

  rmSync(definitionsPath)
  await need()
  expect(existsSync(definitionsPath)).toBe(true)
  await need('2.0.0')
  expect(server.requests).toHaveLength(6)
})

test.each<[string, Reply, RegExp]>([
  ['/luau-lsp.zip', { body: Buffer.from(zipSync({ 'luau-lsp': Buffer.from('forged') })) }, /^luau-lsp.zip: wrong SHA/],
  ['/luau-lsp.zip', { fault: 'resets' }, /^luau-lsp.zip: \S/],
  ['/types.luau', { status: 404 }, /^types.luau: HTTP 404$/],
  ['/types.luau', { fault: 'hangs' }, /^types.luau: no data for 0.05 s$/],
])('a failed download of %s (%#) is named and leaves nothing behind', async (path, reply, error) => {
  const { server, options } = await setUp()
  server.script(path, [reply])
  const stallMs = reply.fault === 'hangs' ? 50 : options.stallMs
  expect(await needAnalyser({ ...options, stallMs })).toEqual({ ok: false, error: expect.stringMatching(error) })
  expect(existsSync(options.folder)).toBe(false)
})
