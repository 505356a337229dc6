-- Teams and who plays in them.

local classes = require("classes")
local instances = require("instances")

local get, set, state = instances.get, instances.set, instances.state

local function playersOf(team)
	local found = {}
	for _, player in state(team).world:service("Players"):GetPlayers() do
		if get(player, "Team") == team then
			table.insert(found, player)
		end
	end
	return found
end

-- Who joins goes to the smallest of the teams that take everybody.
local function assign(player)
	local world = state(player).world
	local smallest, least = nil, math.huge
	for _, team in if world.side == "Server" then world:service("Teams"):GetTeams() else {} do
		local size = #playersOf(team)
		if get(team, "AutoAssignable") and size < least then
			smallest, least = team, size
		end
	end
	if smallest then
		set(player, "Team", smallest)
	end
end

classes.describe({
	Teams = {
		methods = {
			GetTeams = function(self) return self:GetChildren() end,
		},
	},
	Team = {
		defaults = { AutoAssignable = true },
		methods = { GetPlayers = playersOf },
	},
	Player = {
		entered = assign,
		changed = {
			Team = function(self, team, before)
				set(self, "Neutral", team == nil)
				if before then
					instances.fire(before, "PlayerRemoved", self)
				end
				if team then
					set(self, "TeamColor", get(team, "TeamColor"))
					instances.fire(team, "PlayerAdded", self)
				end
			end,
			TeamColor = function(self, color)
				for _, team in if state(self).world then state(self).world:service("Teams"):GetTeams() else {} do
					if get(team, "TeamColor") == color then
						set(self, "Team", team)
						return
					end
				end
			end,
		},
	},
})

return nil
