-- Ground that is filled in rather than built of parts.

local classes = require("classes")
local instances = require("instances")
local types = require("types")
local values = require("values")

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

-- Later fills take the place of what they cover; air only takes away whole fills.
local function fill(self, frame, size, material, isBall)
	types.expect(material, 3, "EnumItem")
	local fills = {}
	for _, solid in instances.state(self).Fills or {} do
		local offset = frame:PointToObjectSpace(solid.frame.Position):Abs()
		local reach = solid.size / 2
		local covered = offset.X + reach.X <= size.X / 2 and offset.Y + reach.Y <= size.Y / 2 and offset.Z + reach.Z <= size.Z / 2
		if not covered then
			table.insert(fills, solid)
		end
	end
	if material ~= Enum.Material.Air then
		table.insert(fills, { frame = frame, size = size, material = material, isBall = isBall })
	end
	instances.set(self, "Fills", fills)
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

return nil
