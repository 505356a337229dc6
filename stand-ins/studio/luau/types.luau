-- Roblox's own value types (CFrame, Color3, UDim2, …) and what a property takes.

local types = {}

-- The metatable of every type that is not Luau's own, with the type's name.
local names = {}

export type Parts = {
	methods: { [string]: any }?,
	computed: { [string]: (any) -> any }?,
	operators: { [string]: any }?,
}

-- A value type: its objects are frozen tables whose plain fields are the type's own.
function types.define(name: string, parts: Parts): (fields: any) -> any
	local methods, computed = parts.methods or {}, parts.computed or {}
	local metatable = parts.operators or {}
	function metatable.__index(self, key)
		if methods[key] then
			return methods[key]
		elseif computed[key] then
			return computed[key](self)
		end
		error(`{key} is not a valid member of {name}`, 0)
	end
	function metatable.__iter()
		error(`attempt to iterate over a {name} value`, 0)
	end
	names[metatable] = name
	return function(fields)
		return table.freeze(setmetatable(fields, metatable))
	end
end

-- A type whose objects change or have an identity of their own: signals, instances, Random, …
function types.name(metatable: any, name: string)
	names[metatable] = name
	return metatable
end

function types.of(value: any): string
	return if type(value) == "table" then names[getmetatable(value)] or "table" else typeof(value)
end

function types.isOwn(value: any): boolean
	return type(value) == "table" and names[getmetatable(value)] ~= nil
end

-- Roblox keeps most numbers in 32 bits: 0.1 reads back as 0.10000000149011612.
function types.single(number: number): number
	return vector.create(number, 0, 0).x
end

function types.text(number: number): string
	return string.format("%.9g", number)
end

function types.expect(value: any, position: number, expected: string): any
	local actual = types.of(value)
	if actual == expected then
		return value
	elseif expected == "string" and actual == "number" then
		return tostring(value)
	elseif expected == "number" and actual == "string" and tonumber(value) then
		return tonumber(value)
	elseif actual == "nil" then
		error(`Argument {position} missing or nil`, 0)
	end
	error(`invalid argument #{position} ({expected} expected, got {actual})`, 0)
end

return types
