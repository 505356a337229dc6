-- Parts that are fixed to each other.

local instances = require("instances")

local joints = {}

local get, state = instances.get, instances.state

local NONE = {}

-- The joints of each part, read anew after one came, went or changed.
local function indexOf(world)
	if world.joints and world.joints.revision == world.jointRevision then
		return world.joints.byPart
	end
	local byPart = {}
	instances.each(world.game, function(instance)
		if instances.isA(instance, "JointInstance") or instances.isA(instance, "WeldConstraint") then
			for _, side in { "Part0", "Part1" } do
				local part = get(instance, side)
				if part then
					byPart[part] = byPart[part] or {}
					table.insert(byPart[part], instance)
				end
			end
		end
	end)
	world.joints = { revision = world.jointRevision, byPart = byPart }
	return byPart
end

function joints.of(part: any): { any }
	local world = state(part).world
	return world and indexOf(world)[part] or NONE
end

-- Whether the one who moves a part moves all that hangs on it as well.
local isCarrying = false

-- Runs what sets the places of whole assemblies, part by part.
function joints.carry(move: () -> ())
	local before = isCarrying
	isCarrying = true
	move()
	isCarrying = before
end

-- All parts that are fixed to this one, near or far, up to those that stand firm.
local function assemblyOf(part)
	local found, seen = { part }, { [part] = true }
	local index = 1
	while found[index] do
		for _, joint in joints.of(found[index]) do
			local other = if get(joint, "Part0") == found[index] then get(joint, "Part1") else get(joint, "Part0")
			if other and get(joint, "Enabled") and not seen[other] and not get(other, "Anchored") then
				seen[other] = true
				table.insert(found, other)
			end
		end
		index += 1
	end
	return found
end

-- Takes along what hangs on a part that moved.
function joints.follow(part: any, frame: any, before: any)
	local world = state(part).world
	if isCarrying or not world or world.side == "Edit" or #joints.of(part) == 0 then
		return
	end
	local move = frame * before:Inverse()
	joints.carry(function()
		for index, other in assemblyOf(part) do
			if index > 1 then
				instances.set(other, "CFrame", move * get(other, "CFrame"))
			end
		end
	end)
end

return joints
