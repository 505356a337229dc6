import type { AgentEvent } from '../../../shared/agent-events.ts'
import { CALL_REJECTED } from '../../../shared/chats.ts'
import type { ReviewEvent } from '../../../shared/reviews.ts'
import { STUDIO_TOOL_NAMES as tools } from '../../../shared/tool-names.ts'
import { sampleEdit } from '../sample-edit.ts'
import { checklistAt, type ScriptOptions, type Stage, streamed } from './stage.ts'

const FIRST_STEP_MS = 300
const STEP_MS = 420
const EDIT_WRITING_MS = 1500

type Events = (AgentEvent | ReviewEvent)[]

interface ReadStep {
  name: string
  input: object
  preview: string
}

const READS: readonly ReadStep[] = [
  {
    name: tools.scriptRead,
    input: { target_file: 'game.ServerScriptService.WaveManager' },
    preview: 'Read 84 lines.',
  },
  {
    name: tools.scriptRead,
    input: { target_file: 'game.ReplicatedStorage.Shared.WaveConfig' },
    preview: 'Read 22 lines.',
  },
]

const SEARCHES: readonly ReadStep[] = [
  { name: tools.inspect, input: { path: 'Workspace.Zombies' }, preview: 'Folder with 3 children.' },
  {
    name: tools.scriptGrep,
    input: { query: 'waveIndex = 0' },
    preview: 'ServerScriptService/WaveManager:41: waveIndex = 0',
  },
  { name: tools.docsSearch, input: { query: 'Humanoid.Health' }, preview: 'Official docs: Humanoid.Health' },
  {
    name: tools.docsRead,
    input: {
      url: 'https://create.roblox.com/docs/en-us/reference/engine/classes/Humanoid.md',
      query: 'Health',
    },
    preview: 'Humanoid.Health: number, replicated.',
  },
]

export const COUNT_ZOMBIES = `local alive = 0
for _, zombie in workspace.Zombies:GetChildren() do
	local humanoid = zombie:FindFirstChildOfClass("Humanoid")
	if humanoid and humanoid.Health > 0 then
		alive += 1
	end
end
print("alive zombies:", alive)
return alive`

const CHECKS: readonly ReadStep[] = [
  {
    name: tools.executeLuau,
    input: { description: 'Checking if a zombie is currently alive', code: COUNT_ZOMBIES },
    preview: 'alive zombies: 3\n3',
  },
  { name: tools.consoleOutput, input: {}, preview: '[Info] alive zombies: 3' },
]

const TODO = [
  ['Read WaveManager and WaveConfig', 'Reading WaveManager and WaveConfig'],
  ['Find the wave reset bug', 'Finding the wave reset bug'],
  ['Fix the reset order', 'Fixing the reset order'],
] as const

const checklist = (done: number): ReviewEvent => ({ type: 'checklist-set', items: checklistAt(TODO, done) })

const THOUGHT = "I'll read the wave manager first, then check at runtime before I change anything."

const FIXED: AgentEvent = {
  type: 'assistant-text',
  text: 'Every night now starts at wave 1 with the full `StartDelay`, so no wave plays twice.',
}

/** Reads, checks and, when asked to, edits. */
export async function fixWaves(
  { runId, run, wait, pause, begin, send, say, call, result, fail, end }: Stage,
  options: ScriptOptions,
) {
  const wantsEdit = /propose|edit|fix/i.test(options.task)
  const wantsCheck = /zombie|check|console|run|execute|luau/i.test(options.task)
  const wantsChecklist = /checklist|todo/i.test(options.task)

  let calls = 0
  const nextId = () => `mock-call-${runId}-${++calls}`
  const eventsOf = (all: readonly ReadStep[]): Events =>
    all.flatMap(({ preview, ...tool }) => {
      const toolUseId = nextId()
      return [
        { type: 'tool-call', ...tool, toolUseId },
        { type: 'tool-result', isError: false, preview, toolUseId },
      ]
    })
  const ticked = (...events: Events) => (wantsChecklist ? events : [])

  const steps: Events = [
    ...streamed('thinking', THOUGHT, 1800),
    ...ticked(checklist(0)),
    ...eventsOf(READS),
    ...ticked(checklist(1)),
    ...eventsOf(SEARCHES),
    ...(wantsCheck ? eventsOf(CHECKS) : []),
    ...ticked(checklist(2), checklist(3), { type: 'checklist-cleared' }),
  ]
  await wait(FIRST_STEP_MS)
  begin()
  for (const step of steps) {
    await pause(STEP_MS)
    send(step)
  }
  await pause(STEP_MS)

  const meter = { input: 4200, output: 180, dollars: 0.0021, durationMs: 2400 }
  if (!wantsEdit) {
    say(
      '`WaveManager` sets `waveIndex` back to 0 before the timer fires, so wave 1 plays twice. Shall I trace the reset?',
    )
    return end({ ...meter, turns: 10 })
  }
  const edit = nextId()
  if (options.mayEditUnasked) {
    call(edit, sampleEdit.name, sampleEdit.input)
    result(edit, sampleEdit.result, { diffStat: sampleEdit.diffStat })
    send(FIXED)
    return end({ ...meter, turns: 5 })
  }
  send({ type: 'tool-input-start', name: sampleEdit.name, toolUseId: edit })
  await wait(EDIT_WRITING_MS)
  call(edit, sampleEdit.name, sampleEdit.input)
  const { isApproved } = await run.ask(edit, sampleEdit.review)
  if (isApproved) {
    result(edit, sampleEdit.shortResult, { diffStat: sampleEdit.diffStat })
    send(FIXED)
  } else {
    fail(edit, CALL_REJECTED)
  }
  end({ ...meter, turns: 4 })
}
