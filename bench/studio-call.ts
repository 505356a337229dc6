/**
 * What the Studio client adds to a call: beside the bare MCP client, against the stand-in Studio.
 * `npx tsx bench/studio-call.ts`
 */
import { performance } from 'node:perf_hooks'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { createStudioClient } from '../src/main/studio/client.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'
import { compare } from './compare.ts'

/**
 * Each round has a mean over ten calls, so either side makes 400 calls in a comparison.
 */
const ROUNDS = 40
const CALLS = 10
const LARGE = 'ServerScriptService.Large'

const studio = await startStudio()
// The name and the parent have to match the path in LARGE, under which the next line fills the
// script with its 1,000 lines.
await studio.run(`Instance.new("Script", game.ServerScriptService).Name = "Large"`)
await studio.setSource(LARGE, 'print("The door opens when a player steps on the mat.")\n'.repeat(1000))

/**
 * Both clients start the same program, each over a connection of its own, and both connect before
 * the first clock starts. The difference is then what our client does around a call.
 */
const client = createStudioClient({ command: studio.program })
const bare = new Client({ name: 'bench', version: '1' })
await client.connect()
await bare.connect(new StdioClientTransport({ command: studio.program }))

/**
 * The calls wait for each other, so the result is the mean time of one call and not of ten at
 * once.
 */
async function time(call: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  for (let index = 0; index < CALLS; index += 1) await call()
  return (performance.now() - start) / CALLS
}

/**
 * Sends the same tool and input both ways. No aim is given, so only the ratio and the times are
 * printed.
 */
const compareCalls = (label: string, name: string, input: Record<string, unknown>) =>
  compare(
    label,
    { rounds: ROUNDS },
    () => time(() => client.call(name, input)),
    () => time(() => bare.callTool({ name, arguments: input })),
  )

try {
  await compareCalls('A small call to Studio', 'execute_luau', { code: 'return 1' })
  await compareCalls('Reading a script of 1,000 lines', 'script_read', {
    target_file: LARGE,
    should_read_entire_file: true,
  })
} finally {
  // The clients leave first, while the Studio they talk to is still there.
  await Promise.all([client.close(), bare.close()])
  await studio.close()
}
