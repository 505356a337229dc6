-- What Roblox's asset servers would answer: a few assets whose contents follow from their number.

local instances = require("instances")

local assets = {}

local function numberOf(address: any): number?
	return tonumber(string.match(tostring(address), "%d+"))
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

-- An asset comes as a model with what it holds: a decal, or a few parts.
function assets.load(id: number): any
	if id <= 0 or id % 10 == 0 then
		error(`Unable to load asset {id}: User is not authorized to access Asset.`, 0)
	end
	local model = instances.create("Model")
	if id % 2 == 1 then
		local decal = instances.create("Decal")
		instances.set(decal, "Texture", `rbxassetid://{id + 1}`)
		instances.setParent(decal, model)
	else
		instances.setParent(instances.create("Part"), model)
	end
	return model
end

return assets
