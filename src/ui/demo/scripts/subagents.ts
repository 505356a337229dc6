import { STUDIO_TOOL_NAMES as tools } from '../../../shared/tool-names.ts'
import type { ScriptOptions, Stage } from './stage.ts'

/** The runtime's own tool that starts a subagent. */
const AGENT = 'Agent'
const WAVES = 'game.ServerScriptService.WaveManager'

type Letter = 'a' | 'b' | 'c'

/** One call inside a subagent. */
interface Step {
  by: Letter
  name: string
  input: object
  preview: string
  isError?: true
}

const agentId = ({ runId }: Stage, letter: Letter) => `mock-agent-${runId}-${letter}`

const numberedLine = (line: number, text: string) => `     ${line}→${text}`

/** Sends the subagents' calls `everyMs` apart, each with its result `eachMs` later. */
async function work(stage: Stage, steps: readonly Step[], times: { firstMs: number; everyMs: number; eachMs: number }) {
  for (const [i, { by, name, input, preview, isError = false }] of steps.entries()) {
    const parentToolUseId = agentId(stage, by)
    const toolUseId = `${parentToolUseId}-${i + 1}`
    const startMs = times.firstMs + i * times.everyMs
    await stage.at(startMs)
    stage.call(toolUseId, name, input, parentToolUseId)
    await stage.at(startMs + times.eachMs)
    stage.result(toolUseId, preview, { isError, parentToolUseId })
  }
}

const COURTYARD_STEPS: readonly Step[] = [
  {
    by: 'a',
    name: tools.inspect,
    input: { path: 'Workspace.Map.EastCourtyard' },
    preview: 'Folder with 11 children.',
  },
  {
    by: 'b',
    name: tools.scriptRead,
    input: { target_file: WAVES },
    preview: numberedLine(1, 'local WaveManager = {}'),
  },
  { by: 'c', name: tools.scriptGrep, input: { query: 'getSpawnCount' }, preview: `Path: ${WAVES} | Line: 58` },
  {
    by: 'a',
    name: tools.executeLuau,
    input: { description: 'Widening the east gate approach' },
    preview: 'widened east approach +4 studs',
  },
  { by: 'b', name: tools.scriptGrep, input: { query: 'getSpawnCount' }, preview: `Path: ${WAVES} | Line: 58` },
  {
    by: 'c',
    name: tools.scriptRead,
    input: { target_file: WAVES },
    preview: numberedLine(58, 'local function getSpawnCount'),
  },
]

/** Three subagents work in parallel. */
export async function courtyard(stage: Stage) {
  const { at, begin, think, send, call, result, end } = stage
  const [map, waves, reviewer] = [agentId(stage, 'a'), agentId(stage, 'b'), agentId(stage, 'c')]
  await at(300)
  begin()
  await at(600)
  think('The map, the wave logic and a review do not depend on each other. They can run side by side.', 1600)
  await at(900)
  send({
    type: 'assistant-text',
    text: 'The map, the waves and a review can go on at the same time, so I start all three.',
  })
  await at(1050)
  call(map, AGENT, {
    description: 'Map builder',
    subagent_type: 'general-purpose',
    prompt: 'Widen the approach through the east courtyard.',
  })
  await at(1120)
  call(waves, AGENT, {
    description: 'Wave logic',
    subagent_type: 'general-purpose',
    prompt: 'Fix the pacing from Night 3 on in WaveManager.',
  })
  await at(1190)
  call(reviewer, AGENT, {
    description: 'Reviewer',
    subagent_type: 'explore',
    prompt: 'Review the approach to the east gate and the pacing of Night 3.',
  })
  await work(stage, COURTYARD_STEPS, { firstMs: 1600, everyMs: 850, eachMs: 480 })
  await at(6700)
  result(reviewer, 'Review: Night 3+ pacing spikes at the east gate; three notes.')
  await at(7050)
  result(waves, 'WaveManager Night 3+ spawn curve eased.')
  await at(7400)
  result(map, 'East courtyard approach widened; cover props placed.')
  await at(7800)
  send({
    type: 'assistant-text',
    text: 'The courtyard is wider and has cover, Night 3 ramps up more gently, and the review left three notes for later.',
  })
  await at(8000)
  end({ input: 1, output: 1, dollars: 0, turns: 3 })
}

const FACILITY_STEPS: readonly Step[] = [
  {
    by: 'a',
    name: tools.scriptRead,
    input: { target_file: 'game.ServerScriptService.MazeGen' },
    preview: numberedLine(1, 'local MazeGen = {}'),
  },
  {
    by: 'b',
    name: tools.scriptRead,
    input: { target_file: 'game.ServerScriptService.MonsterDirector' },
    preview: numberedLine(1, 'local Monster = {}'),
  },
  {
    by: 'a',
    name: tools.executeLuau,
    input: { description: 'Count rooms', code: 'print(#rooms)' },
    preview: 'rooms=15',
  },
  {
    by: 'b',
    name: tools.scriptGrep,
    input: { query: 'takeStep' },
    preview: 'Path: game.ServerScriptService.CreatureRig | Line: 306',
  },
  {
    by: 'a',
    name: tools.editScript,
    input: {
      target_file: 'game.ServerScriptService.WorldBuilder',
      class_name: 'Script',
      edits: [{ old_string: '', new_string: 'local WorldBuilder = {}\nreturn WorldBuilder' }],
    },
    preview: 'Created game.ServerScriptService.WorldBuilder (+2/-0)',
  },
  {
    by: 'b',
    name: tools.executeLuau,
    input: { description: 'Probe creature state', code: 'return Monster.state' },
    preview: "Error (isError): AssistantCommand:6: attempt to index nil with 'state'",
    isError: true,
  },
]

/** Two subagents work in parallel. With "stopmid" in the task, the run stops while both are working. */
export async function facility(stage: Stage, { task }: ScriptOptions) {
  const { runId, at, begin, think, send, call, result, end } = stage
  const [map, critic, playtest] = [agentId(stage, 'a'), agentId(stage, 'b'), `${runId}-pt`]
  await at(300)
  begin()
  await at(600)
  think('The map and the creature’s mind are separate work. I hand both over and playtest the result.', 1800)
  await at(900)
  send({ type: 'assistant-text', text: 'I have the map built and the creature reviewed at the same time.' })
  await at(1000)
  call(map, AGENT, {
    description: 'Build the facility map',
    subagent_type: 'general-purpose',
    prompt: 'Build WorldBuilder.',
  })
  await at(1050)
  call(critic, AGENT, {
    description: 'Critique creature AI',
    subagent_type: 'explore',
    prompt: 'Review MonsterDirector.',
  })
  await work(stage, FACILITY_STEPS, { firstMs: 1400, everyMs: 900, eachMs: 500 })
  await at(6800)
  if (/stopmid/i.test(task)) return send({ type: 'stopped' })

  result(critic, '## CRITIC REPORT\nThe stalk logic never escalates; 3 findings.')
  await at(7200)
  result(map, 'WorldBuilder created: 15 rooms, 292 wall panels.')
  await at(7700)
  call(playtest, tools.playtest, { timeout_seconds: 18 })
  await at(10_200)
  result(
    playtest,
    "playtest (18s, state reverted):\n\nServerScriptService.MazeGen:721: attempt to index nil with 'new'",
  )
  await at(10_600)
  send({
    type: 'assistant-text',
    text: 'The facility stands with 15 rooms. The review found three gaps in how the creature stalks, and the playtest hit one error in `MazeGen` at line 721, which I fix next.',
  })
  await at(10_800)
  end({ input: 1, output: 1, dollars: 0, turns: 3 })
}
