-- Who touches what: Touched and TouchEnded.

local instances = require("instances")
local players = require("services/players")
local space = require("space")
local values = require("values")

local touches = {}

local get, state = instances.get, instances.state

-- These parts touch for the whole body, which meets each thing once.
local LIMBS = { "HumanoidRootPart", "Head", "LeftFoot", "RightFoot", "LeftHand", "RightHand" }

local function isBodyPart(part): boolean
	local parent = state(part).parent
	return players.BODY_PARTS[instances.nameOf(part)] == true and parent ~= nil and parent:FindFirstChildOfClass("Humanoid") ~= nil
end

-- What a body meets, each part with the limb that it meets.
local function touchesOf(world, body, limbs, carrier)
	local touching = {}
	-- A figure tells of its own touches with loose parts, which are only looked at while they move.
	local meetsFigures = carrier ~= nil or instances.isA(body, "Model")
	local settings = values.OverlapParams.new()
	settings.FilterDescendantsInstances = { carrier or body }
	settings.BruteForceAllSlow = true
	for _, limb in limbs do
		local near = if get(limb, "CanTouch")
			then space.inBox(world, get(limb, "CFrame"), get(limb, "Size") + vector.one * 0.1, settings)
			else {}
		for _, part in near do
			if get(part, "CanTouch") and not touching[part] and (meetsFigures or not isBodyPart(part)) then
				touching[part] = limb
			end
		end
	end
	return touching
end

-- What the body to which this part belongs has noticed, so that no touch is announced by both parties.
local function touchesKnownTo(part)
	return state(if isBodyPart(part) then state(part).parent else part).touching or {}
end

-- Tells the limbs of a body, and what they meet, of touches that begin or end. A body is a figure or a single part;
-- a part never touches the figure that carries it.
function touches.feel(world: any, body: any, limbs: { any }, carrier: any?)
	local before, now = state(body).touching or {}, touchesOf(world, body, limbs, carrier)
	state(body).touching = now
	for part, limb in now do
		if not before[part] and touchesKnownTo(part)[limb] ~= part then
			instances.fire(part, "Touched", limb)
			instances.fire(limb, "Touched", part)
		end
	end
	for part, limb in before do
		if not now[part] then
			local theirs = touchesKnownTo(part)
			if theirs[limb] == part then
				theirs[limb] = nil
			end
			instances.fire(part, "TouchEnded", limb)
			instances.fire(limb, "TouchEnded", part)
		end
	end
end

function touches.isStale(world: any): boolean
	return world.side ~= "Edit" and world.touchRevision ~= world.partRevision
end

-- Looks at every figure, and at the parts that were added to it: a hitbox, a tool's handle, an accessory.
function touches.update(world: any)
	world.touchRevision = world.partRevision
	local workspace = world:service("Workspace")
	for humanoid in world.humanoids do
		local character = state(humanoid).parent
		if instances.isInside(character, workspace) then
			local limbs = {}
			for _, name in LIMBS do
				table.insert(limbs, instances.findChild(character, name))
			end
			touches.feel(world, character, limbs)
			instances.each(character, function(part)
				if instances.isA(part, "BasePart") and not players.BODY_PARTS[instances.nameOf(part)] then
					touches.feel(world, part, { part }, character)
				end
			end)
		end
	end
end

return touches
