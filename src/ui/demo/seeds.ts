import { type ChatMessage, type ChatRecord, NEW_CHAT_TITLE, UNCONNECTED_ID } from '../../shared/chats.ts'
import type { DemoSettings } from './address.ts'
import { sampleEdit } from './sample-edit.ts'
import { COUNT_ZOMBIES } from './scripts/wave-fix.ts'
import { DEMO_PROJECT_KEY } from './snapshots.ts'

const DAY_MS = 86_400_000
/** A day and an hour, all but ten seconds. */
const YESTERDAY_MS = 89_990_000

type Row = Pick<ChatMessage, 'id' | 'role' | 'text'> & Partial<ChatMessage>

const SHOOTER = { projectId: 'place:123456', projectName: 'Zombie Shooter' }
const NOWHERE = { projectId: UNCONNECTED_ID, projectName: 'No place' }

/** A tool call and its answer. */
function step(
  ids: [string, string],
  tool: string,
  toolInput: object,
  answer: string,
  more: Partial<ChatMessage> = {},
): Row[] {
  const { toolUseId, ...result } = more
  return [
    { id: ids[0], role: 'tool-call', text: tool, toolInput, toolUseId },
    { id: ids[1], role: 'tool-result', text: answer, toolUseId, ...result },
  ]
}

const MAP_ROWS: Row[] = [
  {
    id: 'm1',
    role: 'user',
    // The run is not one of this page, so its edit cannot be undone.
    runId: 'earlier-run',
    text: 'Give me a short map of this place. Then check if a zombie is alive right now, and fix the wave timer: it keeps jumping back to 0.',
  },
  {
    id: 'm2',
    role: 'thinking',
    text: 'I should see what is here, find where the timer is reset, and look at the running game before I edit.',
    durationMs: 2100,
  },
  ...step(
    ['m3', 'm4'],
    'project_manifest',
    {},
    'ServerScriptService: 6 scripts, 4 modules · ReplicatedStorage: 9 modules · StarterPlayer: 5 scripts · StarterGui: 3 scripts…',
  ),
  ...step(['m5', 'm6'], 'script_read', { target_file: sampleEdit.input.target_file }, 'Read 84 lines.'),
  ...step(['m7', 'm8'], 'script_grep', { query: 'waveIndex = 0' }, 'ServerScriptService/WaveManager:41: waveIndex = 0'),
  ...step(
    ['m8sa', 'm8sb'],
    'search_asset',
    { query: 'gun' },
    JSON.stringify({
      results: [
        { id: 8640678553, name: 'Working Pistol', by: 'BlockArmory' },
        { id: 6880366374, name: 'Hyper laser Gun', by: 'NovaParts' },
        { id: 17816099816, name: 'Gun pack', by: 'TinyToolworks' },
        { id: 10648330247, name: 'tommy gun', by: 'oldtown_props' },
      ],
    }),
    { toolUseId: 'sa1' },
  ),
  ...step(
    ['m8va', 'm8vb'],
    'view_assets',
    { asset_ids: [8640678553, 6880366374] },
    '8640678553: "Working Pistol" · by BlockArmory\n6880366374: "Hyper laser Gun" · by NovaParts (verified)',
    { toolUseId: 'va1' },
  ),
  ...step(
    ['m8ia', 'm8ib'],
    'insert_asset',
    { asset_id: '8640678553', asset_name: 'Working Pistol' },
    'Inserted Working Pistol into Workspace',
    { toolUseId: 'ia1' },
  ),
  ...step(['m8a', 'm8b'], 'screen_capture', {}, 'Captured the viewport.', {
    toolUseId: 'sc1',
    seenImages: [{ id: 'mock-seen-1', mimeType: 'image/jpeg' }],
  }),
  ...step(
    ['m9', 'm10'],
    'execute_luau',
    { description: 'Checking if a zombie is currently alive', code: COUNT_ZOMBIES },
    'alive zombies: 3\n3',
  ),
  ...step(['m11', 'm12'], 'get_console_output', {}, '[Info] alive zombies: 3'),
  {
    id: 'm13',
    role: 'assistant',
    text: 'Three zombies are alive. The timer is no mystery either: `WaveManager` sets `waveIndex` back to 0 on line 41, before the countdown is over. I fix that now.',
  },
  ...step(['m14', 'm15'], 'edit_script', sampleEdit.input, sampleEdit.shortResult, { diffStat: sampleEdit.diffStat }),
  {
    id: 'm16',
    role: 'assistant',
    text: [
      '**Zombie Shooter** in short:',
      '',
      '- `ServerScriptService` runs the game: `WaveManager` sends the nights, `ZombieBrain` hunts, `Rewards` pays out.',
      '- `ReplicatedStorage` holds what both sides share, `WaveConfig` first of all. That is where you tune a night.',
      '- `StarterPlayer` has the sprint, the torch and the pistol.',
      '',
      'The timer now starts from `WaveConfig.StartDelay` and no wave plays twice. Shall I play through Night 1 to make sure?',
    ].join('\n'),
  },
]

const SPRINT_ROWS: Row[] = [
  { id: 'p1', role: 'user', text: 'Sprint feels slow. Can you check the speed in Play?' },
  ...step(['p2', 'p3'], 'script_read', { target_file: 'game.ServerScriptService.WorldBuilder' }, 'Read 84 lines.'),
  ...step(['p4', 'p5'], 'start_stop_play', { is_start: true }, 'Game Started'),
  ...step(['p6', 'p7'], 'play_input', { kind: 'keyboard' }, 'ok'),
  ...step(
    ['p8', 'p9'],
    'execute_luau',
    {
      description: 'Reading the sprint speed from its module',
      code: 'return require(game.Players.LocalPlayer.PlayerScripts.Sprint).Speed',
      datamodel_type: 'Client',
    },
    'Error: Sprint is not a valid member of PlayerScripts, so the module cannot be required',
    { toolError: true },
  ),
  ...step(
    ['p10', 'p11'],
    'execute_luau',
    {
      description: 'Reading the walk speed while sprinting',
      code: 'return game.Players.LocalPlayer.Character.Humanoid.WalkSpeed',
      datamodel_type: 'Client',
    },
    '16',
  ),
  ...step(['p12', 'p13'], 'screen_capture', {}, 'ok'),
  {
    id: 'p16',
    role: 'assistant',
    text: 'Shift lights the torch but leaves the speed at 16, the same as walking, so sprinting does nothing yet.',
  },
]

/** A request that was answered ten seconds later. */
const exchange = (ask: string, answer: string): Row[] => [
  { id: 'm1', role: 'user', text: ask },
  { id: 'm2', role: 'assistant', text: answer },
]

const SPAWN = exchange(
  'Move the spawn to the north side of the baseplate, please.',
  'The spawn now stands at the north edge and faces the middle, so players see the whole island when they arrive.',
)
const COINS = exchange(
  'Add coin pickups that come back 10 seconds after somebody took them.',
  'Twelve coins lie along the path. Each one fades when it is picked up and is back after 10 seconds, for everybody.',
)
const SHOP_BUTTONS = exchange(
  'The shop buttons overlap on small screens.',
  'They sit in a grid now that breaks into two rows on a phone. I checked it at 640 by 360: nothing overlaps.',
)
const WAVE_TIMER = exchange(
  'Why does the wave timer reset to 0?',
  '`WaveManager` resets the wave before the countdown has ended. Once Studio is open again I can change the order and try it.',
)

/** The chats with which this scenario starts. */
export function seededChats(
  { scenario, demoScenarioName: demo, demoPlace }: DemoSettings,
  now = Date.now(),
): ChatRecord[] {
  function seed(
    id: string,
    project: Pick<ChatRecord, 'projectId' | 'projectName'>,
    title: string,
    ageMs: number,
    rows: Row[] = [],
    /** How long ago each row came; ten seconds apart unless given. */
    rowAgeMs = (at: number) => ageMs + (rows.length - 1 - at) * 10_000,
  ): ChatRecord {
    const createdAt = now - ageMs
    const messages = rows.map((row, at) => ({ ...row, createdAt: now - rowAgeMs(at) }))
    return { id, ...project, title, createdAt, updatedAt: createdAt, messages }
  }
  const emptyChat = (project = NOWHERE, ageMs = 0) => seed('c1', project, NEW_CHAT_TITLE, ageMs)

  switch (scenario) {
    case 'populated':
      return [
        seed('c3', SHOOTER, 'Map this place', 60_000, MAP_ROWS, (at) =>
          at === MAP_ROWS.length - 1 ? 55_000 : 90_000 - at * 418,
        ),
        seed('c2', SHOOTER, 'Fix wave spawn timer', 3_600_000, [
          { id: 'm1', role: 'user', text: 'Why does the wave timer sometimes reset to 0 in the middle of a night?' },
        ]),
        seed('c4', SHOOTER, 'Check sprint in Play', 38_000, SPRINT_ROWS, (at) => 50_000 - at * 923),
        emptyChat(NOWHERE, 2 * DAY_MS),
      ]
    case 'empty':
    case 'setup':
    case 'connecting':
      return [emptyChat()]
    case 'disconnected':
      return [
        seed('c2', SHOOTER, 'Wave timer follow-up', 90_000, WAVE_TIMER, (at) => 120_000 - at * 30_000),
        emptyChat(),
      ]
    case 'demo': {
      const place = { projectId: DEMO_PROJECT_KEY, projectName: demoPlace }
      if (demo === 'shopbug') return [seed('c1', place, 'Shop button layout', YESTERDAY_MS, SHOP_BUTTONS)]
      if (demo === 'arena') return [seed('c1', place, 'Spawn and lobby', YESTERDAY_MS, SPAWN)]
      if (demo !== 'launch6') return [emptyChat(place)]
      return [
        seed('c1', place, 'Spawn and lobby', YESTERDAY_MS, SPAWN),
        seed('c0', place, 'Coin pickups', 169_990_000, COINS),
      ]
    }
    default:
      return []
  }
}
