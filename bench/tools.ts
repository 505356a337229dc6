/**
 * The agent's tools on a place of 20,000 instances and 2,000 scripts, each compared with the bare calls to Studio that
 * it makes. `npx tsx bench/tools.ts`
 */
import { performance } from 'node:perf_hooks'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { bigPlace } from '../src/main/tools/place/big-place-fixture.ts'
import { openStudioTools } from '../src/main/tools/tool-fixture.ts'
import { median } from './compare.ts'

const ROUNDS = 15

/**
 * Used with and without a running game, so that the two captures can be compared.
 */
const FRAME = { camera_position: [0, 20, 40], look_at_position: [0, 0, 0] }

/**
 * Each entry is a tool and its input. Some tools appear twice, with a narrow and a wide question
 * or with different patterns, because their cost depends on how much of the place they touch.
 */
const CALLS: [tool: string, input: Record<string, unknown>][] = [
  ['project_manifest', {}],
  ['game_tree', {}],
  ['game_tree', { path: 'Workspace.District50', head_limit: 1000 }],
  ['glob', { pattern: 'ServerScriptService/*/Module7' }],
  ['glob', { pattern: 'Workspace/District90/**/Part8' }],
  ['read_instance', { path: 'Workspace.District50.House3' }],
  ['get_studio_state', {}],
  ['script_read', { target_file: 'game.ServerScriptService.System50.Module3' }],
  ['script_search', { keywords: 'Module19' }],
  ['script_grep', { query: 'System.start50(' }],
  ['script_grep', { query: 'value' }],
  ['get_console_output', {}],
  ['screen_capture', FRAME],
]

/** Those that need a running game. */
const PLAY_CALLS: typeof CALLS = [
  ['play_input', { kind: 'keyboard', actions: [{ action: 'keyPress', key_code: 'H' }] }],
  ['click_gui', { instance_path: 'Hud.Start' }],
  ['ui_layout_check', { wait_seconds: 0 }],
  ['visual_check', { question: 'Is it there?', wait_seconds: 0 }],
  ['screen_capture', FRAME],
]

/**
 * The names matter: PLAY_CALLS clicks on Hud.Start. Roblox copies StarterGui to a player who
 * joins, so this has to run before the game starts.
 */
const HUD = `
local hud = Instance.new("ScreenGui")
hud.Name = "Hud"
local start = Instance.new("TextButton")
start.Name = "Start"
start.Size = UDim2.fromOffset(200, 50)
start.Parent = hud
hud.Parent = game.StarterGui`

const timed = async (work: () => Promise<unknown>) => {
  const start = performance.now()
  await work()
  return performance.now() - start
}

const tools = await openStudioTools(bigPlace)
/**
 * A second client to the same Studio program, which sends requests without any of the tools' own
 * work.
 */
const studio = new Client({ name: 'bench', version: '1' })
await studio.connect(new StdioClientTransport({ command: tools.studio.program }))

async function compare(calls: typeof CALLS) {
  for (const [name, input] of calls) {
    // The log of requests only grows, so what is added after this point belongs to the one
    // question below. That first question is not timed. It shows which calls the tool makes, and
    // its answer gives the length in the last column.
    const before = tools.studio.requests.length
    const answer = await tools.ask(name, input)
    const made = tools.studio.requests.slice(before)
    const bare: number[] = []
    const whole: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      bare.push(
        await timed(async () => {
          // Sends the recorded requests again, one after another. A tool that sends some of its
          // own at the same time can therefore come out below a ratio of 1.
          for (const { tool, arguments: given } of made) await studio.callTool({ name: tool, arguments: given })
        }),
      )
      // Asked again in full each round, right after the bare calls, so both meet the same state of
      // the machine.
      whole.push(await timed(() => tools.ask(name, input)))
    }
    const [bareMs, toolMs] = [median(bare), median(whole)]
    const label = `${name} ${JSON.stringify(input)}`.padEnd(70)
    // The widths fit the heading that is printed before the first comparison. A change to one
    // needs the same change to the other.
    const figures = [`${made.length}`.padStart(5), bareMs.toFixed(1).padStart(6), toolMs.toFixed(1).padStart(6)]
    console.log(`${label} ${figures.join(' ')} ${(toolMs / bareMs).toFixed(2).padStart(6)}  ${answer.length}`)
  }
}

try {
  console.log(`${'tool'.padEnd(70)} calls   bare   tool  ratio  characters`)
  await compare(CALLS)
  // The order is fixed: the buttons first, then the start of the game, then the tools that need it
  // running, then the stop. The playtest after that begins from a place that is not playing.
  await tools.studio.run(HUD)
  await tools.ask('start_stop_play', { is_start: true })
  await compare(PLAY_CALLS)
  await tools.ask('start_stop_play', { is_start: false })
  // Six of its seconds are the game's own, to build its world before it is checked.
  const playtestMs = await timed(() => tools.ask('playtest'))
  // Taken once and compared with nothing, since much of it is waiting for the game.
  console.log(`A playtest without checks takes ${(playtestMs / 1000).toFixed(1)} s.`)
} finally {
  await studio.close()
  await tools.close()
}
