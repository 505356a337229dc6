import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { query } from '@anthropic-ai/claude-agent-sdk'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { expect, test } from 'vitest'
import { z } from 'zod'
import { buildAgentEnv } from '../../src/main/agent/runtime/provider-env.ts'
import { resolveClaudeCodeExecutable } from '../../src/main/agent/runtime/runtime-program.ts'
import { type Studio, startStudio } from '../studio/start-studio.ts'
import { startModel } from './model.ts'

function placeTools({ source }: Studio) {
  const server = new McpServer({ name: 'orvane', version: '1' })
  server.registerTool('script_read', { inputSchema: { path: z.string() } }, async ({ path }) => ({
    content: [{ type: 'text', text: (await source(path)) ?? 'There is no such script.' }],
  }))
  return server
}

test('the agent runtime reads the place through a tool and answers', async () => {
  const [model, studio] = await Promise.all([startModel(), startStudio()])
  await studio.setSource('ServerScriptService.CoinPickup', 'print("A coin for everybody")')
  model.script([
    {
      thinking: 'Look first.',
      text: 'I read the script.',
      calls: [{ name: 'mcp__orvane__script_read', input: { path: 'ServerScriptService.CoinPickup' } }],
    },
    { text: 'Everybody gets one.' },
  ])
  const home = mkdtempSync(join(tmpdir(), 'orvane-turn-'))
  const turn = query({
    prompt: 'What do coins do?',
    options: {
      model: 'stand-in',
      cwd: home,
      settingSources: [],
      tools: [],
      allowedTools: ['mcp__orvane__script_read'],
      mcpServers: { orvane: { type: 'sdk', name: 'orvane', instance: placeTools(studio) } },
      pathToClaudeCodeExecutable: resolveClaudeCodeExecutable({}),
      env: buildAgentEnv({
        provider: { baseUrl: model.url, authToken: 'stand-in' },
        model: 'stand-in',
        limits: {},
        configFolder: join(home, 'sessions'),
        inherited: { PATH: process.env.PATH, HOME: home },
      }),
    },
  })
  const results = []
  for await (const message of turn) if (message.type === 'result') results.push(message)

  expect(results).toMatchObject([{ subtype: 'success', result: 'Everybody gets one.', num_turns: 2 }])
  expect(model.requests).toHaveLength(2)
  expect(JSON.stringify(model.requests[1]?.messages)).toContain('A coin for everybody')
  model.stop()
  await studio.close()
})
