-- What data stores and memory stores can hold.

local json = require("json")
local types = require("types")

local storedValues = {}

local MAX_LENGTH = 4194304

local function refuse(what: string)
	error(`104: Cannot store {what} in data store. Data stores can only accept valid UTF-8 characters.`, 0)
end

-- A copy without metatables. `open` holds the tables on the way down, to notice one that contains itself.
local function copyOf(value: any, open: { [any]: boolean }): any
	local kind = types.of(value)
	if kind == "string" then
		return if utf8.len(value) then value else refuse("string")
	elseif kind == "number" then
		return if math.abs(value) < math.huge then value else refuse(tostring(value))
	elseif kind == "boolean" then
		return value
	elseif kind == "buffer" then
		return buffer.fromstring(buffer.tostring(value))
	elseif kind ~= "table" then
		refuse(kind)
	elseif open[value] then
		refuse("a cyclic table")
	end

	open[value] = true
	local copy, count, named = {}, 0, 0
	for key, entry in next, value do
		count += 1
		named += if type(key) == "string" then 1 else 0
		copy[copyOf(key, open)] = copyOf(entry, open)
	end
	open[value] = nil
	-- A table is either a dictionary or an array without gaps.
	for index = 1, if named == count then 0 else count do
		if copy[index] == nil then
			refuse("Dictionary")
		end
	end
	return copy
end

function storedValues.copy(value: any): any
	return if value == nil then nil else copyOf(value, {})
end

-- The value as a store keeps it.
function storedValues.accept(value: any): any
	local copy = copyOf(value, {})
	if #json.encode(copy) > MAX_LENGTH then
		error("105: Serialized value exceeds 4MB limit.", 0)
	end
	return copy
end

return storedValues
