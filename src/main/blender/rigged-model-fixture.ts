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
arms = [capsule(name, 0.5, 1, (2 * side, 0, 3), mat("Gold", "#e0b030", metal=1), axis="X") for name, side in (("LeftArm", -1), ("RightArm", 1))]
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

/** Luau that describes an imported model as Studio holds it, from the assets that its parts name. */
export const describeModel = (path: string) => `
local model, assets = ${path}, game:GetService("AssetService")
local function rounded(value) return { math.round(value.X * 100) / 100, math.round(value.Y * 100) / 100, math.round(value.Z * 100) / 100 } end
local function pixelAt(surface, map, uv)
  local image = assets:CreateEditableImageAsync(if surface[map] ~= "" then Content.fromUri(surface[map]) else surface[map .. "Content"])
  local size = image.Size
  local at = (math.floor(uv.Y * (size.Y - 1)) * size.X + math.floor(uv.X * (size.X - 1))) * 4
  return { string.byte(buffer.readstring(image:ReadPixelsBuffer(Vector2.zero, size), at, 4), 1, 4) }
end
local found = {}
for _, part in model:GetChildren() do
  if not part:IsA("MeshPart") then continue end
  local mesh, surface = assets:CreateEditableMeshAsync(part.MeshContent), part:FindFirstChild("SurfaceAppearance")
  local about = { size = rounded(part.Size), position = rounded(part.Position), material = part.Material.Name, inward = 0 }
  for _, face in mesh:GetFaces() do
    local ids = mesh:GetFaceVertices(face)
    local a, b, c = mesh:GetPosition(ids[1]), mesh:GetPosition(ids[2]), mesh:GetPosition(ids[3])
    local normal = mesh:GetNormal(mesh:GetFaceNormals(face)[1])
    if (b - a):Cross(c - a):Dot(a) <= 0 or normal:Dot(a) <= 0 then about.inward += 1 end
    if surface and normal.Z < -0.9 then
      local uv = mesh:GetUV(mesh:GetFaceUVs(face)[1])
      about[if a.Y > 0 then "topColor" else "bottomColor"] = pixelAt(surface, "ColorMap", uv)
      about.roughness = pixelAt(surface, "RoughnessMap", uv)
    end
  end
  if part:FindFirstChild("Root") then
    about.armsBone = rounded(part.CFrame * part.Root.CFrame * part.Root.Arms.CFrame.Position)
    about.skin = {}
    for index, bone in mesh:GetVertexBones(1) do about.skin[mesh:GetBoneName(bone)] = mesh:GetVertexBoneWeights(1)[index] end
  end
  found[part.Name] = about
end
local clip = model:FindFirstChild("Wave", true)
if clip then
  local keyframes = game:GetService("KeyframeSequenceProvider"):GetKeyframeSequenceAsync(clip.AnimationId):GetKeyframes()
  local last = keyframes[#keyframes]
  local degrees = math.round(math.deg((last[model.PrimaryPart.Name].Root.Arms.CFrame:ToEulerAnglesXYZ())))
  found.Wave = { keyframes = #keyframes, seconds = last.Time, degrees = degrees, hasAnimator = clip.Parent:FindFirstChild("Animator") ~= nil }
end
return found`

const ARM = { size: [2, 1, 1], material: 'Metal', inward: 0, armsBone: [10, 8, 0], skin: { Arms: 1 } }

/** What `describeModel` tells of `RIGGED_MODEL`, imported at (10, 5, 0). */
export const IMPORTED_RIGGED_MODEL = {
  LeftArm: { ...ARM, position: [8, 8, 0] },
  RightArm: { ...ARM, position: [12, 8, 0] },
  Body: {
    ...ARM,
    size: [2, 4, 1],
    position: [10, 7, 0],
    material: 'Plastic',
    skin: { Root: 0.75, Arms: 0.25 },
    topColor: [255, 0, 0, 255],
    bottomColor: [0, 0, 255, 255],
    roughness: [51, 51, 51, 255],
  },
  Wave: { keyframes: 25, seconds: 1, degrees: 60, hasAnimator: true },
}
