import { access } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createQueue } from '../../../shared/queue.ts'
import { blenderPath, openBlender } from '../../blender/blender-fixture.ts'
import { describeModel, IMPORTED_RIGGED_MODEL, RIGGED_MODEL } from '../../blender/rigged-model-fixture.ts'
import { type BlenderContext, createBlenderRuntime } from '../../blender/runtime.ts'
import { stageClipChunkScripts, stageResetScript } from '../../blender/staging.ts'
import { openTestPlace } from '../../studio/studio-fixture.ts'
import type { ChatSurface, ToolServerContext } from '../tool-context.ts'
import { connectTools } from '../tool-fixture.ts'

const ROBOT = { name: 'Robot', position: [10, 5, 0], animations: true }
const BOX = 'rbox("Box", (2, 2, 2))'

describe.skipIf(!blenderPath)('the Blender tools', () => {
  const { session, dir, outputDir, build, close } = openBlender()
  afterAll(close)

  let place: Awaited<ReturnType<typeof openTestPlace>>
  let blender: BlenderContext
  /** Called with each chunk on its way to Studio. */
  let onChunk: (code: string) => unknown

  beforeEach(async () => {
    place = await openTestPlace()
    blender = { service: session, outputDir, uploadCache: new Map(), stagingQueue: createQueue() }
    onChunk = () => {}
  })
  afterEach(() => place.close())

  /** The tools of a run. Previews are left out unless `chat` is given: a render takes a second. */
  async function openTools(context: Partial<ToolServerContext> = {}) {
    const { client } = place
    const forWindow = (id: string): ReturnType<typeof client.forWindow> => ({
      ...client.forWindow(id),
      async call(name, input) {
        await onChunk(String(input.code))
        return client.forWindow(id).call(name, input)
      },
    })
    const request: typeof session.request = async (route, ...rest) =>
      route === '/screenshot' && !context.chat ? { ok: false } : session.request(route, ...rest)
    return connectTools(
      { ...client, forWindow },
      {
        caps: { blender: true },
        context: { windowId: place.studioId, blender: { ...blender, service: { request } }, ...context },
      },
    )
  }

  const read = async (code: string) => JSON.parse(await place.studio.run(code))
  const models = () =>
    read(
      'local all = {} for _, m in workspace:GetChildren() do if m:IsA("Model") then table.insert(all, m.Name) end end return all',
    )
  const setUploads = (uploads: string) => place.studio.windows[0]?.place.ask('backend', { uploads })

  test('a second import replaces the first, uploads nothing, and leaves a model of the user alone', async () => {
    await build(RIGGED_MODEL)
    await place.studio.run(
      'Instance.new("Folder", workspace).Name = "Props" Instance.new("Model", workspace.Props).Name = "Robot"',
    )
    const { ask } = await openTools()
    const first = await ask('blender_import', { ...ROBOT, parent_path: 'Workspace.Props' })
    expect(first.replace(/rbxassetid:\/\/\d+/g, 'ID').split('\n')).toEqual([
      'Imported 3 part(s), 956 triangles, as Model Workspace.Props.Robot, size 6 x 4 x 1 studs.',
      'Bottom centre at (10, 5, 0).',
      'Uploaded mesh assets (owned by the signed-in Studio user): Body=ID, LeftArm=ID, RightArm=ID.',
      'Uploaded texture images: Skin=ID, Rough=ID. They are applied as SurfaceAppearance maps.',
      'Rigged: 2 bones per MeshPart (skinned), with an AnimationController and Animator on the model.',
      expect.stringMatching(/^Animation "Wave" \(1s\) uploaded as ID; an Animation instance named "Wave"/),
    ])

    await setUploads('raises')
    place.studio.faults.quotedStrings = true
    expect(await ask('blender_import', { ...ROBOT, parent_path: 'workspace.Props' })).toBe(first)
    expect(await read('return #workspace.Props:GetChildren()')).toBe(2)
    expect(await read(describeModel('workspace.Props:GetChildren()[2]'))).toEqual(IMPORTED_RIGGED_MODEL)
    expect(await read('return shared.__orvaneImport == nil')).toBe(true)
  })

  test.each([
    ['refused', 'upload refused: Enum.CreateAssetResult.PermissionDenied: This account may not upload', 3],
    ['raises', 'upload refused: The asset server could not be reached', 3],
    ['slow', 'asset still processing, retry later', 1],
  ])('when uploads go "%s" the model serves for the session, and is saved later', async (uploads, reason, lines) => {
    await build(RIGGED_MODEL)
    await setUploads(uploads)
    const { ask } = await openTools()
    const answer = await ask('blender_import', ROBOT)
    expect(answer).toContain(
      `NOT SAVED WITH THE PLACE: Body, LeftArm, RightArm exist only in this Studio session (${reason})`,
    )
    expect(answer.match(/^NOT SAVED/gm)).toHaveLength(lines)
    expect(await read(describeModel('workspace.Robot'))).toEqual(IMPORTED_RIGGED_MODEL)

    await setUploads('accepted')
    expect(await ask('blender_import', ROBOT)).not.toContain('NOT SAVED')
  })

  test.each([
    ['imgData = {}', 'Error: Studio did not accept the import: busy'],
    ['entry = staging.imgData', 'Error: Staging texture Skin failed: busy'],
    ['CreateEditableImage', 'Error: Building texture Skin failed: busy'],
    ['staging.parts[2] =', 'Error: Staging LeftArm failed: busy'],
    ['CreateEditableMesh', 'Error: Building Body failed: busy'],
    ['staging.anims[1] =', 'Error: Staging animation Wave failed: busy'],
    ['WorldPivot', 'Error: Placing the model failed: busy'],
  ])('an import that fails at "%s" leaves the earlier one', async (marker, error) => {
    await build(BOX)
    const { ask } = await openTools()
    await ask('blender_import', ROBOT)
    await build(RIGGED_MODEL)
    onChunk = (code) => {
      if (code.includes(marker)) place.studio.faults.tools.execute_luau = { refuses: 'busy', times: 1 }
    }
    expect(await ask('blender_import', ROBOT)).toBe(error)
    expect(await read('return { workspace.Robot.Box.Name, shared.__orvaneImport == nil }')).toEqual(['Box', true])
  })

  test('a stopped run uploads and places nothing more', async () => {
    await build(BOX)
    const stop = new AbortController()
    onChunk = (code) => code.includes('entry["F"]') && stop.abort()
    const { ask } = await openTools({ signal: stop.signal })
    expect(await ask('blender_import', ROBOT)).toBe('Error: Building Box failed: The run was stopped.')
    expect([blender.uploadCache.size, await models(), await read('return shared.__orvaneImport == nil')]).toEqual([
      0,
      [],
      true,
    ])
  })

  test('imports of two runs at once give two correct models, whichever window is active', async () => {
    await build(`${BOX}\nsphere("Ball", 3)`)
    const other = await place.studio.openPlace({ name: 'Other' })
    onChunk = () => place.client.pinActiveStudio(other.id)
    await Promise.all(
      ['Box', 'Ball'].map(async (name) => (await openTools()).ask('blender_import', { name, objects: [name] })),
    )
    expect(await read(describeModel('workspace.Box'))).toMatchObject({ Box: { size: [2, 2, 2], inward: 0 } })
    expect(await read(describeModel('workspace.Ball'))).toMatchObject({ Ball: { size: [6, 6, 6], inward: 0 } })
    expect(await other.place.run('return workspace:FindFirstChildWhichIsA("MeshPart", true)')).toMatchObject({
      text: 'nil',
    })
  })

  test('a chat imports no model of another chat, unless it has made none itself', async () => {
    const runtime = createBlenderRuntime({
      userDataDir: dir,
      find: async () => ({ found: true, install: { path: '', version: '' } }),
      makeSession: () => session,
    })
    const open = async (chatId: string) => {
      const { ask } = await openTools({ blender: await runtime.ctx(chatId) })
      return {
        model: (code: string) =>
          ask('blender_run_python', { code: `bpy.ops.wm.read_factory_settings(use_empty=True)\n${code}` }),
        place: (name: string) => ask('blender_import', { name, position: [0, 0, 0] }),
      }
    }
    const [oak, rock, onlooker] = await Promise.all(['oak', 'rock', 'onlooker'].map(open))
    const REFUSED = /^Error: Another chat has run code in Blender since you did/

    await oak?.model('sphere("Crown", 2)')
    expect(await onlooker?.place('Found')).toContain('Imported 1 part(s)')
    // The import has to wait for this code, which runs first.
    const modelling = rock?.model(
      `import os, time\nopen(os.environ["ORVANE_BLENDER_OUTPUT"] + "/began", "w").close()\ntime.sleep(1)\nsphere("Rock", 1)`,
    )
    await vi.waitFor(() => access(join(outputDir, 'began')), 10_000)
    expect(await oak?.place('Oak')).toMatch(REFUSED)
    await modelling
    // The tools of a later run of the chat know it, too.
    expect(await (await open('oak')).place('Oak')).toMatch(REFUSED)
    expect(await rock?.place('Rock')).toContain('Imported 1 part(s)')
    await oak?.model('sphere("Crown", 2)')
    expect(await oak?.place('Oak')).toContain('Imported 1 part(s)')
    expect(await models()).toEqual(['Found', 'Rock', 'Oak'])

    await session.stop()
    await onlooker?.place('Found')
    expect(await oak?.place('Oak')).toMatch(/^Error: Nothing to export[\s\S]*restarted, so the earlier scene .* gone/)
    await rock?.model('sphere("Rock", 1)')
    expect(await oak?.place('Oak')).toMatch(REFUSED)
  })

  test('a model is turned about its position, or lands on the ground before the camera', async () => {
    await build('rbox("Small", (2, 2, 2)); rbox("Wide", (20, 2, 2), (10, 0, 1))')
    const { ask } = await openTools()
    const name = `A "long" name${'!'.repeat(60)}`
    await ask('blender_import', { name: 'Turned', position: [1, 5, 0], rotation_y: 90 })
    expect(await read(describeModel('workspace.Turned'))).toMatchObject({
      Small: { position: [1, 6, 5] },
      Wide: { position: [1, 7, -5] },
    })
    await place.studio.run(`
      local ground = Instance.new("Part", workspace)
      ground.Size, ground.Position = Vector3.new(10, 2, 10), Vector3.new(116, 2, 0)
      workspace.CurrentCamera.CFrame = CFrame.lookAt(Vector3.new(100, 20, 0), Vector3.new(110, 0, 0))`)
    await build(`paint(${BOX}, "#f00", size=8)`)
    // The second must not land on top of the first.
    for (const _ of ['first', 'second']) {
      const answer = await ask('blender_import', { name, animations: ['Wave'] })
      expect(answer).toContain('Bottom centre at (116, 3, 0).')
      expect(answer).toMatch(/Uploaded texture images.*\nWarnings: Animations were requested but the meshes are not/)
    }
    expect(await ask('blender_import', { name, parent_path: 'game."No".Where' })).toBe(
      'Error: Parent not found: game.No.Where',
    )
    expect(await models()).toEqual(['Turned', name])
  })

  test('the chat gets one picture of each state of the scene, and an image is uploaded once, in Edit mode', async () => {
    const labels: string[] = []
    const chat = { showScreenshot: async ({ label }) => void labels.push(label) } as ChatSurface
    const { ask, call } = await openTools({ chat })
    await build(BOX)
    expect(await ask('blender_screenshot', { objects: ['Box'], size: 128 })).toBe(
      '<image>\nBlender render, views: iso.',
    )
    await ask('blender_import', ROBOT)
    const code =
      'flipbook("Fire", lambda u, v, t: (1, t, 0, v), 4, 2, 100)\nrbox("Far", (1, 1, 1), (9, 0, 0))\nresult = 1 / 0'
    expect(await call('blender_run_python', { code })).toMatchObject({
      isError: true,
      content: [
        {
          text: expect.stringMatching(
            /^flipbook Fire.*\n\nError:\nTrace[\s\S]*zero\n\nScene meshes:\nBox.*\nFar.*\n\nNotes:\n- Not/,
          ),
        },
      ],
    })
    await ask('blender_import', ROBOT)

    await place.studio.windows[0]?.place.start()
    const first = await ask('blender_upload_image', { image: 'Fire', name: 'Flames' })
    expect(first).toMatch(/^Image "Fire" 200x200: rbxassetid:\/\/\d+ \(owned .*\n\n\(Play was running/)
    expect(await ask('blender_upload_image', { image: 'Fire' })).toBe(
      first.split('\n')[0]?.replace(':', ' (already uploaded):'),
    )
    expect(labels).toEqual(['Box', 'Robot', 'Flames', 'Fire'])
  })

  test('a clip text that is cut just before a line feed arrives unchanged', async () => {
    const frames = [
      { t: 0, poses: [[10, ...Array(23_998).fill(1)]] },
      { t: 1, poses: [[2]] },
    ]
    const chunks = stageClipChunkScripts(0, { name: 'Long', length: 1, loop: false, frames })
    const lengths = []
    for (const chunk of [stageResetScript(), ...chunks]) lengths.push(await place.studio.run(chunk))
    expect(lengths).toEqual(['ok', '48000', '48004'])
    expect(await place.studio.run('return string.sub(shared.__orvaneImport.anims[1].D, -6)')).toBe(',1\n1|2')
  })
})
