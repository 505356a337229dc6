import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type StandInModel, startModel } from '../../../stand-ins/model/model.ts'
import type { AgentEvent } from '../../shared/agent-events.ts'
import type { ReviewEvent } from '../../shared/reviews.ts'
import { createScreenshotStore } from '../stores/screenshots.ts'
import { scriptedStudio } from '../studio/scripted-studio.ts'
import { type AgentCore, createAgentCore } from './core.ts'
import type { AgentRunRequest } from './run-request.ts'

let model: StandInModel
let core: AgentCore
let events: (AgentEvent | ReviewEvent)[]
const dataFolder = mkdtempSync(join(tmpdir(), 'orvane-core-'))

const answers: Record<string, string> = {
  get_studio_state: 'Current Studio Mode: Edit\nAvailable DataModels: Edit',
  list_roblox_studios: JSON.stringify({ studios: [{ id: 'w1', name: 'Obby (placeId: 77)', active: true }] }),
  inspect_instance: 'Lobby: Folder',
}

beforeAll(async () => {
  model = await startModel()
  const studio = await scriptedStudio((tool) => answers[tool] ?? 'ok')
  core = createAgentCore({
    dataFolder,
    screenshots: createScreenshotStore({ dataFolder }),
    createStudioClient: () => ({ ...studio, connect: async () => {} }),
    provider: () => ({ baseUrl: model.url, authToken: 'key' }),
    projectFor: async () => undefined,
    chatProjectId: async () => undefined,
    isMemoryEnabled: () => true,
    environment: { PATH: process.env.PATH, HOME: dataFolder },
  })
  core.state.onEvent(({ event }) => events.push(event))
  await core.link.connect()
})

beforeEach(() => {
  events = []
})

afterAll(async () => {
  core.stop()
  await core.closeStudio()
  model.stop()
})

let lastRun = 0
async function run(request: Partial<AgentRunRequest> = {}) {
  lastRun += 1
  const meter = await core.runs.run(
    { task: 'What is in the lobby?', model: 'openai/gpt-6-luna', runId: `run-${lastRun}`, ...request },
    (event) => events.push(event),
  )
  return { meter, last: events.at(-1) }
}

test('a question is answered with a look at the place', { timeout: 30_000 }, async () => {
  model.script([
    {
      thinking: 'Look.',
      text: 'I look.',
      calls: [{ name: 'mcp__orvane__read_instance', input: { path: 'Workspace.Lobby' } }],
    },
    { text: 'A folder.' },
  ])
  const { meter, last } = await run()
  expect(last).toMatchObject({ type: 'done', finalText: 'A folder.', usedTools: true, meter })
})
