-- Ranges and sequences: values that run from one to another.

local types = require("types")

local makeRange = types.define("NumberRange", {
	operators = {
		__eq = function(a, b) return a.Min == b.Min and a.Max == b.Max end,
		__tostring = function(self) return `{types.text(self.Min)} {types.text(self.Max)} ` end,
	},
})

local function newRange(least, most)
	types.expect(least, 1, "number")
	most = most or least
	if least > most then
		error("NumberRange: invalid range", 0)
	end
	return makeRange({ Min = types.single(least), Max = types.single(most) })
end

local makeNumberKeypoint = types.define("NumberSequenceKeypoint", {
	operators = {
		__eq = function(a, b) return a.Time == b.Time and a.Value == b.Value and a.Envelope == b.Envelope end,
		__tostring = function(self)
			return `{types.text(self.Time)} {types.text(self.Value)} {types.text(self.Envelope)} `
		end,
	},
})

local function newNumberKeypoint(at, value, envelope)
	return makeNumberKeypoint({
		Time = types.single(at),
		Value = types.single(value),
		Envelope = types.single(envelope or 0),
	})
end

local makeColorKeypoint = types.define("ColorSequenceKeypoint", {
	operators = {
		__eq = function(a, b) return a.Time == b.Time and a.Value == b.Value end,
		__tostring = function(self)
			local color = self.Value
			return `{types.text(self.Time)} {types.text(color.R)} {types.text(color.G)} {types.text(color.B)} 0 `
		end,
	},
})

local function newColorKeypoint(at, color)
	return makeColorKeypoint({ Time = types.single(at), Value = types.expect(color, 2, "Color3") })
end

local function defineSequence(name, newKeypoint)
	local make = types.define(name, {
		operators = {
			__eq = function(a, b)
				for index, keypoint in a.Keypoints do
					if keypoint ~= b.Keypoints[index] then
						return false
					end
				end
				return #a.Keypoints == #b.Keypoints
			end,
			__tostring = function(self)
				local parts = {}
				for _, keypoint in self.Keypoints do
					table.insert(parts, tostring(keypoint))
				end
				return table.concat(parts)
			end,
		},
	})
	return function(first, last)
		local keypoints = first
		if types.of(first) ~= "table" then
			keypoints = { newKeypoint(0, first), newKeypoint(1, if last == nil then first else last) }
		end
		if #keypoints < 2 or #keypoints > 20 then
			error(`{name}: requires at least 2 keypoints`, 0)
		elseif keypoints[1].Time ~= 0 or keypoints[#keypoints].Time ~= 1 then
			error(`{name} must start at time=0.0 and end at time=1.0`, 0)
		end
		for index = 2, #keypoints do
			if keypoints[index].Time < keypoints[index - 1].Time then
				error(`{name}: all keypoints must be ordered by time`, 0)
			end
		end
		return make({ Keypoints = table.freeze(table.clone(keypoints)) })
	end
end

return {
	NumberRange = { new = newRange },
	NumberSequenceKeypoint = { new = newNumberKeypoint },
	NumberSequence = { new = defineSequence("NumberSequence", newNumberKeypoint) },
	ColorSequenceKeypoint = { new = newColorKeypoint },
	ColorSequence = { new = defineSequence("ColorSequence", newColorKeypoint) },
}
