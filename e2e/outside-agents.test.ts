import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { ExternalMcpStatus } from '../src/shared/outside-mcp.ts'
import type { AgentSnapshot } from '../src/shared/studio.ts'
import { startModel, type Turn } from '../stand-ins/model/model.ts'
import { type Studio, startStudio } from '../stand-ins/studio/start-studio.ts'
import { startApplication } from './application.ts'
import { launchOrvane, type Orvane } from './launch.ts'
import { CLAUDE_CODE, createMacHome } from './mac-home.ts'
import { openedPage } from './opened-page.ts'
import { isPlaying } from './test-steps.ts'

const COINS = 'game.ServerScriptService.CoinPickup'
const STUDIO_ENTRY = { Roblox_Studio: { command: '/Applications/RobloxStudio.app/Contents/MacOS/StudioMCP' } }
const ENDLESS_PLAYTEST = {
  name: 'playtest',
  arguments: { timeout_seconds: 120, server_code: 'task.wait(600)', client_code: 'task.wait(600)' },
}
const PATIENT = { timeout: 60_000 }

const mac = createMacHome({ mcpServers: STUDIO_ENTRY })
let orvane: Orvane

beforeAll(async () => {
  orvane = await launchOrvane({ env: mac.env })
  expect(await orvane.bridge('setExternalMcp', 'on')).toMatchObject({ mode: null, serving: false })
  expect(await orvane.bridge('setExternalMcp', 'orvane')).toMatchObject({ mode: 'orvane', serving: true })
})
afterAll(() => orvane?.kill())

const call = (tool: string, input: Record<string, unknown> = {}): Turn => ({
  calls: [{ name: `mcp__orvane__${tool}`, input }],
})
const RAISE_COINS = call('edit_script', {
  target_file: COINS,
  edits: [{ old_string: 'COIN_VALUE = 5\n', new_string: 'COIN_VALUE = 50\n' }],
})
const connections = async () => ((await orvane.bridge('getExternalMcp')) as ExternalMcpStatus).connections
const instanceCount = (studio: Studio) =>
  studio.run('return #game.ServerScriptService:GetDescendants() + #game.StarterPlayer:GetDescendants()')

test('Claude Code reads the guide, edits a script, is told to verify, playtests and undoes', async () => {
  const model = await startModel()
  onTestFinished(model.stop)
  const turns = [
    call('orvane_guide'),
    RAISE_COINS,
    call('script_grep', { query: 'COIN_VALUE = ' }),
    call('playtest', { lint: false, server_code: 'print("PASS coins") print("PLAYTEST_DONE")' }),
    call('undo_script_edits'),
  ]
  // Claude Code asks its model without waiting for a server that is still connecting.
  model.answerWith((request) => {
    if (JSON.stringify(request).includes('mcp__orvane__orvane_guide')) return turns.shift() ?? { text: 'Done.' }
    return { calls: [{ name: 'ToolSearch', input: { query: 'Roblox' } }], pieceMs: 50 }
  })

  const claude = promisify(execFile)(CLAUDE_CODE, ['-p', 'Go', '--allowedTools', 'mcp__orvane'], {
    cwd: mac.home,
    env: {
      PATH: process.env.PATH,
      HOME: mac.home,
      ANTHROPIC_BASE_URL: model.url,
      ANTHROPIC_AUTH_TOKEN: 'stand-in',
      CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
    },
  })
  onTestFinished(() => void claude.child.kill())
  claude.child.stdin?.end()
  expect((await claude).stdout.trim()).toBe('Done.')

  const results = (model.requests.at(-1)?.messages ?? [])
    .flatMap(({ content }) => (Array.isArray(content) ? content : []))
    .filter(({ type }) => type === 'tool_result')
    .map(({ content }) => JSON.stringify(content))
  expect(results.slice(-5)).toEqual([
    expect.stringMatching(/<paths>.*<\/safety>.*<\/memory_index>/),
    expect.stringMatching(/Applied 1 edit.*Orvane verification pending: You changed the place/),
    expect.stringContaining('COIN_VALUE = 50'),
    expect.stringMatching(/PASSED.*Harness scripts removed/),
    expect.stringContaining(`Reverted 1 edit: ${COINS}.`),
  ])
  expect(await orvane.studio.source(COINS)).toContain('COIN_VALUE = 5\n')
  await expect.poll(connections).toBe(0)
})

test("a chat waits for an outside agent's Play; when that agent vanishes, Play and its test scripts go too", async () => {
  const { studio, bridge, model, events } = orvane
  const { defaultModel } = (await bridge('connect')) as AgentSnapshot
  await bridge('setChatAllowAll', 'chat', true)
  async function raiseCoinsInChat() {
    events.length = 0
    model.script([RAISE_COINS])
    await bridge('run', 'Raise the coins', defaultModel, 'agent', undefined, 'chat')
    await events.until(({ type }) => type === 'done')
    return JSON.stringify(model.requests.at(-1)?.messages)
  }

  const before = await instanceCount(studio)
  const { client, launcherPid } = await mac.connectClient()
  const playtest = client.callTool(ENDLESS_PLAYTEST).catch(() => 'gone')
  await expect.poll(() => isPlaying(studio), PATIENT).toBe(true)
  expect(await instanceCount(studio)).not.toBe(before)
  expect(await raiseCoinsInChat()).toContain('Play mode is already active from another chat.')

  process.kill(Number(launcherPid), 'SIGKILL')
  expect(await playtest).toBe('gone')
  await expect.poll(() => instanceCount(studio), PATIENT).toBe(before)
  expect([await isPlaying(studio), await connections()]).toEqual([false, 0])
  expect(await raiseCoinsInChat()).toContain('Applied 1 edit')
})

test("switching back ends the connections and returns Studio's own entry", async () => {
  const { client } = await mac.connectClient()
  expect(await orvane.bridge('setExternalMcp', 'native')).toMatchObject({ serving: false, connections: 0 })
  expect(mac.claudeServers()).toEqual(STUDIO_ENTRY)
  await expect(client.listTools()).rejects.toThrow()
})

test('started without a window it serves, opens one for the user, and cleans up when it quits in a playtest', async () => {
  await orvane.bridge('setExternalMcp', 'orvane')
  await orvane.quit()
  const { dataFolder } = orvane
  const socket = mac.claudeServers().orvane.env.ORVANE_MCP_SOCKET
  expect(existsSync(socket)).toBe(false)

  const studio = await startStudio()
  const env = { ...mac.env, TESSELYN_STUDIOMCP_PATH: studio.program }
  const app = startApplication({ dataFolder, args: ['--orvane-mcp-headless'], env })
  onTestFinished(() => app.end('SIGKILL').then(studio.close))
  await expect.poll(() => existsSync(socket), PATIENT).toBe(true)
  const before = await instanceCount(studio)
  const { client } = await mac.connectClient()
  const playtest = client.callTool(ENDLESS_PLAYTEST).catch(() => {})
  await expect.poll(() => isPlaying(studio), PATIENT).toBe(true)

  await startApplication({ dataFolder, env }).ended
  const page = await openedPage(join(dataFolder, 'browser'))
  expect(await page.evaluate('tesselyn.getExternalMcp()')).toMatchObject({ headless: false, connections: 1 })

  expect(await app.end('SIGTERM')).toBe(0)
  await playtest
  expect([await isPlaying(studio), await instanceCount(studio)]).toEqual([false, before])
})

test('with a backend, the tools work only while the user is signed in', async () => {
  const { env, connectClient } = createMacHome()
  const remote = await launchOrvane({ backend: true, env })
  onTestFinished(async () => void (await remote.kill()))
  await remote.bridge('setExternalMcp', 'orvane')
  const { client } = await connectClient()
  const readState = async () => JSON.stringify(await client.callTool({ name: 'get_studio_state' }))

  expect(await readState()).toContain('Error: Sign in to Orvane to use these tools: open the Orvane app and sign in.')
  await remote.signIn()
  expect(await readState()).toContain('Edit')
  await remote.stack('signOut')
  expect(await readState()).toContain('Error: Sign in to Orvane')
})
