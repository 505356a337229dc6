-- Tools: what players carry in the backpack and hold in the hand.

local classes = require("classes")
local instances = require("instances")
local players = require("services/players")
local values = require("values")

local tools = {}

local CFrame = values.CFrame
local get, set, state = instances.get, instances.set, instances.state

-- From the hand's middle to where it grips, pointing ahead.
local GRIP = CFrame.new(0, -0.15, 0) * CFrame.Angles(-math.pi / 2, 0, 0)

local function holderOf(tool)
	local world, parent = state(tool).world, state(tool).parent
	local isHeld = world and world.side ~= "Edit" and parent and parent:FindFirstChildOfClass("Humanoid")
	return if isHeld then parent else nil
end

local function putInHand(tool, character)
	local hand, handle = instances.findChild(character, "RightHand"), instances.findChild(tool, "Handle")
	if hand and handle then
		local weld = instances.create("Weld")
		set(weld, "Name", "RightGrip")
		set(weld, "Part0", hand)
		set(weld, "Part1", handle)
		set(weld, "C0", GRIP)
		set(weld, "C1", get(tool, "Grip"))
		instances.setParent(weld, hand)
		state(tool).weld = weld
	end
end

-- Notices that somebody took the tool in his hand or put it away.
local function consider(tool)
	local own = state(tool)
	local holder = holderOf(tool)
	if holder == own.holder then
		return
	end
	if own.holder then
		instances.fire(tool, "Unequipped")
	end
	if own.weld then
		instances.destroy(own.weld)
		own.weld = nil
	end
	own.holder = holder
	if holder then
		-- The client gets the server's weld.
		if not own.origin then
			putInHand(tool, holder)
		end
		instances.fire(tool, "Equipped", own.world.localPlayer and own.world.localPlayer:GetMouse())
	end
end

-- What a player does with a tool is heard on both sides.
local function announce(tool, name)
	instances.fire(tool, name)
	if state(tool).origin then
		instances.fire(state(tool).origin, name)
	end
end

function tools.putAway(character: any)
	local player = players.ofCharacter(state(character).world, character)
	for _, child in table.clone(instances.children(character)) do
		if player and instances.isA(child, "Tool") then
			instances.setParent(child, player:FindFirstChildOfClass("Backpack"))
		end
	end
end

function tools.take(character: any, tool: any)
	tools.putAway(character)
	instances.setParent(tool, character)
end

-- Takes the tool with this number in the bar at the bottom of the screen, or puts it away.
function tools.choose(player: any, number: number)
	local character = get(player, "Character")
	if not character then
		return
	end
	local bar = state(character).toolBar or {}
	state(character).toolBar = bar
	for _, place in { player:FindFirstChildOfClass("Backpack"), character } do
		for _, child in instances.children(place) do
			if instances.isA(child, "Tool") and not table.find(bar, child) then
				table.insert(bar, child)
			end
		end
	end
	local tool = bar[number]
	if tool and state(tool).parent == character then
		tools.putAway(character)
	elseif tool then
		tools.take(character, tool)
	end
end

-- The mouse button uses what is in the hand.
function tools.use(character: any, isDown: boolean)
	local tool = character and character:FindFirstChildOfClass("Tool")
	if tool and get(tool, "Enabled") and not get(tool, "ManualActivationOnly") then
		announce(tool, if isDown then "Activated" else "Deactivated")
	end
end

classes.describe({
	Tool = {
		defaults = { Enabled = true, CanBeDropped = true, RequiresHandle = true },
		entered = consider,
		moved = consider,
		methods = {
			Activate = function(self) announce(self, "Activated") end,
			Deactivate = function(self) announce(self, "Deactivated") end,
		},
	},
})

return tools
