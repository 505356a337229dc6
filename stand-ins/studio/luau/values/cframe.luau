-- A position and the three axes of a rotation, each a vector of its own.

local types = require("types")

local make
local CFrame = {}

local function fromAxes(position, x, y, z)
	return make({ Position = position, XVector = x, YVector = y, ZVector = z })
end

local function fromComponents(x, y, z, r00, r01, r02, r10, r11, r12, r20, r21, r22)
	return fromAxes(
		vector.create(x, y, z),
		vector.create(r00, r10, r20),
		vector.create(r01, r11, r21),
		vector.create(r02, r12, r22)
	)
end

local function fromQuaternion(x, y, z, qx, qy, qz, qw)
	local length = math.sqrt(qx * qx + qy * qy + qz * qz + qw * qw)
	if length == 0 then
		return fromAxes(vector.create(x, y, z), vector.create(1, 0, 0), vector.create(0, 1, 0), vector.create(0, 0, 1))
	end
	qx, qy, qz, qw = qx / length, qy / length, qz / length, qw / length
	-- stylua: ignore
	return fromComponents(
		x, y, z,
		1 - 2 * (qy * qy + qz * qz), 2 * (qx * qy - qz * qw), 2 * (qx * qz + qy * qw),
		2 * (qx * qy + qz * qw), 1 - 2 * (qx * qx + qz * qz), 2 * (qy * qz - qx * qw),
		2 * (qx * qz - qy * qw), 2 * (qy * qz + qx * qw), 1 - 2 * (qx * qx + qy * qy)
	)
end

function CFrame.lookAlong(at, direction, up)
	local back = -vector.normalize(direction)
	local right = vector.cross(up or vector.create(0, 1, 0), back)
	if vector.magnitude(right) < 1e-6 then
		-- Straight up or down: Roblox keeps the X axis.
		right = vector.create(1, 0, 0)
	end
	right = vector.normalize(right)
	return fromAxes(at, right, vector.cross(back, right), back)
end

function CFrame.lookAt(at, target, up)
	if at == target then
		return CFrame.new(at)
	end
	return CFrame.lookAlong(at, target - at, up)
end

function CFrame.new(...)
	local count = select("#", ...)
	local first, second = ...
	if count == 0 then
		return CFrame.identity
	elseif types.of(first) == "Vector3" then
		if second then
			return CFrame.lookAt(first, second)
		end
		return fromAxes(first, vector.create(1, 0, 0), vector.create(0, 1, 0), vector.create(0, 0, 1))
	end
	for index = 1, count do
		types.expect(select(index, ...), index, "number")
	end
	if count == 3 then
		return CFrame.new(vector.create(...))
	elseif count == 7 then
		return fromQuaternion(...)
	elseif count == 12 then
		return fromComponents(...)
	end
	error(`Invalid number of arguments: {count}`, 0)
end

function CFrame.fromEulerAnglesXYZ(rx, ry, rz)
	local sx, cx, sy, cy, sz, cz = math.sin(rx), math.cos(rx), math.sin(ry), math.cos(ry), math.sin(rz), math.cos(rz)
	-- stylua: ignore
	return fromComponents(
		0, 0, 0,
		cy * cz, -cy * sz, sy,
		cx * sz + sx * sy * cz, cx * cz - sx * sy * sz, -sx * cy,
		sx * sz - cx * sy * cz, sx * cz + cx * sy * sz, cx * cy
	)
end
CFrame.Angles = CFrame.fromEulerAnglesXYZ

function CFrame.fromEulerAnglesYXZ(rx, ry, rz)
	local sx, cx, sy, cy, sz, cz = math.sin(rx), math.cos(rx), math.sin(ry), math.cos(ry), math.sin(rz), math.cos(rz)
	-- stylua: ignore
	return fromComponents(
		0, 0, 0,
		cy * cz + sy * sx * sz, sy * sx * cz - cy * sz, sy * cx,
		cx * sz, cx * cz, -sx,
		cy * sx * sz - sy * cz, sy * sz + cy * sx * cz, cy * cx
	)
end
CFrame.fromOrientation = CFrame.fromEulerAnglesYXZ

function CFrame.fromEulerAngles(rx, ry, rz, order)
	return if order and order.Name == "YXZ"
		then CFrame.fromEulerAnglesYXZ(rx, ry, rz)
		else CFrame.fromEulerAnglesXYZ(rx, ry, rz)
end

function CFrame.fromAxisAngle(axis, angle)
	local unit = vector.normalize(axis) * math.sin(angle / 2)
	return fromQuaternion(0, 0, 0, unit.x, unit.y, unit.z, math.cos(angle / 2))
end

function CFrame.fromMatrix(position, x, y, z)
	return fromAxes(position, x, y, z or vector.normalize(vector.cross(x, y)))
end

function CFrame.fromRotationBetweenVectors(from, to)
	local axis = vector.cross(from, to)
	if vector.magnitude(axis) < 1e-6 then
		return if vector.dot(from, to) > 0 then CFrame.identity else CFrame.Angles(0, math.pi, 0)
	end
	return CFrame.fromAxisAngle(axis, vector.angle(from, to))
end

local methods = {}

local function rotate(self, direction)
	return self.XVector * direction.x + self.YVector * direction.y + self.ZVector * direction.z
end

local function unrotate(self, direction)
	return vector.create(
		vector.dot(self.XVector, direction),
		vector.dot(self.YVector, direction),
		vector.dot(self.ZVector, direction)
	)
end

local function multiply(left, right)
	if types.of(right) == "Vector3" then
		return left.Position + rotate(left, right)
	elseif types.of(right) ~= "CFrame" then
		error(`attempt to perform arithmetic (mul) on CFrame and {types.of(right)}`, 0)
	end
	return fromAxes(
		left.Position + rotate(left, right.Position),
		rotate(left, right.XVector),
		rotate(left, right.YVector),
		rotate(left, right.ZVector)
	)
end

function methods.Inverse(self)
	local x, y, z = self.XVector, self.YVector, self.ZVector
	return fromAxes(
		-unrotate(self, self.Position),
		vector.create(x.x, y.x, z.x),
		vector.create(x.y, y.y, z.y),
		vector.create(x.z, y.z, z.z)
	)
end

-- Each of these takes any number of values and gives as many back.
local function each(change)
	return function(self, ...)
		local results = { ... }
		for index, value in results do
			results[index] = change(self, value)
		end
		return table.unpack(results)
	end
end

methods.ToWorldSpace = each(multiply)
methods.PointToWorldSpace = each(multiply)
methods.VectorToWorldSpace = each(rotate)
methods.VectorToObjectSpace = each(unrotate)
methods.PointToObjectSpace = each(function(self, point)
	return unrotate(self, point - self.Position)
end)
methods.ToObjectSpace = each(function(self, other)
	return multiply(self:Inverse(), other)
end)

function methods.GetComponents(self)
	local p, x, y, z = self.Position, self.XVector, self.YVector, self.ZVector
	return p.x, p.y, p.z, x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z
end
methods.components = methods.GetComponents

function methods.ToEulerAnglesXYZ(self)
	local x, y, z = self.XVector, self.YVector, self.ZVector
	return math.atan2(-z.y, z.z), math.asin(math.clamp(z.x, -1, 1)), math.atan2(-y.x, x.x)
end

function methods.ToEulerAnglesYXZ(self)
	local x, y, z = self.XVector, self.YVector, self.ZVector
	return math.asin(math.clamp(-z.y, -1, 1)), math.atan2(z.x, z.z), math.atan2(x.y, y.y)
end
methods.ToOrientation = methods.ToEulerAnglesYXZ

function methods.ToEulerAngles(self, order)
	return if order and order.Name == "YXZ" then self:ToEulerAnglesYXZ() else self:ToEulerAnglesXYZ()
end

function methods.ToAxisAngle(self)
	local x, y, z = self.XVector, self.YVector, self.ZVector
	local angle = math.acos(math.clamp((x.x + y.y + z.z - 1) / 2, -1, 1))
	local axis = vector.create(y.z - z.y, z.x - x.z, x.y - y.x)
	if vector.magnitude(axis) < 1e-6 then
		return vector.create(1, 0, 0), angle
	end
	return vector.normalize(axis), angle
end

function methods.Orthonormalize(self)
	local x = vector.normalize(self.XVector)
	local z = vector.normalize(vector.cross(x, self.YVector))
	return fromAxes(self.Position, x, vector.cross(z, x), z)
end

function methods.Lerp(self, goal, alpha)
	local turn = multiply(self:Inverse(), goal)
	local axis, angle = turn:ToAxisAngle()
	local turned = multiply(self, CFrame.fromAxisAngle(axis, angle * alpha))
	local position = self.Position + (goal.Position - self.Position) * alpha
	return fromAxes(position, turned.XVector, turned.YVector, turned.ZVector)
end

function methods.AngleBetween(self, other)
	return select(2, multiply(self:Inverse(), other):ToAxisAngle())
end

function methods.FuzzyEq(self, other, epsilon)
	for _, key in { "Position", "XVector", "YVector", "ZVector" } do
		if not self[key]:FuzzyEq(other[key], epsilon) then
			return false
		end
	end
	return true
end

make = types.define("CFrame", {
	methods = methods,
	computed = {
		X = function(self) return self.Position.x end,
		Y = function(self) return self.Position.y end,
		Z = function(self) return self.Position.z end,
		p = function(self) return self.Position end,
		RightVector = function(self) return self.XVector end,
		UpVector = function(self) return self.YVector end,
		LookVector = function(self) return -self.ZVector end,
		lookVector = function(self) return -self.ZVector end,
		Rotation = function(self) return fromAxes(vector.zero, self.XVector, self.YVector, self.ZVector) end,
	},
	operators = {
		__mul = multiply,
		__add = function(self, offset)
			types.expect(offset, 2, "Vector3")
			return fromAxes(self.Position + offset, self.XVector, self.YVector, self.ZVector)
		end,
		__sub = function(self, offset)
			types.expect(offset, 2, "Vector3")
			return fromAxes(self.Position - offset, self.XVector, self.YVector, self.ZVector)
		end,
		__eq = function(a, b)
			return a.Position == b.Position and a.XVector == b.XVector and a.YVector == b.YVector and a.ZVector == b.ZVector
		end,
		__tostring = function(self)
			local components = { self:GetComponents() }
			for index, component in components do
				components[index] = types.text(component)
			end
			return table.concat(components, ", ")
		end,
	},
})

CFrame.identity = fromAxes(vector.zero, vector.create(1, 0, 0), vector.create(0, 1, 0), vector.create(0, 0, 1))

return CFrame
