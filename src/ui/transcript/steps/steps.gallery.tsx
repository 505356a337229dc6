/*
 * Sample turns for viewing the transcript steps in the gallery, from finished work to calls that
 * still run. The constants hold log rows that several cards reuse, and each card hands a flat list
 * to one small component, which parts off the subagent rows before drawing. Cards of running work
 * copy their rows with a recent time, so the shared constants keep their own.
 */
import type { GalleryArea } from '../../gallery/area.ts'
import { call, failure, result, row, thought } from '../../testing/log-rows-fixture.ts'
import type { LogEntry } from '../log-entry.ts'
import { PLANNING } from './live-status.ts'
import { partitionByParent } from './step-model.ts'
import { TranscriptSteps } from './transcript-steps.tsx'

/**
 * Gives a call and its result as a pair to be spread into a list, since a result has to follow its
 * call to be matched with it.
 */
const read = (target_file: string) => [
  call('script_read', { target_file: `game.ServerScriptService.${target_file}` }),
  result(),
]

/**
 * The numbers agree with the texts: the old string has two lines and the new one four, hence
 * +4/-2. Keep them in step when changing either.
 */
const edit = [
  call('edit_script', {
    target_file: 'game.ServerScriptService.Doors.DoorController',
    edits: [
      {
        old_string: 'door.Touched:Connect(open)\ntask.wait(1)',
        new_string:
          '-- Whoever stands in the way is let through first.\ndoor.Touched:Connect(function(hit)\n  open(hit.Position)\nend)',
      },
    ],
  }),
  result('Applied 1 edit (+4/-2)', { diffStat: { added: 4, removed: 2 } }),
]

/**
 * Stands in three cards with a different end each time: a result, a refusal and none yet.
 * buildActionOp caches by call but also compares the result, so one card's op is not reused for
 * another's result.
 */
const luau = call('execute_luau', {
  description: 'Anchor every door',
  code: 'for _, door in workspace.Doors:GetChildren() do\n  door.Anchored = true\nend\nreturn #workspace.Doors:GetChildren()',
})

/**
 * buildActionOp reads the duration, the errors and the failure out of this text, so its wording
 * and line breaks matter.
 */
const playtest = `Verification: FAILED (1 passed, 1 failed).
playtest (12s, your harness script threw):
[SERVER] Door opened
ServerScriptService.Doors.DoorController:14: attempt to index nil with 'Position'
Harness scripts removed.`

const agent = call('Agent', { description: 'map every door in the place' })
/**
 * The parent id ties these calls to the agent's call. partitionByParent would leave them at the
 * top level if that id were empty.
 */
const inAgent = [
  call('glob', { pattern: '**/Door*' }),
  call('script_read', { target_file: 'game.Workspace.Vault.Lock' }),
].map((one) => ({ ...one, parentToolUseId: agent.toolUseId }))

/**
 * The order matters. The agent's result comes after the inner calls and meets its own call only
 * once those are parted off, 75 seconds after the call by its time. The failed create_instance is
 * last, so no later call can count as its retry and hide it.
 */
const settled = [
  thought('The door swings into the player.\n\nThe hinge sits in the middle, so I have to move the **pivot** first.'),
  ...read('Doors.DoorController'),
  ...read('Doors.Sounds'),
  call('script_grep', { query: 'Touched' }),
  result(),
  row('assistant', 'The controller opens the door towards whoever touches it. I turn that around.'),
  ...edit,
  luau,
  result('7'),
  call('playtest'),
  result(playtest),
  row('compaction', 'auto'),
  ...read('Doors.DoorController'),
  agent,
  ...inAgent,
  { ...result('Seven doors.', { toolUseId: agent.toolUseId }), createdAt: agent.createdAt + 75_000 },
  call('create_instance', { name: 'Creak' }),
  failure('Workspace.Lobby is gone'),
]

/**
 * Taken once when the module loads, so the running cards count back from the same moment.
 */
const now = Date.now()
/**
 * Copies keep their ids, so subagent rows still find their parent. All rows of a list get one
 * time, such as 65 seconds ago for the agent and its calls.
 */
const justNow = (rows: LogEntry[], agoMs = 3000) => rows.map((one) => ({ ...one, createdAt: now - agoMs }))

/**
 * The elements below are created once, so a redraw passes the same list and partitionByParent
 * returns its cached partition.
 */
const Steps = ({ rows, generating = false }: { rows: LogEntry[]; generating?: boolean }) => {
  const { topLevel, childrenByParent } = partitionByParent(rows)
  return (
    <TranscriptSteps
      entries={topLevel}
      childrenByParent={childrenByParent}
      generating={generating}
      waitingLive={PLANNING}
    />
  )
}

/**
 * In the card of every kind, the pairs mix strings and objects, so String(tool) is needed to
 * satisfy the type of call. Among the failures, the first edit of Door.Open stays visible although
 * the same edit comes again, because a refusal by the user does not count as a failed attempt. In
 * the last card the read has its result, so no call is pending while the turn goes on.
 */
export const area: GalleryArea = {
  title: 'Steps',
  cards: {
    'Settled work': <Steps rows={settled} />,
    'Every kind of call': (
      <Steps
        rows={[
          ['game_tree', {}],
          ['execute_luau', { code: 'print(1)' }],
          ['docs_read', { url: 'https://docs/Part.md' }],
          ['execute_luau', {}],
          ['update_instance', { path: 'Workspace.Door' }],
          ['insert_asset', { asset_name: 'Oak tree' }],
          ['memory_write', { name: 'doors', notes: 'Doors open away from the player.' }],
          ['visual_check', { label: 'the shop' }],
          ['share_ui_screenshot', { label: 'The shop' }],
          ['get_studio_state', {}],
          ['enter_plan_mode', {}],
        ].flatMap(([tool, input]) => [
          call(String(tool), input),
          result('ok', tool === 'visual_check' ? { seenImages: [{ id: 'mock-seen-1', mimeType: 'image/png' }] } : {}),
        ])}
      />
    ),
    'Assets and answers': (
      <Steps
        rows={[
          call('search_asset', { query: 'laser gun' }),
          result('{"results": [{"id": 8640678553}, {"id": 6880366374}]}'),
          call('ask_question', {
            questions: [
              {
                id: 'side',
                prompt: 'Which way should the doors open?',
                options: [
                  { id: 'in', label: 'Inwards' },
                  { id: 'out', label: 'Outwards' },
                ],
              },
            ],
          }),
          result('User questions responses:\nQuestion side: Selected option(s) out'),
          call('insert_asset', { asset_name: 'Gun pack', asset_id: 17816099816 }),
          result(),
        ]}
      />
    ),
    'Turned down and failed': (
      <Steps
        rows={[
          luau,
          failure('Rejected by user'),
          call('edit_script', { target_file: 'game.Workspace.Door.Open' }),
          failure('Rejected by user: keep the sound'),
          call('execute_luau', { code: 'return nil + 1' }),
          failure('Studio disconnected'),
          call('edit_script', { target_file: 'game.Workspace.Door.Open' }),
          failure('old_string not found'),
        ]}
      />
    ),
    'A running call': <Steps generating rows={[...read('Main'), ...justNow([luau], 9000)]} />,
    'Calls side by side': (
      <Steps
        generating
        rows={justNow([
          call('script_read', { target_file: 'game.A' }),
          call('glob', { pattern: '**/Door*' }),
          call('game_tree'),
        ])}
      />
    ),
    'A subagent at work': <Steps generating rows={justNow([agent, ...inAgent], 65_000)} />,
    Planning: <Steps generating rows={[...read('Main')]} />,
  },
}
