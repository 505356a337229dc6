-- Loading assets, and making new ones from meshes, pictures and animations.

local assets = require("assets")
local backend = require("backend")
local classes = require("classes")
local instances = require("instances")
local types = require("types")
local values = require("values")

local Enum, Vector2, Vector3 = values.Enum, values.Vector2, values.Vector3
local set, state = instances.set, instances.state

local FIRST_ID = 5000000001

-- The objects that were uploaded, or registered for this session, in the order of their ids.
local stored = {}
-- The group that owns each of them, or 0.
local groupOf = {}

local function store(object: any): number
	-- Editable objects keep their contents when they are destroyed; an instance loses its children.
	table.insert(stored, if instances.isA(object, "Instance") then instances.copy(object) else object)
	return FIRST_ID + #stored - 1
end

local function load(address: string, className: string): any
	local object = stored[(tonumber(string.match(address, "%d+")) or 0) - FIRST_ID + 1]
	if not object or not instances.isA(object, className) then
		error(`Failed to load {address}`, 0)
	end
	return object
end

local function loadAnimation(address: string): any
	local sequence = load(address, "KeyframeSequence")
	if string.find(address, "^rbxassetid:") and groupOf[sequence] ~= backend.groupId then
		error(`Animation {address} failed to load: this game may not use it`, 0)
	end
	return instances.copy(sequence)
end

local function entryOf(self, list: string, id: any): any
	return (state(self)[list] or {})[id] or error(`Invalid id {id} of {list}`, 0)
end

-- A list inside an editable object: adding to it gives the new entry's id.
local function adder(list)
	return function(self, ...)
		local own = state(self)
		own[list] = own[list] or {}
		table.insert(own[list], { ... })
		return #own[list]
	end
end

-- Sets a field of an entry. Where the field is named after another list, its values must be ids of that list.
local function setter(list, field)
	return function(self, id, given)
		if field ~= "weights" then
			for _, other in given do
				entryOf(self, field, other)
			end
		end
		entryOf(self, list, id)[field] = given
	end
end

local function getter(list, field)
	return function(self, id) return entryOf(self, list, id)[field] end
end

local function idsOf(list)
	return function(self)
		local ids = {}
		for id in state(self)[list] or {} do
			table.insert(ids, id)
		end
		return ids
	end
end

local function sizeOfMesh(mesh)
	local least, most = Vector3.one * math.huge, Vector3.one * -math.huge
	for _, vertex in state(mesh).vertices or {} do
		least, most = least:Min(vertex[1]), most:Max(vertex[1])
	end
	return if state(mesh).vertices then most - least else Vector3.zero
end

local function meshPart(mesh, content)
	local part = instances.create("MeshPart")
	local size = sizeOfMesh(mesh)
	part.Size = size
	state(part).MeshSize = size
	state(part).MeshId = content.Uri or ""
	state(part).MeshContent = content
	return part
end

-- An image's address is the older form of its content, which may also be an object made while running.
local readAddress, writeAddress = {}, {}
for _, map in { "ColorMap", "NormalMap", "RoughnessMap", "MetalnessMap" } do
	readAddress[map] = function(self) return instances.get(self, `{map}Content`).Uri or "" end
	writeAddress[map] = function(self, address) set(self, `{map}Content`, values.Content.fromUri(address)) end
end

-- What ApplyMesh copies. Size is not among it.
-- stylua: ignore
local MESH_PROPERTIES = {
	"MeshId", "MeshContent", "MeshSize", "TextureID", "TextureContent", "CollisionFidelity", "FluidFidelity", "RenderFidelity",
}

classes.describe({
	MeshPart = {
		methods = {
			ApplyMesh = function(self, source)
				if not instances.isA(types.expect(source, 1, "Instance"), "MeshPart") then
					error("ApplyMesh takes a MeshPart", 0)
				end
				for _, name in MESH_PROPERTIES do
					set(self, name, instances.get(source, name))
				end
			end,
		},
	},
	SurfaceAppearance = { read = readAddress, write = writeAddress },
	InsertService = {
		methods = {
			LoadAsset = function(_, id) return assets.loadOwned(types.expect(id, 1, "number")) end,
		},
	},
	AssetService = {
		methods = {
			LoadAssetAsync = function(_, id) return assets.loadOwned(types.expect(id, 1, "number")) end,
			CreateEditableMesh = function() return instances.create("EditableMesh") end,
			CreateEditableImage = function(_, options)
				local image = instances.create("EditableImage")
				state(image).Size = options and options.Size or Vector2.new(512, 512)
				return image
			end,
			CreateEditableMeshAsync = function(_, content) return content.Object or load(content.Uri, "EditableMesh") end,
			CreateEditableImageAsync = function(_, content) return content.Object or load(content.Uri, "EditableImage") end,
			CreateAssetAsync = function(_, object, _, details)
				if backend.uploads == "raises" then
					error("The asset server could not be reached", 0)
				elseif backend.uploads == "refused" then
					return Enum.CreateAssetResult.PermissionDenied, "This account may not upload"
				elseif utf8.len(details.Name) > 50 then
					return Enum.CreateAssetResult.UploadFailed, "The name is too long"
				end
				local id = store(object)
				groupOf[stored[#stored]] = if details.CreatorType == Enum.AssetCreatorType.Group then details.CreatorId else 0
				return Enum.CreateAssetResult.Success, id
			end,
			CreateMeshPartAsync = function(_, content)
				if content.Uri and backend.uploads == "slow" then
					error(`Failed to load {content.Uri}`, 0)
				end
				return meshPart(content.Object or load(content.Uri, "EditableMesh"), content)
			end,
		},
	},
	EditableMesh = {
		methods = {
			AddVertex = adder("vertices"),
			AddUV = adder("uvs"),
			AddNormal = adder("normals"),
			AddTriangle = function(self, a, b, c)
				entryOf(self, "vertices", a)
				entryOf(self, "vertices", b)
				entryOf(self, "vertices", c)
				return adder("faces")(self, { a, b, c })
			end,
			AddBone = adder("bones"),
			SetFaceUVs = setter("faces", "uvs"),
			SetFaceNormals = setter("faces", "normals"),
			SetVertexBones = setter("vertices", "bones"),
			SetVertexBoneWeights = setter("vertices", "weights"),
			GetVertices = idsOf("vertices"),
			GetFaces = idsOf("faces"),
			GetPosition = getter("vertices", 1),
			GetUV = getter("uvs", 1),
			GetNormal = getter("normals", 1),
			GetFaceVertices = getter("faces", 1),
			GetFaceUVs = getter("faces", "uvs"),
			GetFaceNormals = getter("faces", "normals"),
			GetVertexBones = getter("vertices", "bones"),
			GetVertexBoneWeights = getter("vertices", "weights"),
			GetBoneName = function(self, id) return entryOf(self, "bones", id)[1].Name end,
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
			RegisterKeyframeSequence = function(_, sequence) return `active://{store(sequence)}` end,
			GetKeyframeSequenceAsync = function(_, address) return loadAnimation(address) end,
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
