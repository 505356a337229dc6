import { afterAll, describe, expect, test } from 'vitest'
import { blenderPath, openBlender } from './blender-fixture.ts'

/** Python that measures the object `obj` in world space. A mesh that faces inward has a negative volume. */
const MEASURE = `
bpy.context.view_layer.update()
mesh = bmesh.new()
mesh.from_mesh(obj.data)
mesh.transform(obj.matrix_world)
axes = list(zip(*(vertex.co for vertex in mesh.verts)))
result = {
  "size": [round(max(axis) - min(axis), 2) for axis in axes],
  "volume": mesh.calc_volume(signed=True),
  "isClosed": all(edge.is_contiguous for edge in mesh.edges),
  "emptyFaces": sum(face.calc_area() < 1e-9 for face in mesh.faces),
  "uvs": len({uv.vector[:] for uv in obj.data.uv_layers.active.uv}),
}`

describe.skipIf(!blenderPath)('the helpers of agent code', () => {
  const { build, run, close } = openBlender()
  afterAll(close)

  test.each([
    ['rbox("S", (1, 2, 3))', [1, 2, 3], 6],
    ['rbox("S", (1, 2, 3), bevel=5, rot=(90, 0, 0))', [1, 3, 2], 4.9],
    ['sphere("S", (1, 2, 3), (5, 5, 5))', [2, 4, 6], 25],
    ['capsule("S", 1, 2, axis="x")', [4, 2, 2], 10.5],
    ['capsule("S", 1, 0, axis="Y")', [2, 2, 2], 4.2],
    ['cylinder("S", 1, 3, bevel=0.1)', [2, 2, 3], 9.4],
    ['cylinder("S", 1, 3, top_radius=0, bevel=0.1)', [2, 2, 3], 3.1],
    ['lathe("S", [(1, 0), (2, 1), (-1, 2)])', [4, 4, 2], 11.5],
    ['limb("S", (0, 0, 2), (0, 0, 0), 1)', [2, 2, 4], 10.5],
    ['tube("S", [(0, 0, 0), (2, 0, 0), (4, 0, 0)], 1, segments=12)', [4, 2, 2], 12.5],
    ['bevel(rbox("S", (2, 2, 2), bevel=0), 0.2)', [2, 2, 2], 7.8],
    ['join("S", [rbox("A", (1, 1, 1)), "A"], rbox("B", (1, 1, 1), (2, 0, 0)))', [3, 1, 1], 2],
  ])('%s is closed, faces outward and has its size', async (call, size, volume) => {
    const measured = await build(`obj = ${call}${MEASURE}`)
    expect(measured).toMatchObject({ size, isClosed: true, emptyFaces: 0 })
    expect(Math.abs(measured.volume / volume - 1)).toBeLessThan(0.1)
    expect(measured.uvs).toBeGreaterThan(3)
  })

  test.each([
    ['vfx_ring("S", 2, 1)', [5, 5, 0]],
    ['vfx_ring("S", 2, height=1, top_radius=3)', [6, 6, 1]],
    ['vfx_arc("S", 2, 1, sweep=180)', [4.09, 2.5, 0]],
    ['vfx_cone("S", 1, 3)', [2, 2, 3]],
    ['vfx_swirl("S", 1, 3, 1)', [2, 2, 4]],
    ['vfx_shell("S", 2, dome=True)', [4, 4, 2]],
  ])('%s has its size and two sides', async (call, size) => {
    const measured = await build(`obj = ${call}${MEASURE}`)
    measured.size.forEach((extent: number, axis: number) => void expect(extent).toBeCloseTo(size[axis] ?? 0, 1))
    expect(measured.volume).toBeCloseTo(0)
  })

  test.each([
    ['vfx_ring("S", 2, 1', '(0, 0, 1)'],
    ['vfx_ring("S", 2, height=1', 'face.center'],
    ['vfx_arc("S", 2, 1', '(0, 0, 1)'],
    ['vfx_cone("S", 1, 3', 'face.center'],
    ['vfx_swirl("S", 1, 3, 1', 'face.center'],
    ['vfx_shell("S", 2', 'face.center'],
  ])('%s, double_sided=False) shows its only side to the outside, or upward when it is flat', async (call, outside) => {
    const facing = `all(face.normal.dot(Vector(${outside})) > 0 for face in obj.data.polygons)`
    expect(await build(`obj = ${call}, double_sided=False)\nresult = ${facing}`)).toBe(true)
  })

  test.each([
    ['lathe("S", [(1, 0)])', 'lathe needs at least two (radius, height) points.'],
    ['limb("S", (1, 1, 1), (1, 1, 1), 1)', 'limb needs two different points.'],
    ['smooth("Nobody")', 'No such object: Nobody'],
    ['mat("Red", "red")', "A colour is a hex text such as '#c8783c', or an (r, g, b) tuple from 0 to 1; got 'red'."],
    ['flipbook("F", None, grid=3)', 'grid must be 2, 4 or 8 (Roblox flipbook layouts).'],
    ['flipbook("F", None, grid=8, frame_size=256)', 'The sheet would be 2048 px wide; Roblox allows 1024.'],
  ])('%s says what is wrong', async (call, message) => {
    await expect(build(call)).rejects.toThrow(`ValueError: ${message}`)
  })

  test('equal paint shares an image, and new paint never takes the image of another object', async () => {
    const images = await build(`
def painted(*colors):
    boxes = [paint(rbox("Box", (1, 1, 1)), color, size=8) for color in colors]
    return [box.active_material.node_tree.nodes.active.image for box in boxes]
painted("#f00", "#0f0")
for image in list(bpy.data.images): bpy.data.images.remove(image)
result = [(image.name, round(image.pixels[144]), round(image.pixels[146])) for image in painted("#f00", "#00f", "f00")]`)
    expect(images).toEqual([
      ['paint_2', 1, 0],
      ['paint_3', 0, 1],
      ['paint_2', 1, 0],
    ])
  })

  test('noise tiles and follows its hash, and a ramp interpolates between sorted stops', async () => {
    const { seams, corner, ramp } = await build(`
u, v = np.meshgrid(np.linspace(0, 1, 9), np.linspace(0, 1, 9))
fields = tex_noise(u, v, seed=99999), tex_cells(u, v, 3)
result = {
  "seams": [float(abs(f[0] - f[-1]).max() + abs(f[:, 0] - f[:, -1]).max()) for f in fields if f.std() > 0.05],
  "corner": float(tex_noise(0.25, 0.5, scale=4, octaves=1, seed=99999)),
  "ramp": tex_ramp(np.array([-1, 0.5]), [(0.75, (1, 1, 0, 0)), (0.25, (0, 1, 0))]).tolist(),
}`)
    let hash = (374761393 + 2 * 668265263 + 99999 * 144665 + 1) >>> 0
    hash = Math.imul(hash ^ (hash >>> 13), 1274126177)
    expect(corner).toBe(((hash ^ (hash >>> 16)) & 0xffffff) / 0xffffff)
    expect(seams).toEqual([0, 0])
    expect(ramp).toEqual([
      [0, 1, 0, 1],
      [0.5, 1, 0, 0.5],
    ])
  })

  test('flipbook frames run from the top left, and the spare cell stays transparent', async () => {
    const cells = await build(`
sheet = flipbook("F", lambda u, v, t: t, frames=3, grid=2, frame_size=8)
result = np.array(sheet.pixels).reshape(16, 16, 4)[::-8, ::8, ::3].round(1).reshape(4, 2).tolist()`)
    expect(cells).toEqual([
      [0, 1],
      [0.5, 1],
      [1, 1],
      [0, 0],
    ])
  })

  test('look draws a mirrored object from outside, with its scale', async () => {
    await build('cone = cylinder("Cone", 2, 2, top_radius=0, segments=8)')
    const { output } = await run('look("front", cols=16)')
    expect(String(output).replace(/^ *\S+$/gm, (line) => line.replace(/\S/g, '#'))).toBe(
      [
        'front view: 4.00 wide x 2.00 tall (1 column = 0.25 units, 1 row = 0.50)',
        '       ##',
        '     ######',
        '   ##########',
        ' ##############',
        '',
      ].join('\n'),
    )
    expect((await run('cone.scale.x = -1\nlook("front", cols=16)')).output).toBe(output)
  })
})
