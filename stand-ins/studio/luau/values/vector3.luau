-- Vector3 is Luau's own vector; Roblox gives it more members.

local types = require("types")

local Vector3 = {
	new = function(x, y, z)
		return vector.create(tonumber(x) or 0, tonumber(y) or 0, tonumber(z) or 0)
	end,
	zero = vector.zero,
	one = vector.one,
	xAxis = vector.create(1, 0, 0),
	yAxis = vector.create(0, 1, 0),
	zAxis = vector.create(0, 0, 1),
}

local SIDES = {
	Right = vector.create(1, 0, 0),
	Top = vector.create(0, 1, 0),
	Back = vector.create(0, 0, 1),
	Left = vector.create(-1, 0, 0),
	Bottom = vector.create(0, -1, 0),
	Front = vector.create(0, 0, -1),
	X = vector.create(1, 0, 0),
	Y = vector.create(0, 1, 0),
	Z = vector.create(0, 0, 1),
}

function Vector3.FromNormalId(side)
	return SIDES[side.Name]
end
Vector3.FromAxis = Vector3.FromNormalId

local methods = {
	Cross = vector.cross,
	Abs = vector.abs,
	Ceil = vector.ceil,
	Floor = vector.floor,
	Sign = vector.sign,
	Max = vector.max,
	Min = vector.min,
	Angle = vector.angle,
}

function methods.Dot(self, other)
	return vector.dot(self, types.expect(other, 1, "Vector3"))
end

function methods.Lerp(self, goal, alpha)
	return self + (goal - self) * alpha
end

function methods.FuzzyEq(self, other, epsilon)
	epsilon = epsilon or 1e-5
	return vector.magnitude(self - other) <= epsilon * math.max(1, vector.magnitude(self), vector.magnitude(other))
end

local COMPONENTS = {
	X = function(self) return self.x end,
	Y = function(self) return self.y end,
	Z = function(self) return self.z end,
}

local members = getmetatable(vector.zero)
members.__type = "Vector3"
function members.__newindex(_, key)
	error(`{key} cannot be assigned to`, 2)
end
function members.__index(self, key)
	if key == "Magnitude" or key == "magnitude" then
		return vector.magnitude(self)
	elseif key == "Unit" or key == "unit" then
		return vector.normalize(self)
	end
	-- Luau asks here only for the components that code names while it runs.
	return COMPONENTS[key] and COMPONENTS[key](self)
		or methods[key]
		or error(`{key} is not a valid member of Vector3`, 0)
end

return Vector3
