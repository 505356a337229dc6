-- Paths: a straight way, or one around the first thing that stands in it.

local classes = require("classes")
local instances = require("instances")
local space = require("space")
local values = require("values")

local Enum, Vector3 = values.Enum, values.Vector3
local get, state = instances.get, instances.state

-- Rays pass above the ground, and corners are rounded at this distance.
local LIFT = Vector3.new(0, 2, 0)
local CLEARANCE = 4

-- Paths are planned as if no figure stood anywhere.
local function obstacleBetween(world, from, to)
	local settings = values.RaycastParams.new()
	settings.RespectCanCollide = true
	for humanoid in world.humanoids do
		settings:AddToFilter(state(humanoid).parent)
	end
	local hit = space.cast(world, from + LIFT, to - from, settings, 1)
	return hit and hit.Instance
end

-- The corners around a part, in order, at this height.
local function cornersOf(part, height)
	local centre = get(part, "CFrame").Position
	local reach = space.reachOf(get(part, "CFrame"), get(part, "Size")) + Vector3.one * CLEARANCE
	local corners = {}
	for _, side in { { 1, 1 }, { 1, -1 }, { -1, -1 }, { -1, 1 } } do
		table.insert(corners, Vector3.new(centre.X + side[1] * reach.X, height, centre.Z + side[2] * reach.Z))
	end
	return corners
end

local function routeBetween(world, from, to)
	local best, bestLength = { from, to }, math.huge
	local obstacle = obstacleBetween(world, from, to)
	local corners = if obstacle then cornersOf(obstacle, from.Y) else {}
	for index, corner in corners do
		-- Past one corner, or on to one of its neighbours.
		for _, second in { corner, corners[index % 4 + 1], corners[(index + 2) % 4 + 1] } do
			local length = (corner - from).Magnitude + (second - corner).Magnitude + (to - second).Magnitude
			local isFree = obstacleBetween(world, from, corner) ~= obstacle and obstacleBetween(world, second, to) ~= obstacle
			if isFree and length < bestLength then
				best, bestLength = if second == corner then { from, corner, to } else { from, corner, second, to }, length
			end
		end
	end
	return best
end

classes.describe({
	PathfindingService = {
		methods = {
			CreatePath = function(self)
				local path = instances.create("Path")
				state(path).world = state(self).world
				return path
			end,
		},
	},
	Path = {
		methods = {
			ComputeAsync = function(self, from, to)
				state(self).waypoints = {}
				for _, point in routeBetween(state(self).world, from, to) do
					table.insert(state(self).waypoints, values.PathWaypoint.new(point))
				end
				state(self).Status = Enum.PathStatus.Success
			end,
			GetWaypoints = function(self) return state(self).waypoints or {} end,
		},
	},
})

return nil
