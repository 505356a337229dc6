-- Which parts are where: rays, boxes and spheres through the world.

local instances = require("instances")
local types = require("types")
local values = require("values")

local space = {}

local get = instances.get

-- Studs to a side. Parts that reach over many cells stand in a list of their own.
local CELL = 16
local MAX_CELLS = 64

local resultMeta = types.define("RaycastResult", {
	operators = {
		__tostring = function(self)
			return `RaycastResult\{{self.Instance} @ {self.Position}; normal = {self.Normal}; material = {self.Material.Name}}`
		end,
	},
})

local function cellKey(x: number, y: number, z: number): number
	return (x + 32768) * 4294967296 + (y + 32768) * 65536 + (z + 32768)
end

-- How far the part reaches from its centre along the world's axes.
function space.reachOf(frame: any, size: any): any
	local half = size / 2
	return frame.XVector:Abs() * half.X + frame.YVector:Abs() * half.Y + frame.ZVector:Abs() * half.Z
end

-- The cells of a box; nothing when it reaches over too many of them.
local function cellsOf(box, most: number): { number }?
	local from, to = (box.least / CELL):Floor(), (box.most / CELL):Floor()
	local spans = to - from + vector.one
	if spans.X * spans.Y * spans.Z > most or spans.X ~= spans.X then
		return nil
	end
	local keys = {}
	for x = from.X, to.X do
		for y = from.Y, to.Y do
			for z = from.Z, to.Z do
				table.insert(keys, cellKey(x, y, z))
			end
		end
	end
	return keys
end

local function remove(index, part)
	for _, entry in index.entries[part] or {} do
		index.large[entry] = nil
		for _, key in cellsOf(entry, MAX_CELLS) or {} do
			index.cells[key][entry] = nil
		end
	end
	index.entries[part] = nil
end

-- The solids of a part: its own, or all that terrain was filled with.
local function solidsOf(part): { any }
	if instances.isA(part, "Terrain") then
		return require("classes/terrain").fillsOf(part)
	end
	local isBall = instances.isA(part, "Part") and get(part, "Shape").Name == "Ball"
	return { { frame = get(part, "CFrame"), size = get(part, "Size"), isBall = isBall } }
end

local function add(index, part)
	local entries = {}
	for _, solid in solidsOf(part) do
		local frame, reach = solid.frame, space.reachOf(solid.frame, solid.size)
		local entry = {
			part = part,
			frame = frame,
			half = solid.size / 2,
			isBall = solid.isBall,
			material = solid.material,
			least = frame.Position - reach,
			most = frame.Position + reach,
		}
		table.insert(entries, entry)
		local cells = cellsOf(entry, MAX_CELLS)
		if not cells then
			index.large[entry] = true
		end
		for _, key in cells or {} do
			index.cells[key] = index.cells[key] or {}
			index.cells[key][entry] = true
		end
	end
	index.entries[part] = entries
end

-- The world's parts by cell, brought up to date with those that moved.
local function indexOf(world)
	world.space = world.space or { entries = {}, large = {}, cells = {} }
	if next(world.moved) then
		local workspace = world:service("Workspace")
		for part in world.moved do
			remove(world.space, part)
			if instances.state(part).world == world and instances.isInside(part, workspace) then
				add(world.space, part)
			end
		end
		world.moved = {}
	end
	return world.space
end

-- Visits every part whose surroundings meet the box, until the visitor has enough.
local function near(index, box, visit: (any) -> boolean?)
	local seen = {}
	local function look(entries): boolean?
		for entry in entries do
			if not seen[entry] then
				seen[entry] = true
				local apart = entry.least.X > box.most.X
					or entry.least.Y > box.most.Y
					or entry.least.Z > box.most.Z
					or entry.most.X < box.least.X
					or entry.most.Y < box.least.Y
					or entry.most.Z < box.least.Z
				if not apart and visit(entry) then
					return true
				end
			end
		end
		return false
	end
	local cells = cellsOf(box, MAX_CELLS * 8)
	if look(index.large) then
		return
	end
	for _, key in cells or {} do
		if index.cells[key] and look(index.cells[key]) then
			return
		end
	end
	if not cells then
		for _, entries in index.cells do
			if look(entries) then
				return
			end
		end
	end
end

local function setOf(list: { any }?, set: any?): any
	set = set or {}
	for _, instance in list or {} do
		set[instance] = true
	end
	return set
end

local function isUnder(part, listed): boolean
	if next(listed) == nil then
		return false
	end
	local current = part
	while current and not listed[current] do
		current = instances.state(current).parent
	end
	return current ~= nil
end

-- Whether the search settings want this part.
local function filterOf(settings: any): (any) -> boolean
	if not settings then
		return function(part)
			return get(part, "CanQuery")
		end
	end
	local excluded, included = setOf(settings.ExcludeInstances), settings.IncludeInstances and setOf(settings.IncludeInstances)
	if settings.FilterType.Name == "Include" then
		included = included or setOf(settings.FilterDescendantsInstances)
	else
		setOf(settings.FilterDescendantsInstances, excluded)
	end
	return function(part)
		if not get(part, "CanQuery") and not settings.BruteForceAllSlow then
			return false
		elseif settings.RespectCanCollide and not get(part, "CanCollide") then
			return false
		end
		return not isUnder(part, excluded) and (not included or isUnder(part, included))
	end
end

-- Two boxes meet unless some axis keeps them apart.
local function boxesMeet(a, b): boolean
	local between = b.frame.Position - a.frame.Position
	local axesA = { a.frame.XVector, a.frame.YVector, a.frame.ZVector }
	local axesB = { b.frame.XVector, b.frame.YVector, b.frame.ZVector }
	local function parted(axis)
		if vector.dot(axis, axis) < 1e-6 then
			return false
		end
		local reach = math.abs(vector.dot(axis, axesA[1])) * a.half.X
			+ math.abs(vector.dot(axis, axesA[2])) * a.half.Y
			+ math.abs(vector.dot(axis, axesA[3])) * a.half.Z
			+ math.abs(vector.dot(axis, axesB[1])) * b.half.X
			+ math.abs(vector.dot(axis, axesB[2])) * b.half.Y
			+ math.abs(vector.dot(axis, axesB[3])) * b.half.Z
		return math.abs(vector.dot(axis, between)) >= reach
	end
	for index = 1, 3 do
		if parted(axesA[index]) or parted(axesB[index]) then
			return false
		end
	end
	for _, axisA in axesA do
		for _, axisB in axesB do
			if parted(vector.cross(axisA, axisB)) then
				return false
			end
		end
	end
	return true
end

-- The parts whose boxes meet this box.
function space.inBox(world: any, frame: any, size: any, settings: any): { any }
	local wanted = filterOf(settings)
	local reach = space.reachOf(frame, size)
	local box = { frame = frame, half = size / 2, least = frame.Position - reach, most = frame.Position + reach }
	local found = {}
	local limit = if settings and settings.MaxParts > 0 then settings.MaxParts else math.huge
	near(indexOf(world), box, function(entry)
		if boxesMeet(box, entry) and wanted(entry.part) then
			table.insert(found, entry.part)
		end
		return #found >= limit
	end)
	return found
end

-- Where a ray enters a box, in the box's own space: the share of the ray and the side it meets.
local function enterBox(origin, direction, half): (number?, any)
	local enter, leave, normal = -math.huge, math.huge, nil
	for _, axis in { "X", "Y", "Z" } do
		local from, along, reach = origin[axis], direction[axis], half[axis]
		if math.abs(along) < 1e-9 then
			if math.abs(from) > reach then
				return nil, nil
			end
		else
			local near, far = (-reach - from) / along, (reach - from) / along
			local side = -math.sign(along)
			if near > far then
				near, far = far, near
			end
			if near > enter then
				enter = near
				normal = vector.create(if axis == "X" then side else 0, if axis == "Y" then side else 0, if axis == "Z" then side else 0)
			end
			leave = math.min(leave, far)
		end
	end
	-- A ray that starts inside a part does not meet it.
	if enter > leave or enter < 0 or enter > 1 then
		return nil, nil
	end
	return enter, normal
end

local function enterBall(origin, direction, radius): (number?, any)
	local a, b = vector.dot(direction, direction), vector.dot(origin, direction)
	local inside = b * b - a * (vector.dot(origin, origin) - radius * radius)
	if inside < 0 or a == 0 then
		return nil, nil
	end
	local share = (-b - math.sqrt(inside)) / a
	if share < 0 or share > 1 then
		return nil, nil
	end
	return share, vector.normalize(origin + direction * share)
end

-- The first part that a ray meets. `grown` makes every part that much larger on each side, which casts a ball.
function space.cast(world: any, origin: any, direction: any, settings: any, grown: number?): any
	local wanted = filterOf(settings)
	local target = origin + direction
	local margin = vector.one * (grown or 0)
	local box = { least = origin:Min(target) - margin, most = origin:Max(target) + margin }
	local best, bestNormal, bestEntry = math.huge, nil, nil
	near(indexOf(world), box, function(entry)
		local from = entry.frame:PointToObjectSpace(origin)
		local along = entry.frame:VectorToObjectSpace(direction)
		local share, normal
		if entry.isBall then
			share, normal = enterBall(from, along, entry.half.X + margin.X)
		else
			share, normal = enterBox(from, along, entry.half + margin)
		end
		if share and share < best and wanted(entry.part) then
			best, bestNormal, bestEntry = share, entry.frame:VectorToWorldSpace(normal), entry
		end
		return false
	end)
	if not bestEntry then
		return nil
	end
	return resultMeta({
		Instance = bestEntry.part,
		Position = origin + direction * best,
		Normal = bestNormal,
		Distance = vector.magnitude(direction) * best,
		Material = bestEntry.material or get(bestEntry.part, "Material"),
	})
end

function space.inBall(world: any, center: any, radius: number, settings: any): { any }
	local found = {}
	for _, part in space.inBox(world, values.CFrame.new(center), vector.one * radius * 2, settings) do
		local offset = get(part, "CFrame"):PointToObjectSpace(center)
		local half = get(part, "Size") / 2
		if vector.magnitude(offset - vector.clamp(offset, -half, half)) <= radius then
			table.insert(found, part)
		end
	end
	return found
end

return space
