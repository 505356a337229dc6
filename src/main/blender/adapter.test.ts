import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { postToAdapter } from './adapter-http.ts'
import { blenderPath, openBlender } from './blender-fixture.ts'

describe.skipIf(!blenderPath)('the adapter', () => {
  const { home, dir, outputDir, session, run, begun, build, evaluate, close } = openBlender()

  beforeAll(async () => {
    vi.stubEnv('ANTHROPIC_AUTH_TOKEN', 'the-model-key')
    await session.start()
    vi.unstubAllEnvs()
    for (const folder of [join(home, '.ssh'), join(dir, 'install')]) {
      mkdirSync(folder)
      writeFileSync(join(folder, 'file'), 'text')
    }
  })
  afterAll(close)

  test('serves only its own session, and shows agent code no secrets', async () => {
    const { port = 0 } = await session.start()
    expect(await postToAdapter({ port, token: 'wrông' }, '/run', {})).toEqual({ ok: false, error: 'unauthorized' })
    expect(await session.request('/other')).toEqual({ ok: false, error: 'Unknown route /other' })
    const { output } = await run('import os; print(dict(os.environ))')
    expect(output).toContain('ORVANE_BLENDER_OUTPUT')
    expect(output).not.toMatch(/the-model-key|ORVANE_BLENDER_TOKEN/)
  })

  test('a run reports its output, its result and the line that failed, and keeps its variables', async () => {
    const reset = 'bpy.ops.wm.read_factory_settings(use_empty=True)'
    expect(await run(`${reset}\nkept = 2\nprint("a")\nresult = "b"\nraise SystemExit(kept)`)).toMatchObject({
      ok: false,
      output: 'a\n',
      result: "'b'",
      error: expect.stringMatching(/^Traceback.*\n {2}File "<orvane>", line 5.*\n +raise SystemExit\(kept\)\n/),
    })
    const next = await run('print("x" * 9999 + "y" * 10001, kept)')
    expect(next).not.toHaveProperty('result')
    expect(next.output).toBe(`${'x'.repeat(9999)}y\n...[output truncated]...\n${'y'.repeat(7997)} 2\n`)
  })

  test('a chat whose code was stopped still hears later that another one has changed the scene', async () => {
    const runAs = (chat: string, code: string, signal?: AbortSignal) =>
      session.request('/run', { code, chat, has_modelled: true }, 60, signal)
    const errorOf = async (chat: string) => (await session.request('/export', { chat })).error
    await runAs('oak', 'rbox("Oak", (1, 1, 1))')
    await runAs('rock', 'rbox("Rock", (1, 1, 1))')
    const stop = new AbortController()
    const stopped = runAs(
      'oak',
      'import os\nopen(os.environ["ORVANE_BLENDER_OUTPUT"] + "/began", "w")\nwhile True: pass',
      stop.signal,
    )
    await begun()
    stop.abort()
    rmSync(join(outputDir, 'began'))
    await stopped
    for (const chat of ['oak', 'rock']) expect(await errorOf(chat)).toMatch(/^Another chat has run code/)
    expect((await runAs('oak', '')).notes).toContainEqual(expect.stringMatching(/^Another chat has changed the scene/))
    expect(await errorOf('oak')).toBeUndefined()
  })

  test('the summary has the sizes after a scale and a modifier, and in edit mode', async () => {
    await build('box = rbox("Box", (1, 2, 3), material=mat("Red", "f00"), bevel=0)')
    const { scene } = await run('box.scale.z = 2\nbox.modifiers.new("Row", "ARRAY").count = 3')
    expect(scene).toEqual(['Box: 3 x 2 x 6 (X,Y,Z), 12 tris, materials Red'])
    const edited = await run(`
bpy.context.view_layer.objects.active = box
bpy.ops.object.mode_set(mode="EDIT")
bpy.ops.mesh.select_all(action="SELECT")
bpy.ops.mesh.subdivide()
bpy.ops.transform.resize(value=(2, 2, 2))
bpy.context.view_layer.objects.active = None`)
    expect(edited.scene).toEqual(['Box: 6 x 4 x 12 (X,Y,Z), 48 tris, materials Red'])
  })

  test('the summary measures along the axes of the world, and goes on after an object was removed', async () => {
    const { ok, scene } = await run(`
bpy.ops.wm.read_factory_settings(use_empty=True)
cylinder("Axle", 1, 8, rot=(0, 90, 0))
cylinder("Wheel", 2, 1, segments=64, rot=(0, 0, 45))
cutter = rbox("Cutter", (1, 1, 1))
bpy.context.view_layer.update()
bpy.data.objects.remove(cutter)
look("front", objects=["Axle"])`)
    expect({ ok, scene }).toEqual({
      ok: true,
      scene: [expect.stringMatching(/^Axle: 8 x 2 x 2 /), expect.stringMatching(/^Wheel: 4 x 4 x 1 /)],
    })
  })

  test.each([
    ['for x in range(5): rbox("B", (1, 1, 1), (x, 0, 0), bevel=0)', /^5 of 5 parts are plain 12-triangle boxes/],
    ['rbox("A", (1, 1, 1)); rbox("B", (1, 1, 1), (3, 0, 0))', /^Not touching .*: A \(2\.00 away\), B \(2\.00 away\)\./],
    ['sphere("Bead", 0.1)', /^The whole model is under 0\.3 units/],
    ['sphere("Dense", 1, segments=110, rings=100)', /^Over the 20,000 triangle cap for one mesh: Dense\./],
  ])('the scene notes warn about %s', async (code, note) => {
    await build(code)
    expect((await run('')).notes).toEqual([expect.stringMatching(note)])
  })

  describe('sandbox', () => {
    const PRELUDE = `import os, shutil, socket, subprocess, sys, tempfile
HOME, WORK, OUT = ${[home, dir, outputDir].map((path) => JSON.stringify(path)).join(', ')}\n`
    const WRITING = `writing outside ${outputDir} (save exports and .blend files there).`
    const CHANGING = `changing files outside ${outputDir}.`

    test.each([
      ['subprocess.run(["true"])', 'subprocess.Popen (no launching programs or network access).'],
      ['socket.socket(type=socket.SOCK_DGRAM).sendto(b"x", ("127.0.0.1", 9))', 'socket.sendto (no launching'],
      ['sys.audit("os.startfile", "calc.exe", None)', 'os.startfile (no launching'],
      ['open(HOME + "/notes.txt", "w")', WRITING],
      ['os.open(HOME + "/notes.txt", os.O_WRONLY | os.O_CREAT)', WRITING],
      ['open(OUT + "/../install/file", "r+")', WRITING],
      ['shutil.rmtree(WORK + "/install")', CHANGING],
      ['os.remove("file", dir_fd=os.open(WORK + "/install", os.O_RDONLY))', CHANGING],
      ['open(HOME + "/.ssh/file")', 'reading a hidden or system folder in your home directory.'],
    ])('refuses %s', async (code, refusal) => {
      expect((await run(PRELUDE + code)).error).toContain(
        `PermissionError: Blocked in Orvane's Blender sandbox: ${refusal}`,
      )
    })

    test('allows work in the output folder, and temporary files also after a factory reset', async () => {
      await build(`${PRELUDE}
os.makedirs(OUT + "/a/b")
open(OUT + "/a/b/c", "w").write(open(WORK + "/install/file").read())
shutil.rmtree(OUT + "/a")
tempfile.mkstemp()
bpy.ops.wm.save_as_mainfile(filepath=OUT + "/model.blend")`)
      expect(readdirSync(outputDir)).toEqual(['model.blend'])
    })
  })

  describe('screenshots', () => {
    const STATE = `s = bpy.context.scene
result = [s.render.engine, s.render.filepath, s.render.resolution_x, s.view_settings.view_transform, str(s.camera),
  [(o.name, o.hide_render) for o in bpy.data.objects], len(bpy.data.cameras), bpy.data.materials["Red"].diffuse_color[:],
  s.render.image_settings.file_format, s.render.image_settings.color_mode]`

    test('tile the views of the chosen objects over grey, the right way up, and leave the scene as it was', async () => {
      await build(`
rbox("Top", (400, 400, 200), (0, 0, 100), mat("Red", "#f00"))
paint(rbox("Bottom", (400, 400, 200), (0, 0, -100)), "#00f")
sphere("Wrapper", 350, material=mat("Green", "#0f0"))
bpy.data.materials["Red"].diffuse_color = (1, 1, 1, 1)
output = bpy.context.scene.render.image_settings
if hasattr(output, "media_type"): output.media_type = "VIDEO"
output.file_format = "FFMPEG"
output.color_mode = "BW"`)
      const before = await evaluate(STATE)
      const views = ['front', 'top', 'left']
      const reply = await session.request('/screenshot', { views, size: 100, objects: ['Top', 'Bottom'] })
      expect(reply).toMatchObject({ ok: true, width: 256, height: 256, views })
      const pixels = await sharp(Buffer.from(String(reply.png_base64), 'base64'))
        .raw()
        .toBuffer()
      const at = (x: number, y: number) => [...pixels.subarray((y * 256 + x) * 4).subarray(0, 4)]
      const hue = ([r = 0, g = 0, b = 0]: number[]) => (r > g + 40 ? 'red' : b > g + 40 ? 'blue' : 'other')
      expect([at(64, 40), at(64, 90), at(192, 64), at(64, 218)].map(hue)).toEqual(['red', 'blue', 'red', 'blue'])
      for (const background of [at(1, 1), at(192, 192)]) expect(background).toEqual([230, 230, 230, 255])
      expect(await evaluate(STATE)).toEqual(before)
    })

    test('show faces from their front only, also those of a mirrored object', async () => {
      await build(`
bpy.ops.mesh.primitive_plane_add(location=(-2, 0, 0), rotation=(math.radians(-90), 0, 0))
bpy.context.object.data.materials.append(mat("Red", "#f00"))
rbox("Mirrored", (2, 2, 2), (2, 0, 0), mat("Red", "#f00")).scale = (-1, 1, 1)`)
      const isRed = async (view: string) => {
        const reply = await session.request('/screenshot', { views: [view], size: 128 })
        const pixels = await sharp(Buffer.from(String(reply.png_base64), 'base64'))
          .raw()
          .toBuffer()
        return [32, 96].map((x) => (pixels[(64 * 128 + x) * 4 + 1] ?? 0) < 100)
      }
      expect(await isRed('front')).toEqual([true, true])
      expect(await isRed('back')).toEqual([false, true])
    })

    test.each([
      [{ views: ['side'] }, "Unknown view 'side'. Use: front, back, right, left, top, iso"],
      [{ objects: ['Box', 'A', 'B'] }, 'ValueError: No such object(s): A, B'],
    ])('refuse %j', async (request, error) => {
      await build('rbox("Box", (1, 1, 1))')
      expect(await session.request('/screenshot', request)).toEqual({ ok: false, error })
    })
  })

  test.each(['sRGB', 'Non-Color'])('a picture of 16 bits is as bright as its file, read as %s', async (space) => {
    const background = { r: 128, g: 64, b: 255, alpha: 0.5 }
    const file = join(outputDir, 'deep.png')
    await sharp({ create: { width: 2, height: 2, channels: 4, background } })
      .toColourspace('rgb16')
      .png()
      .toFile(file)
    await build(`
image = bpy.data.images.load(${JSON.stringify(file)})
assert image.is_float
image.colorspace_settings.name = "${space}"`)
    const { b64 } = await session.request('/image', { name: 'deep.png' })
    const pixel = [...Buffer.from(String(b64), 'base64').subarray(0, 4)]
    // Blender 5 keeps fewer digits.
    for (const [channel, value] of [128, 64, 255, 128].entries()) expect(pixel[channel]).toBeCloseTo(value, -1)
  })

  test('an image that was never packed is scaled with its present pixels, top row first', async () => {
    await build(`
pixels = np.zeros((16, 64, 4), dtype=np.float32) + (0, 0, 1, 1)
pixels[8:] = (1, 0, 0, 1)
bpy.data.images.new("Flag", 64, 16).pixels.foreach_set(pixels.astype(np.float32).ravel())`)
    const reply = await session.request('/image', { name: 'Flag', size: 16, channels: 3 })
    expect(reply).toMatchObject({ w: 16, h: 4, ch: 3 })
    const bytes = [...Buffer.from(String(reply.b64), 'base64')]
    expect([bytes.slice(0, 3), bytes.slice(-3)]).toEqual([
      [255, 0, 0],
      [0, 0, 255],
    ])
    expect((await session.request('/image', { name: 'Other' })).error).toBe("No such image: 'Other'. Images: Flag")
  })
})
