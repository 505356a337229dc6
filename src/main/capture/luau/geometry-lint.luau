local MAX_FINDINGS = 24
local MAX_FLOATING_NAMES = 8
-- The game goes on while its world is checked, and Studio ends code that never pauses.
local SLICE_SECONDS = 0.05

local findings = {}
local function report(...)
	if #findings < MAX_FINDINGS then table.insert(findings, "[LINT] " .. string.format(...)) end
end

local resumedAt = os.clock()
local function breathe()
	if os.clock() - resumedAt < SLICE_SECONDS then return end
	task.wait()
	resumedAt = os.clock()
end

local function isCharacter(model)
	return model:FindFirstChildOfClass("Humanoid") ~= nil
end

-- What a character wears or holds lies a few models deep.
local function isInCharacter(instance)
	local model = instance:FindFirstAncestorWhichIsA("Model")
	for _ = 1, 4 do
		if not model then return false end
		if isCharacter(model) then return true end
		model = model:FindFirstAncestorWhichIsA("Model")
	end
	return false
end

local parts = {}
-- Those that are visible and stand straight in the world.
local blocks = {}
local characters = {}
local lightCount, brightCount, maxBrightness = 0, 0, 0

local function addPart(instance)
	local frame, size = instance.CFrame, instance.Size
	local center = frame.Position
	-- Physics can throw a part to where no number leads.
	if size.Magnitude <= 0.2 or center ~= center then return end
	local part = {
		instance = instance,
		name = instance.Name,
		size = size,
		center = center,
		top = center.Y + size.Y / 2,
		isVisible = instance.Transparency < 0.95,
	}
	table.insert(parts, part)
	part.order = #parts
	if part.isVisible and math.abs(frame.RightVector.X) > 0.999 and math.abs(frame.UpVector.Y) > 0.999 then
		table.insert(blocks, part)
	end
end

local inCharacter = {}
for _, instance in workspace:GetDescendants() do
	if instance:IsA("BasePart") and not instance:IsA("Terrain") then
		local parent = instance.Parent
		if parent and inCharacter[parent] == nil then inCharacter[parent] = isInCharacter(instance) end
		if parent and not inCharacter[parent] then addPart(instance) end
	elseif instance:IsA("Model") then
		if isCharacter(instance) then table.insert(characters, instance) end
	elseif instance:IsA("Light") and instance.Enabled then
		lightCount += 1
		maxBrightness = math.max(maxBrightness, instance.Brightness)
		if instance.Brightness >= 8 then brightCount += 1 end
	end
	breathe()
end

-- Counts pairs by their names. The first part of the world that is in such a pair is the example.
local function count(counts, name, otherName, part, times)
	counts[name] = counts[name] or {}
	local pair = counts[name][otherName]
	if not pair then
		pair = { times = 0, example = part }
		counts[name][otherName] = pair
	end
	pair.times += times
	if part.order < pair.example.order then pair.example = part end
end

local function reportPairs(counts, text)
	for name, others in counts do
		for otherName, pair in others do
			report(text, name, otherName, pair.times, pair.example.instance:GetFullName())
		end
	end
end

local function overlap(a, b)
	local apart = (a.center - b.center):Abs()
	local difference = (a.size - b.size):Abs()
	local reach = (a.size + b.size) / 2
	local sameX = apart.X < 0.05 and difference.X < 0.05
	local sameY = apart.Y < 0.05 and difference.Y < 0.05
	local sameZ = apart.Z < 0.05 and difference.Z < 0.05
	return (sameX and sameY and (sameZ or apart.Z < reach.Z - 0.1))
		or (sameX and sameZ and apart.Y < reach.Y - 0.1)
		or (sameY and sameZ and apart.X < reach.X - 0.1)
end

-- Compares parts whose centres share a cell. Copies of one part in one place stand there once, with their number.
local overlaps = {}
local cells = {}
for _, part in blocks do
	local cell = part.center // 8
	cells[cell] = cells[cell] or {}
	local isCopy = false
	for _, placed in cells[cell] do
		local other = placed.part
		if overlap(part, other) then count(overlaps, part.name, other.name, part, placed.times) end
		if part.name == other.name and part.center == other.center and part.size == other.size then
			placed.times += 1
			isCopy = true
		end
	end
	if not isCopy then table.insert(cells[cell], { part = part, times = 1 }) end
	breathe()
end
reportPairs(overlaps, "OVERLAP (z-fighting) %s / %s x%d, e.g. %s")

local function sharedLength(a, b, axis)
	local apart = math.abs(a.center[axis] - b.center[axis])
	return math.min(a.size[axis], b.size[axis], (a.size[axis] + b.size[axis]) / 2 - apart)
end

local coplanar = {}
local function compareTops(part, other)
	if
		math.abs(part.top - other.top) > 0.03
		or sharedLength(part, other, "X") <= 0.5
		or sharedLength(part, other, "Z") <= 0.5
		or (part.instance.Color == other.instance.Color and part.instance.Material == other.instance.Material)
	then
		return
	end
	local name, otherName = part.name, other.name
	if otherName < name then name, otherName = otherName, name end
	for _, slab in { part, other } do
		if slab.isSlab then count(coplanar, name, otherName, slab, 1) end
	end
end

-- The ground in fields of 64 studs, stud by stud in height. Each part lies in all fields that it covers; two that share
-- several are compared in the first of these.
local fields = {}
local function compareIn(field, x, z, part)
	for _, list in { field.slabs, if part.isSlab then field.others else nil } do
		for _, other in list do
			if x == math.max(part.first.X, other.first.X) and z == math.max(part.first.Z, other.first.Z) then
				compareTops(part, other)
			end
		end
	end
end

for _, part in blocks do
	part.isSlab = math.max(part.size.X, part.size.Z) >= 12
	part.first = (part.center - part.size / 2) // 64
	local last = (part.center + part.size / 2) // 64
	for x = part.first.X, last.X do
		for z = part.first.Z, last.Z do
			for level = math.round(part.top - 0.03), math.round(part.top + 0.03) do
				local field = fields[Vector3.new(x, level, z)]
				if field then compareIn(field, x, z, part) end
			end
			local place = Vector3.new(x, math.round(part.top), z)
			fields[place] = fields[place] or { slabs = {}, others = {} }
			table.insert(if part.isSlab then fields[place].slabs else fields[place].others, part)
		end
	end
	breathe()
end
reportPairs(coplanar, "COPLANAR (z-fighting, top faces at the same height) %s / %s x%d, e.g. %s: lower, raise or delete one")

-- One other part is enough to lean on.
local surroundings = OverlapParams.new()
-- The bounds of terrain cover the map, so a ray feels for the ground.
local terrain = workspace.Terrain
surroundings.FilterDescendantsInstances = { terrain, table.unpack(characters) }
local ground = RaycastParams.new()
ground.FilterType = Enum.RaycastFilterType.Include
ground.FilterDescendantsInstances = { terrain }
surroundings.MaxParts = 2
local function floats(part)
	local box = part.size + Vector3.one * 0.6
	for _, found in workspace:GetPartBoundsInBox(part.instance.CFrame, box, surroundings) do
		if found ~= part.instance then return false end
	end
	return workspace:Raycast(part.center, Vector3.yAxis * (-part.size.Y / 2 - 0.3), ground) == nil
end

local floating = {}
local floatingNames = {}
for _, part in parts do
	if part.isVisible and part.instance.Anchored and part.instance.CanCollide and floats(part) then
		if not floating[part.name] then
			floating[part.name] = { times = 0, example = part }
			table.insert(floatingNames, part.name)
		end
		floating[part.name].times += 1
	end
	breathe()
end
table.sort(floatingNames, function(a, b) return floating[a].times > floating[b].times end)
for index, name in floatingNames do
	if index > MAX_FLOATING_NAMES then break end
	local times, example = floating[name].times, floating[name].example
	local fullName, center = example.instance:GetFullName(), example.center
	local x, y, z = math.round(center.X), math.round(center.Y), math.round(center.Z)
	report("FLOATING (touches nothing) %s x%d, e.g. %s at (%d, %d, %d)", name, times, fullName, x, y, z)
end

-- The ordinary Baseplate is 16 studs thick: what others stand on may reach as deep as it likes.
local function isGround(part)
	return part.top > -0.5 and math.min(part.size.X, part.size.Z) > part.size.Y * 4
end

local sunk = {}
for _, part in parts do
	local bottom = part.center.Y - part.size.Y / 2
	if bottom < -3 and part.center.Y > -500 and not isGround(part) then table.insert(sunk, part) end
end
if #sunk > 0 then report("BELOW Y=-3: %d part(s), e.g. %s", #sunk, sunk[1].instance:GetFullName()) end

local isClean = #findings == 0
local lighting = game:GetService("Lighting")
report(
	"LIGHTS: %d enabled, max brightness %.1f, %d at 8+; Lighting.Ambient=%s Brightness=%.2f ClockTime=%.1f",
	lightCount, maxBrightness, brightCount, tostring(lighting.Ambient), lighting.Brightness, lighting.ClockTime
)
report("checked %d parts%s", #parts, if isClean then ": no overlap, floating or below-floor parts found" else "")
for _, finding in findings do
	print(finding)
end
