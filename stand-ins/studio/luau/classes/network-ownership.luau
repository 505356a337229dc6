-- Who simulates a part. The choice is checked and remembered; parts move the same way whoever owns them.

local classes = require("classes")
local instances = require("instances")
local joints = require("joints")
local types = require("types")

local get, state = instances.get, instances.state

local function isHeldInPlace(part): boolean
	for _, member in joints.assemblyOf(part) do
		for _, joint in joints.of(member) do
			local first, second = get(joint, "Part0"), get(joint, "Part1")
			if get(joint, "Enabled") and first and second and (get(first, "Anchored") or get(second, "Anchored")) then
				return true
			end
		end
	end
	return get(part, "Anchored")
end

local function refusalOf(part): string?
	local world = state(part).world
	if not world or not instances.isInside(part, world:service("Workspace")) then
		return "Can only call Network Ownership API on a part that is descendent of Workspace"
	elseif isHeldInPlace(part) then
		return "Network Ownership API cannot be called on Anchored parts or parts welded to Anchored parts."
	end
	return nil
end

local function checked(method)
	return function(self, ...)
		local refusal = refusalOf(self)
		if refusal then
			error(refusal, 0)
		end
		return method(self, ...)
	end
end

-- An assembly has one owner: { player } for a player, {} for the server, nothing while Roblox chooses.
local function setOwnership(part, ownership)
	for _, member in joints.assemblyOf(part) do
		state(member).ownership = ownership
	end
end

classes.describe({
	BasePart = {
		methods = {
			CanSetNetworkOwnership = function(self)
				local refusal = refusalOf(self)
				return refusal == nil, refusal
			end,
			SetNetworkOwner = checked(function(self, player)
				if player ~= nil and not instances.isA(types.expect(player, 1, "Instance"), "Player") then
					error("SetNetworkOwner only takes player or 'nil' instance as an argument.", 0)
				end
				setOwnership(self, { player })
			end),
			SetNetworkOwnershipAuto = checked(function(self)
				setOwnership(self, nil)
			end),
			GetNetworkOwner = checked(function(self)
				return (state(self).ownership or {})[1]
			end),
			GetNetworkOwnershipAuto = checked(function(self)
				return state(self).ownership == nil
			end),
		},
	},
})

return nil
