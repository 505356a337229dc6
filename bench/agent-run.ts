/**
 * What Orvane adds to the agent runtime: a run's way to its first request, and a turn of twenty tool calls, each beside
 * the bare runtime doing the same. Then the memory of the main process over many runs.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { query } from '@anthropic-ai/claude-agent-sdk'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { z } from 'zod'
import { createAgentCore } from '../src/main/agent/core.ts'
import { buildAgentEnv } from '../src/main/agent/provider-env.ts'
import { findRuntimeProgram } from '../src/main/agent/runtime-program.ts'
import { createScreenshotStore } from '../src/main/stores/screenshots.ts'
import { scriptedStudio } from '../src/main/studio/scripted-studio.ts'
import { AUTO_APPROVED_TOOL_NAMES } from '../src/shared/tool-names.ts'
import { startModel } from '../stand-ins/model/model.ts'

const ROUNDS = 9
const CALLS = 20
const MODEL = 'openai/gpt-6-luna'
const TOOL = 'mcp__orvane__read_instance'

const dataFolder = await mkdtemp(join(tmpdir(), 'orvane-bench-'))
const environment = { PATH: process.env.PATH, HOME: dataFolder }
const program = findRuntimeProgram({})

let firstRequestAt = 0
const model = await startModel()
model.answerWith(() => {
  firstRequestAt ||= performance.now()
  return { text: 'Done.' }
})
const answers: Record<string, string> = {
  get_studio_state: 'Current Studio Mode: Edit\nAvailable DataModels: Edit',
  list_roblox_studios: JSON.stringify({ studios: [{ id: 'w1', name: 'Obby', active: true }] }),
}
const studio = await scriptedStudio((tool) => answers[tool] ?? 'Lobby: Folder')
const core = createAgentCore({
  dataFolder,
  screenshots: createScreenshotStore({ dataFolder }),
  createStudioClient: () => ({ ...studio, connect: async () => {} }),
  provider: () => ({ baseUrl: model.url, authToken: 'key' }),
  projectFor: async () => undefined,
  chatProjectId: async () => undefined,
  isMemoryEnabled: () => true,
  environment,
  program,
})
await core.link.connect()

let runs = 0
async function orvane() {
  runs += 1
  await core.runs.run({ task: 'Look around', model: MODEL, mode: 'agent', runId: `run-${runs}` }, () => {})
}

async function bareRuntime() {
  const server = new McpServer({ name: 'orvane', version: '0' })
  server.registerTool('read_instance', { inputSchema: { path: z.string() } }, async ({ path }) => {
    const reply = await studio.call('inspect_instance', { path })
    return { content: [{ type: 'text', text: reply.ok ? reply.text : reply.error }] }
  })
  const turn = query({
    prompt: 'Look around',
    options: {
      model: MODEL,
      tools: [],
      allowedTools: [...AUTO_APPROVED_TOOL_NAMES],
      mcpServers: { orvane: { type: 'sdk', name: 'orvane', instance: server } },
      settingSources: [],
      includePartialMessages: true,
      cwd: dataFolder,
      pathToClaudeCodeExecutable: program,
      env: buildAgentEnv({
        provider: { baseUrl: model.url, authToken: 'key' },
        model: MODEL,
        limits: {},
        configFolder: join(dataFolder, 'bare'),
        inherited: environment,
      }),
    },
  })
  for await (const _ of turn);
}

const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0

/** The two take turns, so that a busy machine slows both. */
async function compare(label: string, measure: (run: () => Promise<void>) => Promise<number>) {
  const times = { orvane: [] as number[], bare: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    times.bare.push(await measure(bareRuntime))
    times.orvane.push(await measure(orvane))
  }
  const [ours, bare] = [median(times.orvane), median(times.bare)]
  console.log(
    `${label.padEnd(24)} ${ours.toFixed(0)} ms, bare ${bare.toFixed(0)} ms: ${(ours / bare).toFixed(2)} times`,
  )
}

try {
  await compare('to the first request', async (run) => {
    firstRequestAt = 0
    const start = performance.now()
    await run()
    return firstRequestAt - start
  })
  await compare(`${CALLS} tool calls`, async (run) => {
    model.script(Array(CALLS).fill({ calls: [{ name: TOOL, input: { path: 'Workspace.Lobby' } }] }))
    const start = performance.now()
    await run()
    return performance.now() - start
  })

  const memory = () => {
    globalThis.gc?.()
    return process.memoryUsage().heapUsed / 1e6
  }
  for (const count of [5, 25, 50]) {
    while (runs < 2 * ROUNDS + count) await orvane()
    model.requests.length = 0
    console.log(`heap after ${String(count).padStart(2)} more runs  ${memory().toFixed(1)} MB`)
  }
} finally {
  core.stop()
  model.stop()
  await rm(dataFolder, { recursive: true, force: true })
}
process.exit(0)
