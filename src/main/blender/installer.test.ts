import { execFileSync } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { sleep } from '../../shared/timing.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createSpeedMeter } from './download.ts'
import { BlenderInstaller, type BlenderInstallerOptions } from './installer.ts'
import { defaultRun, type Run } from './system-programs.ts'

vi.mock(import('node:fs/promises'), { spy: true })

const folder = testDataFolder()
const PROGRAM = randomBytes(100_000)
const FIRST_BYTES = 40_000

/** What the server does with one request. "drops" and "stalls" happen after the first bytes. */
type Reply = number | 'drops' | 'stalls' | 'ignores range' | 'corrupts'

function archive(): Buffer {
  const inside = 'blender-5.2.1-windows-x64'
  mkdirSync(join(folder.path(), inside))
  writeFileSync(join(folder.path(), inside, 'blender.exe'), PROGRAM)
  return execFileSync('tar', ['-cf', '-', '-C', folder.path(), inside])
}

/** An installer and its download server, which answers as `replies` say and then as it should. */
async function setUp(replies: Reply[] = [], options: Partial<BlenderInstallerOptions> = {}) {
  const bytes = archive()
  const rootDir = join(folder.path(), 'blender')
  const kind = options.platform === 'darwin' ? 'dmg' : 'zip'
  const ranges: (string | undefined)[] = []
  const urls: string[] = []
  const [waits, commands]: [number[], string[]] = [[], []]
  const received = () => expect.poll(() => installer.status()).toMatchObject({ received: FIRST_BYTES })

  function answer(response: ServerResponse, range: string | undefined, reply?: Reply) {
    if (typeof reply === 'number') return response.writeHead(reply).end()
    const from = reply === 'ignores range' ? 0 : Number(range?.match(/\d+/)?.[0] ?? 0)
    response.writeHead(from ? 206 : 200, { 'content-length': bytes.length - from })
    if (reply === 'corrupts') return response.end(Buffer.from(bytes).reverse())
    if (reply !== 'drops' && reply !== 'stalls') return response.end(bytes.subarray(from))
    response.write(bytes.subarray(from, FIRST_BYTES))
    if (reply === 'drops') void received().then(() => response.destroy())
  }
  const server = createServer(({ headers, url = '' }, response) => {
    ranges.push(headers.range)
    urls.push(url)
    answer(response, headers.range, replies.shift())
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close().closeAllConnections())

  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const installer = new BlenderInstaller({
    rootDir,
    platform: 'win32',
    asset: {
      url: `${site}/mirror`,
      fallbackUrl: `${site}/release`,
      kind,
      bytes: bytes.length,
      sha256: createHash('sha256').update(bytes).digest('hex'),
    },
    sleep: async (ms) => void waits.push(ms),
    freeBytes: async () => 2e9,
    ...options,
    run(command, ...rest) {
      commands.push(command)
      return (options.run ?? defaultRun)(command, ...rest)
    },
  })
  const file = join(rootDir, 'download', `blender-5.2.1.${kind}.part`)
  mkdirSync(dirname(file), { recursive: true })
  return { installer, rootDir, file, bytes, ranges, urls, waits, commands, received }
}

const RESUMED = `bytes=${FIRST_BYTES}-`

test.each<[Reply[], (string | undefined)[]]>([
  [['drops'], [undefined, RESUMED]],
  [
    ['drops', 'ignores range'],
    [undefined, RESUMED],
  ],
  [
    ['drops', 416, 503],
    [undefined, RESUMED, undefined, undefined],
  ],
])('an install gets through a server that answers %j', async (replies, expected) => {
  const { installer, file, ranges } = await setUp(replies)
  const jobs = [installer.install(), installer.install()]
  expect(installer.status()).toMatchObject({ state: 'downloading', received: 0, attempt: 1, etaSec: null })
  await Promise.all(jobs)
  expect(installer.status()).toEqual({ state: 'ready', version: '5.2.1', path: installer.exe })
  expect(readFileSync(installer.exe).equals(PROGRAM)).toBe(true)
  expect(ranges).toEqual(expected)
  expect(existsSync(file)).toBe(false)
})

test('an install waits while a virus scanner reads the fresh files', async () => {
  const { installer } = await setUp()
  const held = Object.assign(new Error('held'), { code: 'EPERM' })
  for (let tries = 0; tries < 40; tries += 1) vi.mocked(rename).mockRejectedValueOnce(held)
  await installer.install()
  expect(installer.status()).toMatchObject({ state: 'ready' })
})

test('a refusal of the mirror leads to the other address, and only a refusal', async () => {
  const { installer, urls } = await setUp(['drops', 403, 503, 403, 403])
  await installer.install()
  expect(urls).toEqual(['/mirror', '/mirror', '/release', '/mirror', '/release'])
  expect(installer.status()).toMatchObject({
    partialBytes: FIRST_BYTES,
    message: expect.stringMatching(/refused the download .* TESSELYN_BLENDER_PATH/),
  })
  await installer.install()
  expect(installer.status().state).toBe('ready')
})

test("unpacks below a folder whose name Windows' tar cannot read", async () => {
  const { installer } = await setUp([], {
    rootDir: join(folder.path(), 'Дима', 'blender'),
    async run(command, args, ...rest) {
      if (/[^ -~]/.test(args.join())) throw new Error('tar failed: Failed to open')
      return defaultRun(command, args, ...rest)
    },
  })
  await installer.install()
  expect(installer.status()).toMatchObject({ state: 'ready' })
})

const offline = () => Promise.reject(new Error('fetch failed', { cause: new Error('getaddrinfo ENOTFOUND') }))

test.each<[Reply[], Partial<BlenderInstallerOptions>, string, number[]]>([
  [[404], {}, 'Download failed (HTTP 404).', []],
  [[503, 429, 408, 500], {}, 'Download failed (HTTP 500).', [1000, 3000, 8000]],
  [['corrupts'], {}, 'The download did not match the checksum Blender publishes, so it was discarded. Try again.', []],
  [['stalls'], { stallMs: 50, maxAttempts: 1 }, 'The download stalled. Check your connection and try again.', []],
  [[], { fetchFn: offline, maxAttempts: 2 }, 'No internet connection. Reconnect and try again.', [1000]],
  [
    [],
    { freeBytes: async () => 5e8 },
    'Not enough free disk space. 3D modeling needs about 1.3 GB free and this disk has 0.5 GB.',
    [],
  ],
])('%j with %j fails and unpacks nothing', async (replies, options, message, expectedWaits) => {
  const { installer, waits, commands } = await setUp(replies, options)
  await installer.install()
  expect(installer.status()).toMatchObject({ state: 'error', message })
  expect({ waits, commands }).toEqual({ waits: expectedWaits, commands: [] })
})

test('a file with a wrong digest is discarded, so that the next install succeeds', async () => {
  const { installer, file, bytes, ranges } = await setUp()
  writeFileSync(file, Buffer.alloc(bytes.length))
  await installer.install()
  expect([installer.status().state, ranges.length]).toEqual(['error', 0])
  await installer.install()
  expect(installer.status().state).toBe('ready')
})

test.skipIf(!existsSync('/dev/full'))('a disk that fills up is not blamed on the connection', async () => {
  const { installer, file, waits } = await setUp()
  symlinkSync('/dev/full', file)
  await installer.install()
  expect(installer.status()).toMatchObject({ message: expect.stringMatching(/^Not enough free disk space/) })
  expect(waits).toEqual([])
})

test.each<[string, Reply, object]>([
  ['while bytes arrive', 'stalls', { received: FIRST_BYTES }],
  ['while it waits to retry', 'drops', { retrying: true, resumed: true }],
])('a download that is cancelled %s is continued by the next install', async (_, reply, stage) => {
  const { installer, ranges } = await setUp([reply], { sleep, backoffMs: [600_000] })
  const job = installer.install()
  await expect.poll(() => installer.status()).toMatchObject(stage)
  expect(installer.cancel()).toBe(true)
  await job
  expect(installer.status()).toMatchObject({ state: 'not-installed', partialBytes: FIRST_BYTES })
  await installer.install()
  expect([installer.status().state, ranges]).toEqual(['ready', [undefined, RESUMED]])
})

test.each(['downloading', 'installing', 'verifying', 'ready'])('a removal while %s leaves nothing', async (stage) => {
  const gate = new AbortController()
  const pauseAt = async (step: string) => (step === stage ? sleep(600_000, gate.signal) : undefined)
  const { installer, rootDir, received } = await setUp(stage === 'downloading' ? ['stalls'] : [], {
    run: (...command) => pauseAt('installing').then(() => defaultRun(...command)),
    verifySignature: () => pauseAt('verifying'),
  })
  const job = installer.install()
  if (stage === 'downloading') await received()
  else {
    await vi.waitFor(() =>
      expect(installer.status()).toMatchObject(stage === 'ready' ? { state: stage } : { step: stage }),
    )
    expect(installer.cancel()).toBe(false)
  }
  // As in Blender's disk image.
  if (stage === 'ready') chmodSync(dirname(installer.exe), 0o555)
  const removal = installer.remove()
  gate.abort()
  await Promise.all([removal, job])
  expect(installer.status()).toEqual({ state: 'not-installed', bytes: expect.any(Number), version: '5.2.1' })
  expect(readdirSync(rootDir)).toEqual([])
})

test.each([
  ['by Blender', '68UA947AUU', { state: 'ready' }],
  ['by another team', '68UA947AUUX', { message: expect.stringContaining('is not signed by the Blender Foundation') }],
  ['wrongly', undefined, { message: expect.stringContaining('failed its signature check') }],
])('a Mac application that is signed %s', async (_, team, status) => {
  const run: Run = async (command, [, target = '']) => {
    if (command === 'codesign' && !team) throw new Error('codesign failed: invalid signature')
    if (command === 'ditto') mkdirSync(join(target, 'Contents/MacOS/Blender'), { recursive: true })
    return `Identifier=org.blender\nTeamIdentifier=${team}\n`
  }
  const { installer, rootDir, commands } = await setUp([], { platform: 'darwin', run })
  await installer.install()
  expect(installer.status()).toMatchObject(status)
  expect(commands.slice(0, 4)).toEqual(['hdiutil', 'ditto', 'hdiutil', 'codesign'])
  expect(readdirSync(join(rootDir, 'install'))).toEqual('state' in status ? ['5.2.1'] : [])
})

test('a system without a release installs nothing', async () => {
  const installer = new BlenderInstaller({ rootDir: folder.path(), platform: 'darwin', arch: 'x64' })
  await installer.install()
  expect([installer.status().state, await folder.names()]).toEqual(['unsupported', []])
})

test('the speed is sampled every 400 ms and smoothed', () => {
  const times = [0, 500, 600, 1000]
  expect([0, 500, 9000, 1500].map(createSpeedMeter(() => times.shift() ?? 0))).toEqual([0, 1000, 1000, 1300])
})
