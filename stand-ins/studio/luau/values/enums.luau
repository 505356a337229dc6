-- Enum, read type by type from the table of the Roblox API.

local types = require("types")
local api = require("api")

local itemMeta = types.name({}, "EnumItem")
local enumMeta = types.name({}, "Enum")
local enumsMeta = types.name({}, "Enums")

function itemMeta.__tostring(item)
	return `Enum.{item.EnumType}.{item.Name}`
end

function itemMeta.__index(item, key)
	if key == "IsA" then
		return function(_, name)
			return tostring(item.EnumType) == name
		end
	end
	error(`{key} is not a valid member of "{item}"`, 0)
end

-- Each enum's name and items, which its table must not show.
local inside = setmetatable({}, { __mode = "k" })

function enumMeta.__tostring(enum)
	return inside[enum].name
end

local enumMethods = {}

function enumMethods.GetEnumItems(enum)
	return table.clone(inside[enum].items)
end

function enumMethods.FromName(enum, name)
	return inside[enum].byName[name]
end

function enumMethods.FromValue(enum, value)
	return inside[enum].byValue[value]
end

function enumMeta.__index(enum, key)
	return inside[enum].byName[key] or enumMethods[key] or error(`{key} is not a valid member of "Enum.{enum}"`, 0)
end

local known = {}

local function read(name)
	local text = api.enums[name]
	if not text or known[name] then
		return known[name]
	end
	local enum = setmetatable({}, enumMeta)
	local contents = { name = name, items = {}, byName = {}, byValue = {} }
	inside[enum] = contents
	for itemName, value in string.gmatch(text, "(%w+)=(%-?%d+)") do
		local item = table.freeze(setmetatable({ Name = itemName, Value = tonumber(value), EnumType = enum }, itemMeta))
		table.insert(contents.items, item)
		contents.byName[itemName] = item
		contents.byValue[item.Value] = item
	end
	for oldName, newName in string.gmatch(text, "(%w+)=(%a%w*)") do
		contents.byName[oldName] = contents.byName[newName]
	end
	known[name] = enum
	return enum
end

function enumsMeta.__index(_, key)
	if key == "GetEnums" then
		return function()
			local all = {}
			for name in api.enums do
				table.insert(all, read(name))
			end
			return all
		end
	end
	return read(key) or error(`{key} is not a valid member of "Enum"`, 0)
end

function enumsMeta.__tostring()
	return "Enums"
end

return setmetatable({}, enumsMeta)
