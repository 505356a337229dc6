import { ASK_QUESTION_SKIP_MESSAGE, formatAskQuestionResult } from '../../../shared/questions.ts'
import { STUDIO_TOOL_NAMES as tools } from '../../../shared/tool-names.ts'
import { sampleEdit } from '../sample-edit.ts'
import { proposePlan } from './planning.ts'
import type { Stage } from './stage.ts'

/** Finds why players leave, eases the wave and playtests it. */
export async function handoff({ runId, at, begin, think, say, call, result, show, end }: Stage) {
  await at(400)
  begin()
  await at(800)
  think('Players drop off at Night 3. I should read the wave manager and look at the session numbers.', 1800)
  await at(1400)
  call(`${runId}-r1`, tools.scriptRead, { target_file: 'game.ServerScriptService.WaveManager' })
  await at(2400)
  result(`${runId}-r1`, 'Read 84 lines.')
  await at(2800)
  call(`${runId}-r2`, tools.scriptGrep, { query: 'eastGate' })
  await at(3600)
  result(`${runId}-r2`, 'ServerScriptService/WaveManager:58: spawnDensity[eastGate]')
  await at(3900)
  call(`${runId}-sh`, tools.shareUiScreenshot, { label: 'Session analytics' })
  await at(4300)
  result(`${runId}-sh`, 'Shared')
  await at(4500)
  show('film-handoff-retention', 'Retention drop at Night 3 · deaths at the east gate')
  await at(7000)
  say(
    "Players leave after Night 3. Most deaths happen at the east gate, where that night sends 22 zombies at once. I'll ease the wave there and test it.",
  )
  await at(9200)
  call(`${runId}-ed`, sampleEdit.name, sampleEdit.input)
  await at(10_800)
  result(`${runId}-ed`, sampleEdit.result, { diffStat: sampleEdit.diffStat })
  await at(11_600)
  call(`${runId}-pt`, tools.playtest, { timeout_seconds: 18 })
  await at(13_800)
  show('film-handoff-playtest', 'Night 3 playtest — east gate holds')
  await at(16_400)
  result(`${runId}-pt`, 'playtest (18s, state reverted):\n\nEast gate held. Night 3 spawn density 0.55 → 0.32.')
  await at(17_200)
  say('Night 3 now sends 14 zombies to the east gate, not 22. The playtest held: the gate no longer floods in seconds.')
  await at(18_800)
  end({ input: 2400, output: 180, dollars: 0.0018, turns: 4 })
}

const BOSS_QUESTIONS = [
  {
    id: 'weapon',
    prompt: 'Main drop?',
    options: [
      { id: 'sniper', label: 'Long-range sniper' },
      { id: 'shotgun', label: 'Close-range shotgun' },
      { id: 'rifle', label: 'Assault rifle' },
    ],
    allowMultiple: false,
  },
  {
    id: 'reward',
    prompt: 'Clear reward?',
    options: [
      { id: 'crate', label: 'Weapon crate (Recommended)' },
      { id: 'coins', label: 'Bonus coins' },
      { id: 'skin', label: 'Exclusive skin' },
    ],
    allowMultiple: false,
  },
]

const BOSS_PLAN = {
  planSummary: 'Add a Night 6 boss',
  planDescription: 'A boss night after Night 5, with a longer wave and a reward worth staying for.',
  planBody: [
    '## Approach',
    '1. Add a Night 6 boss wave to `WaveManager`.',
    '2. Let the boss wind up before each attack, so that players can read it.',
    '3. Drop a weapon crate at the east gate when it falls.',
  ].join('\n'),
  planSteps: ['Add the Night 6 boss wave', 'Telegraph the boss attacks', 'Drop the weapon crate'],
}

/** Asks, plans and builds. */
export async function bossNight(stage: Stage) {
  const { runId, run, at, wait, begin, think, say, call, result, end } = stage
  const questions = `mock-call-${runId}-q`
  const cutShort = { input: 800, output: 40, dollars: 0.0004, turns: 1, durationMs: 900 }

  await at(300)
  begin()
  think('A boss night leaves a few choices open. I should ask before I plan.', 1600)
  await at(2200)
  call(questions, tools.askQuestion, { title: 'Boss night', questions: BOSS_QUESTIONS })
  const { isApproved, answers = [] } = await run.ask(questions, {
    kind: 'questions',
    toolName: tools.askQuestion,
    title: 'Boss night',
    questions: BOSS_QUESTIONS,
  })
  // The results are worded as the real agent's, from which the transcript draws its card of answers.
  if (!isApproved) {
    result(questions, ASK_QUESTION_SKIP_MESSAGE)
    return end(cutShort)
  }
  result(questions, formatAskQuestionResult(answers))

  if (!(await proposePlan(stage, BOSS_PLAN, 900))) {
    await wait(400)
    return end(cutShort)
  }
  const edit = `${runId}-ed`
  await wait(500)
  call(edit, sampleEdit.name, sampleEdit.input)
  await wait(1700)
  result(edit, sampleEdit.result, { diffStat: sampleEdit.diffStat })
  await wait(600)
  say('Night 6 now ends with a boss. It winds up before each slam, and its weapon crate drops at the east gate.')
  await wait(1200)
  end({ input: 3200, output: 110, dollars: 0.0016, turns: 3, durationMs: 4200 })
}
