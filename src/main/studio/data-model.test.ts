import { expect, test } from 'vitest'
import { resolveImageIds } from '../assets/image-ids.ts'
import { collectManifest } from '../tools/place/manifest.ts'
import { connectTools } from '../tools/tool-fixture.ts'
import { RUN_STOPPED_NO_CHANGE } from './data-model.ts'
import { rollbackAppliedEdit } from './script-undo.ts'
import { scriptedStudio } from './scripted-studio-fixture.ts'

const TREE = [
  { fullPath: 'ServerScriptService.Main', className: 'Script' },
  { fullPath: 'Players.Ann.PlayerGui.Menu', className: 'LocalScript' },
]

/** Locks the saved place while the game runs. */
async function playingStudio(onCall = (_tool: string, _code: unknown) => {}) {
  let isPlaying = true
  const studio = await scriptedStudio((tool, { datamodel_type, is_start, code }) => {
    onCall(tool, code)
    if (tool === 'list_roblox_studios') return '{"studios":[{"id":"w1","name":"Obby","active":true}]}'
    if (tool === 'get_studio_state') {
      return isPlaying
        ? '- Current Studio Mode: Play\n- Available DataModels: Client, Server\n- Focused DataModel in the viewport: Client'
        : '- Current Studio Mode: Edit\n- Available DataModels: Edit\n- Focused DataModel in the viewport: Edit'
    }
    if (tool === 'set_active_studio') return 'ok'
    if (tool === 'script_read') return isPlaying ? { error: 'Script not found' } : 'print()'
    if (tool === 'start_stop_play') {
      isPlaying = is_start === true
      return 'Game Stopped'
    }
    if (isPlaying === (datamodel_type === 'Edit')) return { error: `${datamodel_type} datamodel is not available` }
    if (String(code).includes('Locked')) return { error: 'locked' }
    if (tool === 'search_game_tree') return JSON.stringify(TREE)
    return String(code).includes('GetChildren()') ? '' : '7\trbxassetid://8'
  })
  return { studio, isPlaying: () => isPlaying }
}

type Playing = Awaited<ReturnType<typeof playingStudio>>['studio']

test.each<[string, boolean, (studio: Playing) => Promise<unknown>, unknown]>([
  [
    'an instance tool',
    false,
    async (studio) => (await connectTools(studio)).ask('delete_instance', { description: 'a', path: 'Workspace.Door' }),
    expect.stringContaining('(Play was running, so it was stopped first'),
  ],
  [
    'an instance tool that fails',
    false,
    async (studio) =>
      (await connectTools(studio)).ask('delete_instance', { description: 'a', path: 'Workspace.Locked' }),
    expect.stringMatching(/^Error \(isError\): locked\n\(Play was running, so it was stopped first/),
  ],
  [
    'the undo of a created script',
    false,
    (studio) =>
      rollbackAppliedEdit(studio, { kind: 'create', targetFile: 'a', source: 'print()', className: 'Script' }),
    { ok: true },
  ],
  ['a search for pictures', true, (studio) => resolveImageIds(studio, ['7']), { ok: true }],
  [
    'a look at the whole place',
    true,
    collectManifest,
    { manifest: { datamodelType: 'Server', scripts: [{ path: 'game.ServerScriptService.Main' }] } },
  ],
])('while the saved place is locked, %s works (Play goes on: %s)', async (_, goesOn, use, result) => {
  const { studio, isPlaying } = await playingStudio()
  expect({ result: await use(studio) }).toMatchObject({ result })
  expect(isPlaying()).toBe(goesOn)
})

test.each([
  ['delete_instance', { path: 'Workspace.Door' }, 'start_stop_play'],
  ['insert_asset', { asset_id: '7' }, 'start_stop_play'],
  ['generate_material', { material_id: 'Rust', base_material: 'Metal' }, 'start_stop_play'],
  // The user may have started the game that runs.
  ['delete_instance', { path: 'Workspace.Door' }, 'get_studio_state'],
  ['execute_luau', { code: 'workspace.Door.Parent = nil' }, 'get_studio_state'],
])('%s with %j changes nothing when its run is stopped during the %s before it', async (tool, input, duringCall) => {
  const run = new AbortController()
  const calls: string[] = []
  const { studio, isPlaying } = await playingStudio((called, code) => {
    calls.push(`${called} ${code}`)
    if (called === duringCall) run.abort()
  })
  const { ask } = await connectTools(studio, { context: { signal: run.signal, windowId: 'w1' } })
  expect(await ask(tool, { description: 'a', ...input })).toContain(RUN_STOPPED_NO_CHANGE)
  expect(calls.join()).not.toMatch(/Door|insert_asset|generate_material/)
  expect(isPlaying()).toBe(duringCall === 'get_studio_state')
})
