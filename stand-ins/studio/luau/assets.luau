-- What the assets of the small Creator Store hold. They are listed in store-assets.ts.

local instances = require("instances")
local values = require("values")

local assets = {}

local Color3, Vector3 = values.Color3, values.Vector3
local set = instances.set

export type Asset = { id: number, name: string, type: string, creator: string, about: string, price: number?, cents: number?, isRestricted: boolean?, build: string? }

local function part(name, size, position, color, material)
	local made = instances.create("Part")
	set(made, "Name", name)
	set(made, "Size", size)
	set(made, "CFrame", values.CFrame.new(position))
	set(made, "Color", color)
	set(made, "Material", values.Enum.Material[material])
	set(made, "Anchored", true)
	return made
end

local function model(...)
	local made = instances.create("Model")
	for _, child in { ... } do
		instances.setParent(child, made)
	end
	return made
end

local function script(name, source)
	local made = instances.create("Script")
	set(made, "Name", name)
	set(made, "Source", source)
	return made
end

local BARK, LEAF, STONE = Color3.fromRGB(110, 78, 50), Color3.fromRGB(70, 128, 60), Color3.fromRGB(130, 130, 134)

local function tree()
	return model(
		part("Trunk", Vector3.new(2, 10, 2), Vector3.new(0, 5, 0), BARK, "Wood"),
		part("Leaves", Vector3.new(9, 8, 9), Vector3.new(0, 13, 0), LEAF, "LeafyGrass")
	)
end

local function fountain()
	return model(
		part("Basin", Vector3.new(10, 2, 10), Vector3.new(0, 1, 0), STONE, "Slate"),
		part("Water", Vector3.new(9, 0.4, 9), Vector3.new(0, 2, 0), Color3.fromRGB(80, 150, 210), "Glass"),
		script("Splash", "while task.wait(1) do\n\tscript.Parent.Water.Transparency = math.random() / 4\nend\n"),
		script("Update", "require(6543210987)\n")
	)
end

local function sword()
	local tool = instances.create("Tool")
	set(tool, "Name", "Sword")
	instances.setParent(part("Handle", Vector3.new(0.4, 4, 0.8), Vector3.zero, STONE, "Metal"), tool)
	return tool
end

local BUILDERS = { tree = tree, fountain = fountain, sword = sword }
local CATALOGUE: { Asset } = require("store")

local function numberOf(address: any): number?
	return tonumber(string.match(tostring(address), "%d+"))
end

local function known(id: number?): Asset?
	for _, asset in CATALOGUE do
		if asset.id == id then
			return asset
		end
	end
	return nil
end

-- The hits of a search, best first as the catalogue has them.
function assets.search(ask: any): { any }
	local hits = {}
	for _, asset in CATALOGUE do
		local fits = (not ask.assetType or ask.assetType == asset.type)
			and (ask.priceFilter ~= "free" or not (asset.price or asset.cents))
			and (ask.priceFilter ~= "paid" or (asset.price or asset.cents) ~= nil)
		local text = string.lower(`{asset.name} {asset.about}`)
		for word in string.gmatch(string.lower(ask.query), "%w+") do
			fits = fits and string.find(text, word, 1, true) ~= nil
		end
		if fits and #hits < (ask.maxResults or 5) then
			table.insert(hits, {
				assetId = asset.id,
				name = asset.name,
				creatorName = asset.creator,
				assetType = asset.type,
				source = "creator_store",
				description = asset.about,
				isFree = (asset.price or asset.cents) == nil,
				price = asset.price,
			})
		end
	end
	return hits
end

-- Sounds last between one and twenty seconds. Ids that end in 0 cannot be loaded.
function assets.soundSeconds(address: any): number?
	local id = numberOf(address)
	return if id and id % 10 ~= 0 then id % 20 + 1 else nil
end

-- A tone of a pitch of its own, as many samples of it as asked for.
function assets.waveform(address: any, range: any, count: number): { number }
	local id = numberOf(address) or error("The sound is not loaded", 0)
	local pitch = 220 + id % 440
	local samples = table.create(count)
	for index = 1, count do
		local at = range.Min + (range.Max - range.Min) * (index - 1) / count
		samples[index] = math.sin(at * pitch * 2 * math.pi) * 0.6
	end
	return samples
end

-- What an asset holds, in a model as Roblox hands it out. An id that the catalogue does not have is a picture.
function assets.load(id: number): any
	local asset = known(id)
	if id <= 0 or id % 10 == 0 then
		error(`Unable to load asset {id}: User is not authorized to access Asset.`, 0)
	elseif asset and asset.build then
		return model(BUILDERS[asset.build]())
	elseif asset and asset.type == "Audio" then
		local sound = instances.create("Sound")
		set(sound, "SoundId", `rbxassetid://{id}`)
		return model(sound)
	end
	local decal = instances.create("Decal")
	set(decal, "Texture", `rbxassetid://{id + 1}`)
	return model(decal)
end

-- What a script gets of an asset through InsertService or AssetService.
function assets.loadOwned(id: number): any
	local asset = known(id)
	if asset and asset.isRestricted then
		error(`Unable to load asset {id}: User is not authorized to access Asset.`, 0)
	end
	return assets.load(id)
end

-- The objects in an asset, without the model around them.
function assets.objects(address: string): { any }
	local objects = table.clone(instances.children(assets.load(numberOf(address) or 0)))
	for _, object in objects do
		instances.setParent(object, nil)
	end
	return objects
end

-- Puts an asset into the place, as Studio's toolbox does: a model as itself, anything else inside one.
function assets.insert(parent: any, id: number, name: string?): any
	local loaded = assets.load(id)
	local only = instances.children(loaded)[1]
	local inserted = if instances.isA(only, "Model") or instances.isA(only, "Tool") then only else loaded
	local asset = known(id)
	set(inserted, "Name", name or asset and asset.name or "Model")
	instances.setParent(inserted, parent)
	return inserted
end

return assets
