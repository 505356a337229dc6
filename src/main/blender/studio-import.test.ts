import { afterAll, beforeAll, expect, test } from 'vitest'
import { createChance } from '../../shared/chance-fixture.ts'
import { createQueue } from '../../shared/queue.ts'
import { openTestPlace } from '../studio/studio-fixture.ts'
import type { BlenderPart } from './export-format.ts'
import { importModel } from './studio-import.ts'

type Vector = [x: number, y: number, z: number]

/** A box as Blender exports it, in Roblox's space. With `isRigged` it hangs on a bone. */
function box(name: string, [x, y, z]: Vector, size: Vector, isRigged: boolean): BlenderPart {
  const [width, height, depth] = size.map((length) => length / 2) as Vector
  const corners = [-1, 1].flatMap((right) =>
    [-1, 1].flatMap((up) => [-1, 1].map((back) => [right * width, up * height, back * depth])),
  )
  const rig: Partial<BlenderPart> = {
    bones: [{ name: 'Root', parent: -1, cf: [-x, -y, -z, 0, 0, 0, 1] }],
    skin: corners.map(() => [[0, 1]]),
  }
  return {
    name,
    object: name,
    color: [200, 100, 0],
    triangles: 1,
    center: [x, y, z],
    size,
    positions: corners,
    uvs: [[0, 0]],
    normals: [[0, 1, 0]],
    faces: [[0, 3, 5].map((corner) => [corner, 0, 0])],
    transparency: 0,
    robloxMaterial: null,
    ...(isRigged && rig),
  }
}

let place: Awaited<ReturnType<typeof openTestPlace>>
beforeAll(async () => {
  place = await openTestPlace()
})
afterAll(() => place.close())

const read = async (code: string) => JSON.parse(await place.studio.run(code))

function openImport() {
  const target = {
    uploadCache: new Map<string, string>(),
    stagingQueue: createQueue(),
    signal: new AbortController().signal,
    ensureEditMode: async () => '',
    runLuau: (code: string) =>
      place.client.forWindow(place.studioId).call('execute_luau', { code, datamodel_type: 'Edit' }),
  }
  return async (parts: BlenderPart[], position?: Vector, name = 'Tower') => {
    const where = { name, parentPath: 'Workspace', scale: 1, position }
    const imported = await importModel(target, { parts, triangles: parts.length, warnings: [] }, where)
    if (!imported.ok) throw new Error(imported.error)
    return imported.placement
  }
}

test.each([
  ['renamed it', 'tower.Name = "Villa"', ['Villa']],
  ['renamed it and put it into another import', 'tower.Name, tower.Parent = "Villa", other', ['Other.Villa']],
  ['ungrouped it', 'ungroup(tower)', ['Group.Body', 'Group.Roof']],
  [
    'ungrouped it and many copies, and renamed one',
    'for _ = 1, 9 do ungroup(tower:Clone()) end ungroup(tower:Clone(), workspace) tower.Name = "Villa"',
    ['Villa', 'Group.Body', 'Group.Roof', 'Body', 'Roof'],
  ],
  ['put only a part of it into another import', 'tower.Roof.Parent = other tower:Destroy()', []],
  ['renamed a copy', 'local copy = tower:Clone() copy.Name, copy.Parent = "Villa", workspace', undefined],
  ['grouped it and renamed the group', 'tower.Parent, group.Name = group, "Villa"', undefined],
])('an import tells what is left of an earlier one only if it renews none: the user has %s', async (_, edit, left) => {
  const importTower = openImport()
  const parts = [box('Body', [0, 2, 0], [6, 4, 6], false), box('Roof', [0, 4.5, 0], [8, 1, 8], false)]
  await place.studio.run('workspace:ClearAllChildren()')
  await importTower(parts, [50, 0, 0], 'Other')
  await importTower(parts, [0, 0, 0])
  await place.studio.run(`
    local tower, other, group = workspace.Tower, workspace.Other, Instance.new("Model", workspace)
    group.Name = "Group"
    local function ungroup(model, parent)
      for _, part in model:GetChildren() do part.Parent = parent or group end
      model:Destroy()
    end
    ${edit}`)
  const { remains, changes } = await importTower(parts, [0, 0, 0])
  expect(remains).toEqual((left ?? []).map((path) => `Workspace.${path}`))
  expect(changes !== undefined).toBe(left === undefined)
  expect(await importTower(parts, [0, 0, 0])).toMatchObject({ remains: [], changes: {} })
})

test.each([
  { one: 'is flat', edit: '', lamp: [1, 0, 1] as Vector, expected: [2, 0, 2] },
  { one: 'was resized by itself', edit: 'tower.Lamp.Size *= 3', expected: [6, 6, 6] },
  { one: 'was resized to what it was', edit: 'tower.Lamp.Size /= 2', expected: [1, 1, 1] },
  { one: 'was stretched', edit: 'tower.Lamp.Size *= Vector3.new(1, 5, 1)', expected: [2, 10, 2] },
  {
    one: 'was stretched, one of two',
    edit: 'tower.Lamp.Size *= Vector3.new(1, 5, 1) tower.Roof:Destroy()',
    expected: [2, 10, 2],
  },
])('a model that was resized with its group keeps its size, although a part $one', async ({ edit, lamp, expected }) => {
  const importTower = openImport()
  const partsOf = (height: number) => [
    box('Body', [0, height / 2, 0], [6, height, 6], false),
    box('Lamp', [0, height + 2, 0], lamp ?? [1, 1, 1], false),
    box('Roof', [0, height + 0.5, 0], [8, 1, 8], false),
  ]
  await place.studio.run('workspace:ClearAllChildren()')
  await importTower(partsOf(4), [0, 0, 0])
  await place.studio.run(`
    local tower, group = workspace.Tower, Instance.new("Model", workspace)
    tower.Parent = group
    group:ScaleTo(2)
    ${edit}`)
  await importTower([...partsOf(6), box('Step', [0, 0.5, 5], [2, 1, 2], false)], [0, 0, 0])
  const sizes = await read(`
    local sizes = {}
    for _, part in workspace.Model.Tower:GetChildren() do
      sizes[part.Name] = { math.round(part.Size.X), math.round(part.Size.Y), math.round(part.Size.Z) }
    end
    return sizes`)
  expect(sizes).toMatchObject({ Body: [12, 12, 12], Step: [4, 2, 4], Lamp: expected })
})

test('a part that would be too long in a resized model is refused, and the place stays as it was', async () => {
  const importTower = openImport()
  const towerOf = (length: number, height: number) => [
    box('Bridge', [0, 0.5, 0], [length, 1, 4], false),
    box('Tower', [0, height / 2 + 1, 0], [4, height, 4], false),
  ]
  const tree = () =>
    read(`
      local found = {}
      for _, instance in game:GetDescendants() do
        local place = if instance:IsA("BasePart") then \`{instance.CFrame} {instance.Size}\` else ""
        table.insert(found, \`{instance:GetFullName()} {place} {instance:GetAttribute("OrvaneBlenderImport")}\`)
      end
      return found`)
  await place.studio.run('workspace:ClearAllChildren()')
  await importTower(towerOf(500, 4), [0, 0, 0])
  // This cuts off the bridge itself, but other changes still go through.
  await place.studio.run('workspace.Tower:ScaleTo(5)')
  await importTower(towerOf(500, 6), [0, 0, 0])
  const before = await tree()
  await expect(importTower(towerOf(501, 8), [50, 0, 0])).rejects.toThrow(
    /^Bridge is too long: 2505 studs .* the model in the place is 5 times as large as in Blender/,
  )
  expect(await tree()).toEqual(before)
  await importTower(towerOf(409, 8), [0, 0, 0])
  expect(await read('return { workspace.Tower.Bridge.Size.X, workspace.Tower.Tower.Size.Y }')).toEqual([2045, 40])
})

const { IMPORT_SEED = 1, IMPORT_SEQUENCES = 5 } = process.env

/**
 * A tower in Blender, and what its user does to it in Studio. The user has put three parts into the model: a hat that is
 * welded to the tower, a root that holds the tower by a motor, and a door on a hinge.
 */
async function renewAtRandom(seed: number, reach: number) {
  const chance = createChance(seed)
  const isRigged = seed % 2 === 1
  const importTower = openImport()
  const anywhere = (): Vector => [
    chance.between(-reach, reach),
    chance.between(0, reach / 10),
    chance.between(-reach, reach),
  ]
  const trace = [`seed ${seed}, within ${reach} studs, ${isRigged ? 'rigged' : 'plain'}`]

  let [height, hasCellar] = [4, false]
  let [position, rotation, scale] = [anywhere(), 'CFrame.identity', 1]
  let asked = position
  const bodyOf = (): BlenderPart[] => [
    box('Body', [1, height / 2, 0], [6, height, 6], isRigged),
    box('Roof', [1, height + 0.5, 0], [8, 1, 8], isRigged),
    ...(hasCellar ? [box('Cellar', [1, -1, 0], [4, 2, 4], isRigged)] : []),
  ]
  const frame = () => `(CFrame.new(${position.join(', ')}) * ${rotation})`

  const steps = {
    'imported again': async () => {},
    'cellar added or removed': async () => {
      hasCellar = !hasCellar
    },
    'asked for nearby': async () => {
      asked = position.map((value) => value + chance.between(-4, 4)) as Vector
      position = asked
    },
    'moved in Studio': async () => {
      const before = frame()
      position = anywhere()
      rotation = `CFrame.Angles(${[0, 0, 0].map(() => chance.between(-3, 3)).join(', ')})`
      await place.studio.run(
        `workspace.Tower:PivotTo(${frame()} * ${before}:ToObjectSpace(workspace.Tower:GetPivot()))`,
      )
    },
    'resized in Studio': async () => {
      const factor = chance.between(0.5, 2) / scale
      scale *= factor
      await place.studio.run(`
        local tower, frame = workspace.Tower, ${frame()}
        local resized = ${chance.is(0.5) ? 'tower' : 'Instance.new("Model", workspace)'}
        if resized ~= tower then tower.Parent = resized end
        local pivot = resized:GetPivot()
        resized:ScaleTo(resized:GetScale() * ${factor})
        local toFrame = pivot:ToObjectSpace(frame)
        local moved = pivot * (toFrame.Rotation + toFrame.Position * ${factor})
        resized:PivotTo(frame * moved:ToObjectSpace(pivot))
        tower.Parent = workspace
        if resized ~= tower then resized:Destroy() end`)
    },
  }

  await place.studio.run(
    'for _, model in workspace:GetChildren() do if model:IsA("Model") then model:Destroy() end end',
  )
  await importTower(bodyOf(), position)
  await place.studio.run(`
    local tower = workspace.Tower
    local function join(class, name, height, first, second)
      local part, joint = Instance.new("Part", tower), Instance.new(class)
      part.Name, part.CFrame = name, ${frame()} * CFrame.new(0, height, 0)
      joint.Part0, joint.Part1 = if first then first else part, if second then second else part
      joint.C0 = joint.Part0.CFrame:ToObjectSpace(joint.Part1.CFrame)
      joint.Parent = part
    end
    for _, part in tower:GetChildren() do if part:IsA("BasePart") then part.Anchored = false end end
    join("Weld", "Hat", 6, tower.Body)
    join("Motor6D", "Root", 1, nil, tower.Body)
    local door, hinge = Instance.new("Part", tower), Instance.new("HingeConstraint")
    door.Name, door.CFrame = "Door", ${frame()} * CFrame.new(0, 2, 0)
    hinge.Attachment0, hinge.Attachment1 = Instance.new("Attachment", tower.Body), Instance.new("Attachment", door)
    hinge.Attachment0.WorldCFrame = door.CFrame
    hinge.Parent = door
    tower.Root.Anchored = true`)

  for (let step = 0; step < 6; step += 1) {
    const name = chance.among(Object.keys(steps)) as keyof typeof steps
    if (chance.is(0.5)) height = chance.between(2, 12)
    trace.push(`${name}, ${height} high`)
    await steps[name]()
    // An answer tells the position in hundredths, and the agent may repeat it.
    const told = asked.map((value) => Math.round(value * 100) / 100) as Vector
    await importTower(bodyOf(), chance.among([asked, told, ...(asked === position ? [] : [undefined])]))
    const low = hasCellar ? -2 : 0
    const expected = [
      ...bodyOf().map((part) => [part.name, part.center[1] ?? 0]),
      ['Hat', 6],
      ['Root', 1],
      ['Door', 2],
    ].map(([part, y]) => `${part} = ${Number(y) - low}`)
    const misplaced = await read(`
      local tower, misplaced = workspace.Tower, {}
      local function compare(name, found, wanted)
        local distance = (found.Position - wanted.Position).Magnitude
        if distance > 0.05 or not found.Rotation:FuzzyEq(wanted.Rotation, 0.01) then misplaced[name] = distance end
      end
      for name, height in { ${expected.join(', ')} } do
        compare(name, tower[name].CFrame, ${frame()} * CFrame.new(0, height * ${scale}, 0))
      end
      for _, joint in { tower.Hat.Weld, tower.Root.Motor6D } do
        compare(joint.ClassName, joint.Part0.CFrame * joint.C0, joint.Part1.CFrame * joint.C1)
      end
      local hinge = tower.Door.HingeConstraint
      compare("Hinge", hinge.Attachment0.WorldCFrame, hinge.Attachment1.WorldCFrame)
      misplaced.parts = #tower:GetChildren() - ${expected.length + Number(isRigged)}
      return misplaced`)
    expect(misplaced, trace.join(', ')).toEqual({ parts: 0 })
  }
}

// The same sequences every time. IMPORT_SEED=… IMPORT_SEQUENCES=… plays others, or the one whose seed a failure names.
test.each([10, 1000, 20_000])(
  'whatever the user does, a tower within %i studs is renewed where it stands, with all that is joined to it',
  async (reach) => {
    for (let index = 0; index < Number(IMPORT_SEQUENCES); index += 1) {
      await renewAtRandom(Number(IMPORT_SEED) + index, reach)
    }
  },
  600_000,
)
