local types = require("types")

local Color3 = {}
local make
local methods = {}

function Color3.new(r, g, b)
	return make({
		R = types.single(tonumber(r) or 0),
		G = types.single(tonumber(g) or 0),
		B = types.single(tonumber(b) or 0),
	})
end

function Color3.fromRGB(r, g, b)
	return Color3.new((r or 0) / 255, (g or 0) / 255, (b or 0) / 255)
end

function Color3.fromHSV(hue, saturation, value)
	local function channel(offset)
		local k = (offset + hue * 6) % 6
		return value - value * saturation * math.clamp(math.min(k, 4 - k), 0, 1)
	end
	return Color3.new(channel(5), channel(3), channel(1))
end

function Color3.fromHex(hex)
	local digits = string.gsub(types.expect(hex, 1, "string"), "^#", "")
	if #digits == 3 then
		digits = string.gsub(digits, ".", "%0%0")
	end
	local r, g, b = string.match(digits, "^(%x%x)(%x%x)(%x%x)$")
	if not r then
		error("Unable to convert characters to hex value", 0)
	end
	return Color3.fromRGB(tonumber(r, 16), tonumber(g, 16), tonumber(b, 16))
end

function Color3.toHSV(color)
	return color:ToHSV()
end

function methods.ToHSV(self)
	local most, least = math.max(self.R, self.G, self.B), math.min(self.R, self.G, self.B)
	local range = most - least
	if range == 0 then
		return 0, 0, most
	end
	local hue = if most == self.R
		then (self.G - self.B) / range
		elseif most == self.G then 2 + (self.B - self.R) / range
		else 4 + (self.R - self.G) / range
	return (hue / 6) % 1, range / most, most
end

function methods.ToHex(self)
	local function digits(channel)
		return math.clamp(math.round(channel * 255), 0, 255)
	end
	return string.format("%02x%02x%02x", digits(self.R), digits(self.G), digits(self.B))
end

function methods.Lerp(self, goal, alpha)
	local function between(from, to)
		return from + (to - from) * alpha
	end
	return Color3.new(between(self.R, goal.R), between(self.G, goal.G), between(self.B, goal.B))
end

make = types.define("Color3", {
	methods = methods,
	computed = {
		r = function(self) return self.R end,
		g = function(self) return self.G end,
		b = function(self) return self.B end,
	},
	operators = {
		__eq = function(a, b) return a.R == b.R and a.G == b.G and a.B == b.B end,
		__tostring = function(self) return string.format("%g, %g, %g", self.R, self.G, self.B) end,
	},
})

return Color3
