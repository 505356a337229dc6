-- Builds one MeshPart from its staged text and uploads its mesh. Indices in the text count from 0.

local YIELD_EVERY = 4000
local MAP_PROPERTIES = {
	color = "ColorMapContent",
	normal = "NormalMapContent",
	roughness = "RoughnessMapContent",
	metalness = "MetalnessMapContent",
}

local staged = {}
for _, field in { "P", "U", "N", "F", "K" } do
	staged[field] = takeText(`part {input.number} {field}`)
end
if not (staged.P and staged.F) then
	return fail("staged data missing")
end

local answer = { ok = true, name = input.name, triangles = input.triangles }

-- Calls `add` with the numbers of each record and returns the ids that it gives.
local function addAll(text: string?, add: (...number) -> number): { number }
	local ids = {}
	for record in string.gmatch(text or "", "[^;]+") do
		table.insert(ids, add(numbers(record)))
	end
	return ids
end

local function addSkin(mesh: EditableMesh, vertices: { number })
	local boneIds = {}
	for index, bone in input.bones do
		-- The Bone instances carry the hierarchy, so no bone has a parent here.
		boneIds[index] = mesh:AddBone({ Name = bone.name, CFrame = CFrame.new(table.unpack(bone.cf)), Virtual = false })
	end
	for index, record in string.split(staged.K, ";") do
		local bones, weights = {}, {}
		for bone, weight in string.gmatch(record, "(%d+):([^,]+)") do
			table.insert(bones, boneIds[tonumber(bone) + 1])
			table.insert(weights, tonumber(weight))
		end
		mesh:SetVertexBones(vertices[index], bones)
		mesh:SetVertexBoneWeights(vertices[index], weights)
		if index % YIELD_EVERY == 0 then
			task.wait()
		end
	end
end

local function buildMesh(): EditableMesh
	local mesh = AssetService:CreateEditableMesh() or error("Studio has no memory left for editable meshes", 0)
	local vertices = addAll(staged.P, function(x, y, z)
		return mesh:AddVertex(Vector3.new(x, y, z))
	end)
	local uvs = addAll(staged.U, function(u, v)
		return mesh:AddUV(Vector2.new(u, v))
	end)
	local normals = addAll(staged.N, function(x, y, z)
		return mesh:AddNormal(Vector3.new(x, y, z))
	end)
	for index, record in string.split(staged.F, ";") do
		local p1, u1, n1, p2, u2, n2, p3, u3, n3 = numbers((string.gsub(record, " ", ",")))
		local face = mesh:AddTriangle(vertices[p1 + 1], vertices[p2 + 1], vertices[p3 + 1])
		mesh:SetFaceUVs(face, { uvs[u1 + 1], uvs[u2 + 1], uvs[u3 + 1] })
		mesh:SetFaceNormals(face, { normals[n1 + 1], normals[n2 + 1], normals[n3 + 1] })
		if index % YIELD_EVERY == 0 then
			task.wait()
		end
	end
	if staged.K then
		addSkin(mesh, vertices)
	end
	return mesh
end

-- A part that lasts only as long as this Studio session.
local function sessionPart(mesh: EditableMesh?): MeshPart
	return AssetService:CreateMeshPartAsync(Content.fromObject(mesh or buildMesh()))
end

local function loadUploaded(assetId: string): (MeshPart?, string?)
	answer.assetId = assetId
	local loaded, result = pcall(function()
		return AssetService:CreateMeshPartAsync(Content.fromUri(`rbxassetid://{assetId}`))
	end)
	answer.persisted = loaded
	if loaded then
		return result, nil
	end
	-- A fresh upload does not load while Roblox processes and moderates it.
	answer.pending = true
	local rebuilt, part = pcall(sessionPart)
	if not rebuilt then
		return nil, `uploaded as rbxassetid://{assetId} but the mesh would not load yet: {result}`
	end
	return part, nil
end

local function makePart(): (MeshPart?, string?)
	if input.cachedId then
		return loadUploaded(input.cachedId)
	end
	local built, mesh = pcall(buildMesh)
	if not built then
		return nil, `mesh build failed: {mesh}`
	end
	local assetId, uploadError = upload(mesh, Enum.AssetType.Mesh)
	if assetId then
		mesh:Destroy()
		return loadUploaded(assetId)
	end
	answer.persisted, answer.uploadError = false, uploadError
	local made, part = pcall(sessionPart, mesh)
	if not made then
		return nil, `upload failed ({uploadError}) and the in-session fallback failed: {part}`
	end
	return part, nil
end

local function addBones(part: MeshPart)
	local bones, frames = {}, {}
	for index, entry in input.bones do
		local parent = entry.parent + 1
		local bone = Instance.new("Bone")
		bones[index], frames[index] = bone, CFrame.new(table.unpack(entry.cf))
		bone.Name = entry.name
		bone.CFrame = if bones[parent] then frames[parent]:Inverse() * frames[index] else frames[index]
		bone.Parent = bones[parent] or part
	end
end

local function addSurface(part: MeshPart)
	local surface = Instance.new("SurfaceAppearance")
	for kind, key in input.maps do
		local label = staging:FindFirstChild(`map {key}`)
		if label then
			surface[MAP_PROPERTIES[kind]] = label.ImageContent
		else
			answer.missingMaps = answer.missingMaps or {}
			table.insert(answer.missingMaps, kind)
		end
	end
	if input.alpha then
		surface.AlphaMode = Enum.AlphaMode.Transparency
	end
	surface.Parent = part
	part.Color = Color3.new(1, 1, 1)
	answer.textured = true
end

local part, problem = makePart()
if not part then
	return fail(problem)
end
part.Name = input.name
part.Color = Color3.fromRGB(table.unpack(input.color))
part.Anchored = true
part.Transparency = input.transparency
if input.robloxMaterial then
	part.Material = Enum.Material[input.robloxMaterial]
end
addBones(part)
if input.maps then
	addSurface(part)
end
answer.size = xyz(part.Size)
-- In a folder, since the part keeps its own name.
local holder = Instance.new("Folder")
part.Parent = holder
stage(`built {input.number}`, holder)
return HttpService:JSONEncode(answer)
