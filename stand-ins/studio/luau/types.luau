-- Roblox's own value types (CFrame, Color3, UDim2, …) and what a property takes.

local types = {}

-- The metatable of every type that is not Luau's own, with the type's name.
local names = {}

export type Parts = {
	methods: { [string]: any }?,
	computed: { [string]: (any) -> any }?,
	operators: { [string]: any }?,
}

-- Roblox's types are tables here, so each says itself what it cannot do, at the line that tried.
local function refuseTheRest(metatable: any)
	local function refuse(operator, describe)
		metatable[operator] = metatable[operator] or function(...)
			error(`attempt to {describe(...)}`, 2)
		end
	end
	for _, name in { "add", "sub", "mul", "div", "idiv", "mod", "pow" } do
		refuse(`__{name}`, function(a, b)
			return `perform arithmetic ({name}) on {types.of(a)} and {types.of(b)}`
		end)
	end
	for operator, sign in { __lt = "<", __le = "<=" } do
		refuse(operator, function(a, b) return `compare {types.of(a)} {sign} {types.of(b)}` end)
	end
	refuse("__concat", function(a, b) return `concatenate {types.of(a)} with {types.of(b)}` end)
	for operator, deed in { __len = "get length of", __iter = "iterate over", __call = "call" } do
		refuse(operator, function(value) return `{deed} a {types.of(value)} value` end)
	end
end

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
	function metatable.__newindex(_, key)
		error(`{key} cannot be assigned to`, 2)
	end
	types.name(metatable, name)
	return function(fields)
		return table.freeze(setmetatable(fields, metatable))
	end
end

-- A type whose objects change or have an identity of their own: signals, instances, Random, …
function types.name(metatable: any, name: string)
	names[metatable] = name
	refuseTheRest(metatable)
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

-- An item of this enum. Methods also take its name or number.
function types.expectItem(value: any, position: number, enum: any): any
	local actual = types.of(value)
	local item = value
	if actual == "string" then
		item = enum:FromName(value)
	elseif actual == "number" then
		item = enum:FromValue(value)
	elseif actual == "nil" then
		error(`Argument {position} missing or nil`, 0)
	end
	if types.of(item) ~= "EnumItem" or item.EnumType ~= enum then
		error(`invalid argument #{position} ({enum} expected, got {actual})`, 0)
	end
	return item
end

return types
