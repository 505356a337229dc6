/**
 * What Orvane adds to the agent runtime: a run's way to its first request, and a turn of twenty tool calls, each beside
 * the bare runtime with the same instructions and tools. Then the memory of the main process over many runs.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { query } from '@anthropic-ai/claude-agent-sdk'
import { createAgentCore } from '../src/main/agent/core.ts'
import { buildAgentEnv } from '../src/main/agent/runtime/provider-env.ts'
import { resolveClaudeCodeExecutable } from '../src/main/agent/runtime/runtime-program.ts'
import { createChatStore } from '../src/main/chats/chat-store.ts'
import { createPrompts } from '../src/main/prompts/prompts.ts'
import { createScreenshotStore } from '../src/main/stores/screenshots.ts'
import { scriptedStudio } from '../src/main/studio/scripted-studio-fixture.ts'
import { buildStudioToolServer } from '../src/main/tools/server.ts'
import type { ChatSurface } from '../src/main/tools/tool-context.ts'
import { toolContext } from '../src/main/tools/tool-fixture.ts'
import { AUTO_APPROVED_TOOL_NAMES } from '../src/shared/tool-names.ts'
import { startModel } from '../stand-ins/model/model.ts'
import { compare } from './compare.ts'

/**
 * An odd number of rounds gives the median a real middle: of nine sorted times it is the fifth.
 */
const ROUNDS = 9
const CALLS = 20
const MODEL = 'openai/gpt-6-luna'
/**
 * The middle part has to match the key under mcpServers in bareRuntime, because the runtime names
 * a server's tools as mcp, server and tool, joined by two underscores.
 */
const TOOL = 'mcp__orvane__read_instance'

/**
 * This one folder holds the chats and screenshots, and also serves as home and working directory
 * of the bare runtime. The finally block at the end deletes it.
 */
const dataFolder = await mkdtemp(join(tmpdir(), 'orvane-bench-'))
const environment = { PATH: process.env.PATH, HOME: dataFolder }
const program = resolveClaudeCodeExecutable({})

let firstRequestAt = 0
const model = await startModel()
// The ||= stores a time only while the variable is still 0, so later requests of the same run
// leave the first time alone.
model.answerWith(() => {
  firstRequestAt ||= performance.now()
  return { text: 'Done.' }
})
/**
 * Fixed replies by tool name. A tool that is not listed here gets the line about the Lobby folder.
 */
const answers: Record<string, string> = {
  get_studio_state: 'Current Studio Mode: Edit\nAvailable DataModels: Edit',
  list_roblox_studios: JSON.stringify({ studios: [{ id: 'w1', name: 'Obby', active: true }] }),
}
const studio = await scriptedStudio((tool) => answers[tool] ?? 'Lobby: Folder')
const core = createAgentCore({
  dataFolder,
  screenshots: createScreenshotStore({ dataFolder }),
  chats: createChatStore({ dataFolder }),
  // The scripted Studio is there already, so connecting has nothing to do. The rest of it is the
  // same object that the bare runtime's tools use.
  createStudioClient: () => ({ ...studio, connect: async () => {} }),
  provider: () => ({ baseUrl: model.url, authToken: 'key' }),
  memoryProjectFor: async () => undefined,
  chatProjectId: async () => undefined,
  isMemoryEnabled: () => true,
  environment,
  program,
})
// Connected before the first measurement, so that no timed run pays for it.
await core.link.connect()

/**
 * Gives each run an id of its own, and tells the memory loop below how many runs there have been.
 */
let runs = 0
async function orvane() {
  runs += 1
  await core.runs.run({ task: 'Look around', model: MODEL, mode: 'agent', runId: `run-${runs}` }, () => {})
}

/**
 * Built once and outside the clock. It is the prompt for the same mode as the one core.runs.run is
 * given.
 */
const systemPrompt = createPrompts().system({ mode: 'agent', caps: {} })

/**
 * Builds a new tool server and a new query for each run. The options repeat what the comparison
 * needs: the same model, program, inherited environment and approved tools, but a configuration
 * folder of its own.
 */
async function bareRuntime() {
  const server = buildStudioToolServer({ studio, context: toolContext(studio, { chat: {} as ChatSurface }) })
  const turn = query({
    prompt: 'Look around',
    options: {
      model: MODEL,
      systemPrompt,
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
  // The query is an async generator, which has to be read to its end for the turn to finish. The
  // messages themselves are of no interest here.
  for await (const _ of turn);
}

/**
 * The measure receives the run as a function, so both sides go through the same clock and the same
 * preparation.
 */
const compareRuns = (name: string, measure: (run: () => Promise<void>) => Promise<number>) =>
  compare(
    name,
    { rounds: ROUNDS, aim: 1.15 },
    () => measure(orvane),
    () => measure(bareRuntime),
  )

try {
  await compareRuns('From a message to the first request', async (run) => {
    // Without this reset the ||= above would keep the time of the previous run, and the difference
    // would come out negative.
    firstRequestAt = 0
    const start = performance.now()
    await run()
    return firstRequestAt - start
  })
  await compareRuns(`A turn of ${CALLS} tool calls`, async (run) => {
    // Twenty replies of the model with one tool call each, laid out anew before each run and
    // before its clock starts.
    model.script(Array(CALLS).fill({ calls: [{ name: TOOL, input: { path: 'Workspace.Lobby' } }] }))
    const start = performance.now()
    await run()
    return performance.now() - start
  })

  // Collects garbage first, so that the figure is what is still referenced, in millions of bytes.
  const memory = () => {
    if (!globalThis.gc) throw new Error('Without --expose-gc the figures would count garbage. Use npm run bench.')
    globalThis.gc()
    return process.memoryUsage().heapUsed / 1e6
  }
  for (const count of [5, 25, 50]) {
    // The two comparisons have made 2 × 9 = 18 runs by now. The counts add up and do not start
    // over: the loop stops at 23, 43 and 68 runs, so the last step makes 25 more.
    while (runs < 2 * ROUNDS + count) await orvane()
    model.requests.length = 0
    console.log(`heap after ${String(count).padStart(2)} more runs  ${memory().toFixed(1)} MB`)
  }
} finally {
  // Runs after a failure, too. The folder goes last, once the core and the model have been told to
  // stop.
  core.stop()
  model.stop()
  await rm(dataFolder, { recursive: true, force: true })
}
