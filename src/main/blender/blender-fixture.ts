import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { needBlender } from '../../../scripts/need-blender.ts'
import { BlenderSession, type BlenderSessionOptions } from './session.ts'

export const blenderPath = needBlender()

const EMPTY_SCENE = 'bpy.ops.wm.read_factory_settings(use_empty=True)'

/** For tests: a session of the real Blender with a home folder of its own. `env` overrides the adapter's settings. */
export function openBlender({ env, ...options }: Partial<BlenderSessionOptions> & { env?: NodeJS.ProcessEnv } = {}) {
  const home = realpathSync(mkdtempSync(join(tmpdir(), 'orvane-blender-')))
  const dir = join(home, '.data', 'blender')
  const outputDir = join(dir, 'output')
  const children: ChildProcess[] = []
  const spawnFn = ((command: string, args: string[], given: { env: NodeJS.ProcessEnv }) => {
    const child = spawn(command, args, { ...given, cwd: home, env: { ...given.env, HOME: home, TMPDIR: home, ...env } })
    children.push(child)
    return child
  }) as typeof spawn
  const session = new BlenderSession({ blenderPath: blenderPath ?? '', dir, outputDir, spawnFn, ...options })
  const run = (code: string, timeoutSec?: number) => session.request('/run', { code }, timeoutSec)

  /** Runs code that must not fail, and gives its `result`. */
  async function evaluate(code: string) {
    const { ok, error, output } = await run(`${code}\nimport json\nprint(json.dumps(globals().get("result")))`)
    if (!ok) throw new Error(error)
    return JSON.parse(String(output).trimEnd().split('\n').at(-1) ?? '')
  }

  return {
    home,
    dir,
    outputDir,
    session,
    /** Every process that was launched. */
    children,
    run,
    evaluate,
    /** Like `evaluate`, in an empty scene. */
    build: (code: string) => evaluate(`${EMPTY_SCENE}\n${code}`),
    async close() {
      await session.stop()
      rmSync(home, { recursive: true, force: true })
    },
  }
}

/** A textured body of 2 x 1 x 4, a right arm and its mirror image, the armature `rig` and its action "Wave". */
export const RIGGED_MODEL = `
rig = bpy.data.objects.new("Rig", bpy.data.armatures.new("Rig"))
bpy.context.scene.collection.objects.link(rig)
bpy.context.view_layer.objects.active = rig
bpy.ops.object.mode_set(mode="EDIT")
parent = None
for name, height in (("Root", 0), ("Control", 1), ("Arms", 3)):
    bone = rig.data.edit_bones.new(name)
    bone.head, bone.tail, bone.parent, bone.use_deform = (0, 0, height), (0, 0, height + 1), parent, name != "Control"
    parent = bone
bpy.ops.object.mode_set(mode="OBJECT")

body = rbox("Body", (2, 1, 4), (0, 0, 2))
use_texture(body, make_texture("Skin", 32, lambda u, v: (v > 0.5, 0, v < 0.5)), roughness=make_texture("Rough", 5, lambda u, v: 0.2, data=True))
arms = [capsule(name, 0.5, 1, (2 * side, 0, 3), mat("Gold", "#e0b030", metal=1), axis="X") for name, side in (("ArmLeft", -1), ("Right", 1))]
arms[0].scale.x = -1
for obj, weights in ((body, {"Arms": 0.2, "Root": 0.6, "Control": 1}), *((arm, {"Arms": 1}) for arm in arms)):
    obj.modifiers.new("Rig", "ARMATURE").object = rig
    for name, weight in weights.items():
        obj.vertex_groups.new(name=name).add(range(len(obj.data.vertices)), weight, "REPLACE")

rig.pose.bones["Arms"].rotation_mode = "XYZ"
for frame, degrees in ((1, 0), (25, 60)):
    rig.pose.bones["Arms"].rotation_euler.x = math.radians(degrees)
    rig.pose.bones["Arms"].keyframe_insert("rotation_euler", frame=frame)
rig.animation_data.action.name = "Wave"`
