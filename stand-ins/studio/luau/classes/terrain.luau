-- Ground that is filled in rather than built of parts.

local classes = require("classes")
local instances = require("instances")
local scheduler = require("scheduler")
local space = require("space")
local types = require("types")
local values = require("values")

local terrain = {}

local CFrame, Color3, Vector3, Enum = values.CFrame, values.Color3, values.Vector3, values.Enum

local COLORS = {
	Grass = Color3.fromRGB(111, 126, 62),
	LeafyGrass = Color3.fromRGB(106, 134, 64),
	Sand = Color3.fromRGB(207, 203, 167),
	Rock = Color3.fromRGB(99, 100, 102),
	Water = Color3.fromRGB(12, 84, 92),
	Ground = Color3.fromRGB(140, 130, 104),
	Mud = Color3.fromRGB(121, 112, 98),
	Snow = Color3.fromRGB(235, 253, 255),
	Slate = Color3.fromRGB(88, 89, 86),
	Concrete = Color3.fromRGB(152, 152, 152),
	Asphalt = Color3.fromRGB(80, 84, 84),
}

-- Studs to a side of the cells in which fills find what they may cover.
local CELL = 16
local MAX_CELLS = 64

local function covers(fill, other): boolean
	local offset, reach = fill.frame:PointToObjectSpace(other.frame.Position):Abs(), other.size / 2
	local half = fill.size / 2
	return offset.X + reach.X <= half.X and offset.Y + reach.Y <= half.Y and offset.Z + reach.Z <= half.Z
end

-- Later fills take the place of what they cover; air only takes away whole fills.
local function join(fills, added)
	local all, cells, covered = table.clone(fills), {}, {}
	local function place(fill)
		local cell = (fill.frame.Position / CELL):Floor()
		cells[cell] = cells[cell] or {}
		table.insert(cells[cell], fill)
	end
	local function cover(fill, others)
		for _, other in others or {} do
			covered[other] = covered[other] or covers(fill, other) or nil
		end
	end
	for _, fill in fills do
		place(fill)
	end
	for _, fill in added do
		local center, reach = fill.frame.Position, space.reachOf(fill.frame, fill.size)
		local from, to = ((center - reach) / CELL):Floor(), ((center + reach) / CELL):Floor()
		local spans = to - from + Vector3.one
		if spans.X * spans.Y * spans.Z > MAX_CELLS then
			cover(fill, all)
		else
			for x = from.X, to.X do
				for y = from.Y, to.Y do
					for z = from.Z, to.Z do
						cover(fill, cells[Vector3.new(x, y, z)])
					end
				end
			end
		end
		if fill.material ~= Enum.Material.Air then
			table.insert(all, fill)
			place(fill)
		end
	end
	local left = {}
	for _, fill in all do
		if not covered[fill] then
			table.insert(left, fill)
		end
	end
	return left
end

-- What the terrain consists of now.
function terrain.fillsOf(self: any): { any }
	local own = instances.state(self)
	local added = own.added
	if added then
		own.added = nil
		instances.set(self, "Fills", join(own.Fills or {}, added))
	end
	return own.Fills or {}
end

-- Landscapes are made of thousands of fills, so they are joined together once the code pauses or looks at them.
local function fill(self, frame, size, material, isBall)
	local own = instances.state(self)
	if not own.added then
		own.added = {}
		scheduler.defer(scheduler.context, terrain.fillsOf, nil, self)
		if own.world then
			own.world:countChange(self, "Fills")
		end
	end
	table.insert(own.added, { frame = frame, size = size, material = types.expectItem(material, 3, Enum.Material), isBall = isBall })
end

classes.describe({
	Terrain = {
		methods = {
			FillBlock = function(self, frame, size, material)
				fill(self, types.expect(frame, 1, "CFrame"), types.expect(size, 2, "Vector3"), material, false)
			end,
			FillBall = function(self, center, radius, material)
				fill(self, CFrame.new(types.expect(center, 1, "Vector3")), Vector3.one * radius * 2, material, true)
			end,
			FillCylinder = function(self, frame, height, radius, material)
				fill(self, frame, Vector3.new(radius * 2, height, radius * 2), material, false)
			end,
			FillRegion = function(self, region, _, material)
				fill(self, region.CFrame, region.Size, material, false)
			end,
			FillWedge = function(self, frame, size, material)
				fill(self, frame, size, material, false)
			end,
			Clear = function(self)
				instances.state(self).added = nil
				instances.set(self, "Fills", {})
			end,
			GetMaterialColor = function(self, material)
				local own = instances.state(self).Colors
				return own and own[material.Name] or COLORS[material.Name] or Color3.fromRGB(130, 120, 100)
			end,
			SetMaterialColor = function(self, material, color)
				local own = table.clone(instances.state(self).Colors or {})
				own[material.Name] = color
				instances.set(self, "Colors", own)
			end,
		},
	},
})

return terrain
