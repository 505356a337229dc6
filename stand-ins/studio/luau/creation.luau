-- Studio's makers of models, materials and textures. They take their time and build something plain.

local explorer = require("explorer")
local instances = require("instances")
local values = require("values")

local creation = {}

local Vector3, CFrame, Color3 = values.Vector3, values.CFrame, values.Color3
local get, set = instances.get, instances.set

-- A colour that follows from the words, so that the same wish gives the same thing.
local function colorOf(words: string): any
	local sum = 0
	for index = 1, #words do
		sum = (sum * 31 + string.byte(words, index)) % 360
	end
	return Color3.fromHSV(sum / 360, 0.55, 0.8)
end

local function titleOf(words: string): string
	local title = string.gsub(string.sub(words, 1, 40), "(%a)(%w*)", function(first, rest)
		return string.upper(first) .. rest
	end)
	return (string.gsub(title, "%s+$", ""))
end

-- A model of parts that stand on each other, one for each name.
local function stack(className, title, names, size, color)
	local model = instances.create("Model")
	set(model, "Name", title)
	local height = size.Y / #names
	for index, name in names do
		local part = instances.create(className)
		set(part, "Name", name)
		set(part, "Size", Vector3.new(size.X, height, size.Z))
		set(part, "CFrame", CFrame.new(0, height * (index - 0.5), 0))
		set(part, "Color", color:Lerp(Color3.new(1, 1, 1), (index - 1) / #names / 2))
		set(part, "Anchored", true)
		instances.setParent(part, model)
	end
	return model
end

local function namesIn(text: string?): { string }
	local names = {}
	for name in string.gmatch(text or "Body", "[^,]+") do
		table.insert(names, (string.gsub(string.gsub(name, "^%s+", ""), "%s+$", "")))
	end
	return names
end

function creation.model(world: any, ask: any): any
	local size = if ask.size then Vector3.new(ask.size.x, ask.size.y, ask.size.z) else Vector3.new(4, 4, 4)
	local names = if ask.segmentation == "none" then { "Body" } else namesIn(ask.partNames)
	local title = titleOf(ask.prompt)
	local model = stack(if ask.isMesh then "MeshPart" else "Part", title, names, size, colorOf(ask.prompt))
	instances.setParent(model, world:service("Workspace"))
	return { name = title, status = "success" }
end

function creation.material(world: any, ask: any): any
	local variant = instances.create("MaterialVariant")
	set(variant, "Name", ask.materialId)
	set(variant, "BaseMaterial", values.Enum.Material[ask.baseMaterial])
	instances.setParent(variant, world:service("MaterialService"))
	return { Name = ask.materialId, BaseMaterial = ask.baseMaterial }
end

local function meshesOf(world, path)
	local source = explorer.find(world.game, path) or error(`Instance not found: {path}`, 0)
	local meshes = {}
	instances.each(source, function(instance)
		if instances.isA(instance, "MeshPart") then
			table.insert(meshes, instance)
		end
	end)
	if #meshes == 0 then
		error(`{path} holds no MeshPart`, 0)
	end
	return source, meshes
end

function creation.texture(world: any, ask: any): any
	local source, meshes = meshesOf(world, ask.instance_path)
	for _, mesh in meshes do
		set(mesh, "Color", colorOf(ask.textPrompt))
	end
	return { name = instances.nameOf(source), status = "success" }
end

function creation.segments(world: any, ask: any): any
	local source, meshes = meshesOf(world, ask.instance_path)
	local model = stack("MeshPart", `{instances.nameOf(source)}Segmented`, ask.parts, get(meshes[1], "Size"), get(meshes[1], "Color"))
	instances.setParent(model, instances.state(source).parent)
	return { name = instances.nameOf(model), fullPath = instances.fullName(model) }
end

return creation
