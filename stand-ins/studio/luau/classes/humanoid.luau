-- Figures that live, walk and jump.

local animations = require("classes/animations")
local classes = require("classes")
local instances = require("instances")
local players = require("services/players")
local scheduler = require("scheduler")
local tools = require("classes/tools")
local types = require("types")
local values = require("values")

local Enum, Vector3 = values.Enum, values.Vector3
local get, set, state = instances.get, instances.set, instances.state

local function rootOf(self)
	local character = state(self).parent
	return character and instances.findChild(character, "HumanoidRootPart")
end

local function changeState(self, to)
	local from = state(self).now or Enum.HumanoidStateType.Running
	if from ~= to then
		state(self).now = to
		instances.fire(self, "StateChanged", from, to)
	end
end

local function die(self)
	local player = state(self).world and players.ofCharacter(state(self).world, state(self).parent)
	changeState(self, Enum.HumanoidStateType.Dead)
	instances.fire(self, "Died")
	local world = state(self).world
	if player and world.side == "Server" and get(world:service("Players"), "CharacterAutoLoads") then
		scheduler.later(world.context, function()
			if state(player).world then
				players.spawn(player)
			end
		end, get(world:service("Players"), "RespawnTime"))
	end
end

local function accessoriesOf(self)
	local found = {}
	for _, child in instances.children(state(self).parent) do
		if instances.isA(child, "Accoutrement") then
			table.insert(found, child)
		end
	end
	return found
end

-- A client may dress only the figures that it has made itself.
local function applyDescription(self)
	if state(self).origin then
		error("Humanoid::ApplyDescription() can only be called by the backend server", 0)
	end
end

classes.describe({
	Humanoid = {
		defaults = {
			Health = 100,
			MaxHealth = 100,
			WalkSpeed = 16,
			JumpPower = 50,
			JumpHeight = 7.2,
			UseJumpPower = true,
			AutoRotate = true,
			BreakJointsOnDeath = true,
			RequiresNeck = true,
			NameDisplayDistance = 100,
			HealthDisplayDistance = 100,
			FloorMaterial = Enum.Material.Air,
			MaxSlopeAngle = 89,
		},
		read = {
			RootPart = rootOf,
			MoveDirection = function(self) return state(self).direction or Vector3.zero end,
		},
		write = {
			Health = function(self, health)
				set(self, "Health", math.clamp(health, 0, get(self, "MaxHealth")))
			end,
			Jump = function(self, jumps)
				if jumps then
					state(self).wantsJump = true
				end
			end,
		},
		changed = {
			Health = function(self, health, before)
				instances.fire(self, "HealthChanged", health)
				if health <= 0 and before > 0 then
					die(self)
				end
			end,
		},
		methods = {
			TakeDamage = function(self, amount)
				amount = types.expect(amount, 1, "number")
				local character = state(self).parent
				if not (character and character:FindFirstChildOfClass("ForceField")) then
					self.Health = get(self, "Health") - amount
				end
			end,
			MoveTo = function(self, goal, part)
				types.expect(goal, 1, "Vector3")
				-- A player's character walks on his client, whoever sends it.
				local owner = players.ofCharacter(state(self).world, state(self).parent)
				local walker = if owner and state(self).twin then state(self).twin else self
				state(walker).goal = { point = goal, part = part, patience = 8, askedOf = self }
			end,
			Move = function(self, direction)
				state(self).direction = if direction.Magnitude > 0 then direction.Unit else Vector3.zero
			end,
			GetState = function(self)
				return state(self).now or Enum.HumanoidStateType.Running
			end,
			ChangeState = function(self, to)
				if to == Enum.HumanoidStateType.Jumping then
					state(self).wantsJump = "even in the air"
				end
				changeState(self, to)
			end,
			SetStateEnabled = function() end,
			GetStateEnabled = function() return true end,
			EquipTool = function(self, tool)
				local far = state(self).origin
				if far then
					far:EquipTool(state(tool).origin)
				else
					tools.take(state(self).parent, types.expect(tool, 1, "Instance"))
				end
			end,
			UnequipTools = function(self)
				tools.putAway(state(state(self).origin or self).parent)
			end,
			GetAppliedDescription = function()
				return instances.create("HumanoidDescription")
			end,
			ApplyDescription = applyDescription,
			ApplyDescriptionAsync = applyDescription,
			AddAccessory = function(self, accessory)
				instances.setParent(types.expect(accessory, 1, "Instance"), state(self).parent)
			end,
			GetAccessories = accessoriesOf,
			RemoveAccessories = function(self)
				for _, accessory in accessoriesOf(self) do
					instances.destroy(accessory)
				end
			end,
			LoadAnimation = animations.load,
			GetPlayingAnimationTracks = animations.playing,
		},
	},
})

return { changeState = changeState, rootOf = rootOf }
