-- Loading assets, and making new ones from meshes, pictures and animations.

local assets = require("assets")
local classes = require("classes")
local instances = require("instances")
local types = require("types")
local values = require("values")

local Enum, Vector2, Vector3 = values.Enum, values.Vector2, values.Vector3
local set, state = instances.set, instances.state

-- How uploads go today: "accepted", "refused", "raises", or "slow" when a fresh mesh does not load yet.
local uploads = { mode = "accepted", nextId = 5000000001, made = {} }

-- A list inside an editable object: adding to it gives the new entry's id.
local function adder(list)
	return function(self, ...)
		local own = state(self)
		own[list] = own[list] or {}
		table.insert(own[list], { ... })
		return #own[list]
	end
end

-- Remembers values by the id that comes first, which must be one of the list's.
local function setter(list, field)
	return function(self, id, ...)
		local entry = (state(self)[list] or {})[id] or error(`Invalid id {id}`, 0)
		entry[field] = if select("#", ...) == 1 then (...) else { ... }
	end
end

local function sizeOfMesh(mesh)
	local least, most = Vector3.one * math.huge, Vector3.one * -math.huge
	for _, vertex in state(mesh).vertices or {} do
		least, most = least:Min(vertex[1]), most:Max(vertex[1])
	end
	return if state(mesh).vertices then most - least else Vector3.zero
end

local function meshPart(mesh, address)
	local part = instances.create("MeshPart")
	set(part, "Size", sizeOfMesh(mesh))
	state(part).MeshId = address
	return part
end

classes.describe({
	InsertService = {
		methods = {
			LoadAsset = function(_, id) return assets.load(types.expect(id, 1, "number")) end,
		},
	},
	AssetService = {
		methods = {
			LoadAssetAsync = function(_, id) return assets.load(types.expect(id, 1, "number")) end,
			CreateEditableMesh = function() return instances.create("EditableMesh") end,
			CreateEditableImage = function(_, options)
				local image = instances.create("EditableImage")
				state(image).Size = options and options.Size or Vector2.new(512, 512)
				return image
			end,
			CreateAssetAsync = function(_, object, kind)
				if uploads.mode == "raises" then
					error("The asset server could not be reached", 0)
				elseif uploads.mode == "refused" then
					return Enum.CreateAssetResult.PermissionDenied, nil
				end
				local id = uploads.nextId
				uploads.nextId += 1
				uploads.made[id] = { kind = kind.Name, object = object }
				return Enum.CreateAssetResult.Success, id
			end,
			CreateMeshPartAsync = function(_, content)
				if content.Object then
					return meshPart(content.Object, "")
				end
				local made = uploads.made[tonumber(string.match(content.Uri, "%d+"))]
				if not made or uploads.mode == "slow" then
					error(`Failed to load mesh {content.Uri}`, 0)
				end
				return meshPart(made.object, content.Uri)
			end,
		},
	},
	EditableMesh = {
		methods = {
			AddVertex = adder("vertices"),
			AddUV = adder("uvs"),
			AddNormal = adder("normals"),
			AddTriangle = function(self, ...)
				for _, vertex in { ... } do
					if not (state(self).vertices or {})[vertex] then
						error(`Invalid vertex id {vertex}`, 0)
					end
				end
				return adder("faces")(self, ...)
			end,
			AddBone = adder("bones"),
			SetFaceUVs = setter("faces", "uvs"),
			SetFaceNormals = setter("faces", "normals"),
			SetVertexBones = setter("vertices", "bones"),
			SetVertexBoneWeights = setter("vertices", "weights"),
			GetVertices = function(self)
				local ids = {}
				for id in state(self).vertices or {} do
					table.insert(ids, id)
				end
				return ids
			end,
			GetPosition = function(self, id) return state(self).vertices[id][1] end,
			Destroy = function() end,
		},
	},
	EditableImage = {
		methods = {
			WritePixelsBuffer = function(self, _, size, pixels)
				if buffer.len(pixels) < size.X * size.Y * 4 then
					error("The buffer is too small for the pixels", 0)
				end
				state(self).pixels = pixels
			end,
			ReadPixelsBuffer = function(self) return state(self).pixels end,
			Destroy = function() end,
		},
	},
	KeyframeSequenceProvider = {
		methods = {
			RegisterKeyframeSequence = function() return "http://www.roblox.com/asset/?id=temporary" end,
		},
	},
	KeyframeSequence = {
		methods = {
			AddKeyframe = function(self, keyframe) instances.setParent(keyframe, self) end,
			GetKeyframes = function(self) return self:GetChildren() end,
		},
	},
	Keyframe = { methods = { AddPose = function(self, pose) instances.setParent(pose, self) end } },
	Pose = { methods = { AddSubPose = function(self, pose) instances.setParent(pose, self) end } },
	PoseBase = { defaults = { Weight = 1 } },
})

return uploads
