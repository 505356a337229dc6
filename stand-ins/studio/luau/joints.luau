-- Parts that are fixed to each other.

local instances = require("instances")

local joints = {}

local get, state = instances.get, instances.state

local ENDS = { "Part0", "Part1" }
local NONE = {}

-- The joints that hold a part.
function joints.of(part: any): { any }
	return state(part).joints or NONE
end

function joints.forget(joint: any)
	for _, part in state(joint).holds or NONE do
		local list = state(part).joints
		table.remove(list, table.find(list, joint))
	end
	state(joint).holds = nil
end

-- Lists a joint with the parts that it holds now.
function joints.note(joint: any)
	joints.forget(joint)
	local holds = {}
	for _, name in ENDS do
		local part = get(joint, name)
		if part then
			table.insert(holds, part)
			state(part).joints = state(part).joints or {}
			table.insert(state(part).joints, joint)
		end
	end
	state(joint).holds = holds
end

-- A part keeps the axes of its frame at right angles, so that rounding does not add up from move to move.
function joints.place(part: any, frame: any)
	instances.set(part, "CFrame", frame:Orthonormalize())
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

-- All parts that are fixed to this one, near or far, up to those that stand firm. One joint may be left out.
function joints.assemblyOf(part: any, except: any?): { any }
	local found, seen = { part }, { [part] = true }
	local index = 1
	while found[index] do
		for _, joint in joints.of(found[index]) do
			local other = if get(joint, "Part0") == found[index] then get(joint, "Part1") else get(joint, "Part0")
			if joint ~= except and other and get(joint, "Enabled") and not seen[other] and not get(other, "Anchored") then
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
	if isCarrying or not world or #joints.of(part) == 0 then
		return
	end
	local move = frame * before:Inverse()
	joints.carry(function()
		for index, other in joints.assemblyOf(part) do
			if index > 1 then
				joints.place(other, move * get(other, "CFrame"))
			end
		end
	end)
end

-- Moves a part away from what is fixed to it, as its Position and Orientation do: the joints take the new offset.
function joints.moveAlone(part: any, frame: any)
	joints.carry(function()
		joints.place(part, frame)
		-- A joint that changes is noted anew.
		for _, joint in table.clone(joints.of(part)) do
			local first, second = get(joint, "Part0"), get(joint, "Part1")
			if not instances.isA(joint, "JointInstance") or not first or not second then
				continue
			elseif part == first then
				instances.set(joint, "C0", frame:ToObjectSpace(get(second, "CFrame") * get(joint, "C1")))
			else
				instances.set(joint, "C1", frame:ToObjectSpace(get(first, "CFrame") * get(joint, "C0")))
			end
		end
	end)
end

-- Brings the parts of a joint together as it wants them, each with what hangs on it.
function joints.settle(joint: any)
	local first, second = get(joint, "Part0"), get(joint, "Part1")
	if isCarrying or not state(joint).world or not first or not second or not get(joint, "Enabled") then
		return
	end
	local turned = if instances.isA(joint, "Motor6D") then get(joint, "C0") * get(joint, "Transform") else get(joint, "C0")
	local goal = get(first, "CFrame") * turned * get(joint, "C1"):Inverse()
	local moving, move = second, goal * get(second, "CFrame"):Inverse()
	if get(second, "Anchored") then
		moving, move = first, move:Inverse()
	end
	if get(moving, "Anchored") or goal:FuzzyEq(get(second, "CFrame"), 1e-4) then
		return
	end
	joints.carry(function()
		for _, part in joints.assemblyOf(moving, joint) do
			joints.place(part, move * get(part, "CFrame"))
		end
	end)
end

return joints
