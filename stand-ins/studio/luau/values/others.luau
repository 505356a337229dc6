-- The smaller value types.

local types = require("types")
local enums = require("values/enums")
local Vector2 = require("values/vector2")
local CFrame = require("values/cframe")

local others = {}

local makeRect = types.define("Rect", {
	computed = {
		Width = function(self) return self.Max.X - self.Min.X end,
		Height = function(self) return self.Max.Y - self.Min.Y end,
	},
	operators = {
		__eq = function(a, b) return a.Min == b.Min and a.Max == b.Max end,
		__tostring = function(self) return `{self.Min}, {self.Max}` end,
	},
})

others.Rect = {
	new = function(a, b, c, d)
		if types.of(a) == "Vector2" then
			return makeRect({ Min = a, Max = b })
		end
		return makeRect({ Min = Vector2.new(a, b), Max = Vector2.new(c, d) })
	end,
}

local makeRay
makeRay = types.define("Ray", {
	methods = {
		ClosestPoint = function(self, point)
			return self.Origin + self.Unit.Direction * math.max(0, (point - self.Origin):Dot(self.Unit.Direction))
		end,
		Distance = function(self, point) return (self:ClosestPoint(point) - point).Magnitude end,
	},
	computed = {
		Unit = function(self) return makeRay({ Origin = self.Origin, Direction = self.Direction.Unit }) end,
	},
	operators = {
		__tostring = function(self) return `\{{self.Origin}}, \{{self.Direction}}` end,
	},
})

others.Ray = {
	new = function(origin, direction)
		return makeRay({ Origin = origin or vector.zero, Direction = direction or vector.zero })
	end,
}

local makeRegion = types.define("Region3", {
	methods = {
		-- The smallest region around this one whose corners lie on the grid.
		ExpandToGrid = function(self, resolution)
			local center, half = self.CFrame.Position, self.Size / 2
			local least = ((center - half) / resolution):Floor() * resolution
			local most = ((center + half) / resolution):Ceil() * resolution
			return others.Region3.new(least, most)
		end,
	},
	operators = { __tostring = function(self) return `{self.CFrame}; {self.Size}` end },
})

others.Region3 = {
	new = function(least, most)
		return makeRegion({ CFrame = CFrame.new((least + most) / 2), Size = most - least })
	end,
}

local makeFont
makeFont = types.define("Font", {
	computed = {
		Bold = function(self) return self.Weight.Value >= 600 end,
	},
	operators = {
		__eq = function(a, b) return a.Family == b.Family and a.Weight == b.Weight and a.Style == b.Style end,
		__tostring = function(self)
			return `Font \{ Family = {self.Family}, Weight = {self.Weight.Name}, Style = {self.Style.Name} }`
		end,
	},
})

-- Where a font's file or weight has another name than the enum.
local FONT_FAMILIES = { Gotham = "GothamSSm", SourceSans = "SourceSansPro", Legacy = "LegacyArial", Code = "Inconsolata" }
local FONT_WEIGHTS = { Semibold = "SemiBold", Black = "Heavy" }

local function newFont(family, weight, style)
	return makeFont({
		Family = types.expect(family, 1, "string"),
		Weight = weight or enums.FontWeight.Regular,
		Style = style or enums.FontStyle.Normal,
	})
end

others.Font = {
	new = newFont,
	fromName = function(name, weight, style)
		return newFont(`rbxasset://fonts/families/{name}.json`, weight, style)
	end,
	fromId = function(id, weight, style)
		return newFont(`rbxassetid://{id}`, weight, style)
	end,
	fromEnum = function(font)
		local family, weight = font.Name, nil
		for _, ending in { "ExtraBold", "Bold", "Semibold", "Medium", "Light", "Black" } do
			if not weight and string.sub(family, -#ending) == ending then
				family = string.sub(family, 1, -#ending - 1)
				weight = enums.FontWeight[FONT_WEIGHTS[ending] or ending]
			end
		end
		return newFont(`rbxasset://fonts/families/{FONT_FAMILIES[family] or family}.json`, weight)
	end,
}

local makeTweenInfo = types.define("TweenInfo", {
	operators = {
		__tostring = function(self)
			return `Time:{self.Time} DelayTime:{self.DelayTime} RepeatCount:{self.RepeatCount} Reverses:{self.Reverses}`
				.. ` EasingDirection:{self.EasingDirection.Name} EasingStyle:{self.EasingStyle.Name}`
		end,
	},
})

others.TweenInfo = {
	new = function(seconds, style, direction, repeats, reverses, delay)
		return makeTweenInfo({
			Time = types.expect(seconds or 1, 1, "number"),
			EasingStyle = types.expectItem(style or "Quad", 2, enums.EasingStyle),
			EasingDirection = types.expectItem(direction or "Out", 3, enums.EasingDirection),
			RepeatCount = repeats or 0,
			Reverses = reverses or false,
			DelayTime = delay or 0,
		})
	end,
}

local makePhysical = types.define("PhysicalProperties", {
	operators = {
		__tostring = function(self) return `{self.Density}, {self.Friction}, {self.Elasticity}` end,
	},
})

others.PhysicalProperties = {
	new = function(density, friction, elasticity, frictionWeight, elasticityWeight)
		if types.of(density) == "EnumItem" then
			density, friction, elasticity = 0.7, 0.3, 0.5
		end
		return makePhysical({
			Density = density,
			Friction = friction or 0.3,
			Elasticity = elasticity or 0.5,
			FrictionWeight = frictionWeight or 1,
			ElasticityWeight = elasticityWeight or 1,
		})
	end,
}

-- What an image or mesh property shows: an address, or an object made while running.
local makeContent = types.define("Content", {
	operators = {
		__eq = function(a, b) return a.Uri == b.Uri and a.Object == b.Object end,
		__tostring = function(self) return self.Uri or self.SourceType.Name end,
	},
	computed = {
		Uri = function() return nil end,
		Object = function() return nil end,
	},
})

others.Content = {
	none = makeContent({ SourceType = enums.ContentSourceType.None }),
	fromUri = function(uri)
		local source = if types.expect(uri, 1, "string") == "" then "None" else "Uri"
		return makeContent({ SourceType = enums.ContentSourceType[source], Uri = if uri == "" then nil else uri })
	end,
	fromObject = function(object)
		return makeContent({ SourceType = enums.ContentSourceType.Object, Object = object })
	end,
	fromAssetId = function(id)
		return makeContent({ SourceType = enums.ContentSourceType.Uri, Uri = `rbxassetid://{id}` })
	end,
}

local makeWaypoint = types.define("PathWaypoint", {})

others.PathWaypoint = {
	new = function(position, action, label)
		return makeWaypoint({
			Position = position,
			Action = action or enums.PathWaypointAction.Walk,
			Label = label or "",
		})
	end,
}

-- Sets of axes and of sides, each member true or false.
for name, members in { Axes = { "X", "Y", "Z" }, Faces = { "Top", "Bottom", "Left", "Right", "Back", "Front" } } do
	local make = types.define(name, {
		operators = {
			__tostring = function(self)
				local named = {}
				for _, member in members do
					if self[member] then
						table.insert(named, member)
					end
				end
				return table.concat(named, ", ")
			end,
		},
	})
	others[name] = {
		new = function(...)
			local set = {}
			for _, member in members do
				set[member] = false
			end
			for _, item in { ... } do
				set[item.Name] = true
			end
			return make(set)
		end,
	}
end

local OPTIONAL = { IncludeInstances = true, ExcludeInstances = true }

-- Search settings are plain records that their owner may change.
local function defineSettings(name, defaults)
	local metatable = types.name({}, name)
	function metatable.__index(_, key)
		if OPTIONAL[key] then
			return nil
		elseif key == "AddToFilter" then
			return function(self, instances)
				local list = if types.of(instances) == "Instance" then { instances } else instances
				local filter = table.clone(self.FilterDescendantsInstances)
				table.move(list, 1, #list, #filter + 1, filter)
				self.FilterDescendantsInstances = filter
			end
		end
		error(`{key} is not a valid member of {name}`, 0)
	end
	function metatable.__newindex(self, key, value)
		if not OPTIONAL[key] then
			error(`{key} is not a valid member of {name}`, 0)
		end
		rawset(self, key, value)
	end
	others[name] = {
		new = function()
			local settings = table.clone(defaults)
			settings.FilterDescendantsInstances = {}
			return setmetatable(settings, metatable)
		end,
	}
end

defineSettings("RaycastParams", {
	FilterType = enums.RaycastFilterType.Exclude,
	IgnoreWater = false,
	CollisionGroup = "Default",
	RespectCanCollide = false,
	BruteForceAllSlow = false,
})
defineSettings("OverlapParams", {
	FilterType = enums.RaycastFilterType.Exclude,
	MaxParts = 0,
	CollisionGroup = "Default",
	RespectCanCollide = false,
	BruteForceAllSlow = false,
})

local randomMeta = types.name({}, "Random")
local randomMethods = {}
local seeds = setmetatable({}, { __mode = "k" })

-- A small generator of its own, so that a seed always gives the same numbers.
local function draw(random): number
	local seed = (seeds[random] * 1103515245 + 12345) % 2147483648
	seeds[random] = seed
	return seed / 2147483648
end

function randomMethods.NextNumber(self, least, most)
	return (least or 0) + draw(self) * ((most or 1) - (least or 0))
end

function randomMethods.NextInteger(self, least, most)
	if most < least then
		error("Random.NextInteger: invalid range", 0)
	end
	return least + math.floor(draw(self) * (most - least + 1))
end

function randomMethods.NextUnitVector(self)
	local z, angle = draw(self) * 2 - 1, draw(self) * 2 * math.pi
	local flat = math.sqrt(1 - z * z)
	return vector.create(flat * math.cos(angle), flat * math.sin(angle), z)
end

function randomMethods.Shuffle(self, list)
	for index = #list, 2, -1 do
		local other = self:NextInteger(1, index)
		list[index], list[other] = list[other], list[index]
	end
end

function randomMethods.Clone(self)
	return others.Random.new(seeds[self])
end

function randomMeta.__index(_, key)
	return randomMethods[key] or error(`{key} is not a valid member of Random`, 0)
end

others.Random = {
	new = function(seed)
		local random = setmetatable({}, randomMeta)
		seeds[random] = math.floor(seed or math.random(2147483647)) % 2147483648
		return random
	end,
}

return others
