/**
 * What the Studio client adds to a call: beside the bare MCP client, against the stand-in Studio.
 * `npx tsx bench/studio-call.ts`
 */
import { performance } from 'node:perf_hooks'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { createStudioClient } from '../src/main/studio/client.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'

const ROUNDS = 40
const CALLS = 10
const LARGE = 'ServerScriptService.Large'

const studio = await startStudio()
await studio.run(`Instance.new("Script", game.ServerScriptService).Name = "Large"`)
await studio.setSource(LARGE, 'print("The door opens when a player steps on the mat.")\n'.repeat(1000))

const client = createStudioClient({ command: studio.program })
const bare = new Client({ name: 'bench', version: '1' })
await client.connect()
await bare.connect(new StdioClientTransport({ command: studio.program }))

async function time(call: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  for (let index = 0; index < CALLS; index += 1) await call()
  return (performance.now() - start) / CALLS
}

const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0

/** The two take turns, so that a busy machine slows both. */
async function compare(label: string, name: string, input: Record<string, unknown>) {
  const times = { client: [] as number[], bare: [] as number[] }
  for (let round = 0; round < ROUNDS; round += 1) {
    times.bare.push(await time(() => bare.callTool({ name, arguments: input })))
    times.client.push(await time(() => client.call(name, input)))
  }
  const [ours, theirs] = [median(times.client), median(times.bare)]
  console.log(
    `${label.padEnd(24)} ${ours.toFixed(2)} ms, bare ${theirs.toFixed(2)} ms: ${(ours / theirs).toFixed(2)} times`,
  )
}

try {
  await compare('a small call', 'execute_luau', { code: 'return 1' })
  await compare('a script of 1,000 lines', 'script_read', { target_file: LARGE, should_read_entire_file: true })
} finally {
  await Promise.all([client.close(), bare.close()])
  await studio.close()
}
