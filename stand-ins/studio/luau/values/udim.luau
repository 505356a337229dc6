-- UDim and UDim2: a share of the parent plus pixels.

local types = require("types")

local UDim, UDim2 = {}, {}
local makeUDim, makeUDim2

function UDim.new(scale, offset)
	return makeUDim({ Scale = types.single(tonumber(scale) or 0), Offset = math.round(tonumber(offset) or 0) })
end

makeUDim = types.define("UDim", {
	operators = {
		__add = function(a, b) return UDim.new(a.Scale + b.Scale, a.Offset + b.Offset) end,
		__sub = function(a, b) return UDim.new(a.Scale - b.Scale, a.Offset - b.Offset) end,
		__unm = function(self) return UDim.new(-self.Scale, -self.Offset) end,
		__eq = function(a, b) return a.Scale == b.Scale and a.Offset == b.Offset end,
		__tostring = function(self) return `{types.text(self.Scale)}, {self.Offset}` end,
	},
})

function UDim2.new(xScale, xOffset, yScale, yOffset)
	if types.of(xScale) == "UDim" then
		return makeUDim2({ X = xScale, Y = xOffset })
	end
	return makeUDim2({ X = UDim.new(xScale, xOffset), Y = UDim.new(yScale, yOffset) })
end

function UDim2.fromScale(x, y)
	return UDim2.new(x, 0, y, 0)
end

function UDim2.fromOffset(x, y)
	return UDim2.new(0, x, 0, y)
end

makeUDim2 = types.define("UDim2", {
	methods = {
		Lerp = function(self, goal, alpha)
			local function between(from, to)
				return from + (to - from) * alpha
			end
			return UDim2.new(
				between(self.X.Scale, goal.X.Scale),
				between(self.X.Offset, goal.X.Offset),
				between(self.Y.Scale, goal.Y.Scale),
				between(self.Y.Offset, goal.Y.Offset)
			)
		end,
	},
	computed = {
		Width = function(self) return self.X end,
		Height = function(self) return self.Y end,
	},
	operators = {
		__add = function(a, b) return UDim2.new(a.X + b.X, a.Y + b.Y) end,
		__sub = function(a, b) return UDim2.new(a.X - b.X, a.Y - b.Y) end,
		__unm = function(self) return UDim2.new(-self.X, -self.Y) end,
		__eq = function(a, b) return a.X == b.X and a.Y == b.Y end,
		__tostring = function(self) return `\{{self.X}}, \{{self.Y}}` end,
	},
})

return { UDim = UDim, UDim2 = UDim2 }
