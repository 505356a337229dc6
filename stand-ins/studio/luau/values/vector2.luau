local types = require("types")

local make
local methods = {}

local function new(x, y)
	return make({ X = types.single(tonumber(x) or 0), Y = types.single(tonumber(y) or 0) })
end

function methods.Dot(self, other)
	return self.X * other.X + self.Y * other.Y
end

function methods.Cross(self, other)
	return self.X * other.Y - self.Y * other.X
end

function methods.Lerp(self, goal, alpha)
	return self + (goal - self) * alpha
end

function methods.Angle(self, other, signed)
	local angle = math.atan2(self:Cross(other), self:Dot(other))
	return if signed then angle else math.abs(angle)
end

function methods.FuzzyEq(self, other, epsilon)
	return (self - other).Magnitude <= (epsilon or 1e-5)
end

for name, change in { Abs = math.abs, Ceil = math.ceil, Floor = math.floor, Sign = math.sign } do
	methods[name] = function(self)
		return new(change(self.X), change(self.Y))
	end
end

for name, choose in { Max = math.max, Min = math.min } do
	methods[name] = function(self, ...)
		local x, y = self.X, self.Y
		for _, other in { ... } do
			x, y = choose(x, other.X), choose(y, other.Y)
		end
		return new(x, y)
	end
end

-- Each operator takes another Vector2 or a number.
local function operator(name, compute)
	return function(left, right)
		local leftType, rightType = types.of(left), types.of(right)
		if leftType == "number" and name ~= "add" and name ~= "sub" then
			return new(compute(left, right.X), compute(left, right.Y))
		elseif rightType == "number" and name ~= "add" and name ~= "sub" then
			return new(compute(left.X, right), compute(left.Y, right))
		elseif leftType ~= "Vector2" or rightType ~= "Vector2" then
			error(`attempt to perform arithmetic ({name}) on {leftType} and {rightType}`, 0)
		end
		return new(compute(left.X, right.X), compute(left.Y, right.Y))
	end
end

make = types.define("Vector2", {
	methods = methods,
	computed = {
		Magnitude = function(self)
			return math.sqrt(self.X * self.X + self.Y * self.Y)
		end,
		Unit = function(self)
			return self / self.Magnitude
		end,
	},
	operators = {
		__add = operator("add", function(a, b) return a + b end),
		__sub = operator("sub", function(a, b) return a - b end),
		__mul = operator("mul", function(a, b) return a * b end),
		__div = operator("div", function(a, b) return a / b end),
		__idiv = operator("idiv", function(a, b) return a // b end),
		__unm = function(self) return new(-self.X, -self.Y) end,
		__eq = function(a, b) return a.X == b.X and a.Y == b.Y end,
		__tostring = function(self) return `{types.text(self.X)}, {types.text(self.Y)}` end,
	},
})

return { new = new, zero = new(0, 0), one = new(1, 1), xAxis = new(1, 0), yAxis = new(0, 1) }
