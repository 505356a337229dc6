-- The world itself: searching it, and its camera.

local classes = require("classes")
local frames = require("frames")
local instances = require("instances")
local scheduler = require("scheduler")
local space = require("space")
local types = require("types")
local values = require("values")

local CFrame, Vector3, Vector2 = values.CFrame, values.Vector3, values.Vector2
local get, set = instances.get, instances.set

local function worldOf(self)
	return instances.state(self).world
end

-- The size of the viewport in pixels, and where Studio looks at a new place from.
local VIEWPORT = require("layout").viewport
local DEFAULT_VIEW = CFrame.lookAt(Vector3.new(24, 22, 44), Vector3.new(0, 4, 0))

-- Behind the player's character, unless a script has taken the camera or moves it in each frame.
local function watched(camera)
	local world = worldOf(camera)
	local player = world and world.localPlayer
	local character = player and get(player, "Character")
	local state = instances.state(camera)
	local isHeld = state.CFrame and world and state.drawnAt == world.time and frames.needed(world)
	if not character or get(camera, "CameraType").Name == "Scriptable" or isHeld then
		return state.CFrame or DEFAULT_VIEW
	end
	local head = character:GetPivot().Position + Vector3.new(0, 1.5, 0)
	return CFrame.lookAt(head + Vector3.new(0, 5, 14), head)
end

-- A point of the viewport as a ray into the world.
local function rayThrough(camera, x, y, depth)
	local frame = watched(camera)
	local slope = math.tan(math.rad(get(camera, "FieldOfView")) / 2)
	local across = (x / VIEWPORT.X * 2 - 1) * slope * VIEWPORT.X / VIEWPORT.Y
	local direction = frame:VectorToWorldSpace(Vector3.new(across, (1 - y / VIEWPORT.Y * 2) * slope, -1)).Unit
	return values.Ray.new(frame.Position + direction * (depth or 0), direction)
end

local function pointOnViewport(camera, point)
	local seen = watched(camera):PointToObjectSpace(point)
	local slope = math.tan(math.rad(get(camera, "FieldOfView")) / 2)
	local depth = -seen.Z
	local scale = VIEWPORT.Y / 2 / slope / math.max(math.abs(depth), 1e-6)
	local x, y = VIEWPORT.X / 2 + seen.X * scale, VIEWPORT.Y / 2 - seen.Y * scale
	local visible = depth > 0 and x >= 0 and y >= 0 and x <= VIEWPORT.X and y <= VIEWPORT.Y
	return Vector3.new(x, y, depth), visible
end

local function inRegion(self, region, ignored)
	local settings = values.OverlapParams.new()
	settings.FilterDescendantsInstances = if types.of(ignored) == "Instance" then { ignored } else ignored or {}
	return space.inBox(worldOf(self), region.CFrame, region.Size, settings)
end

-- The older way to cast a ray.
local function findOnRay(self, ray, ignored)
	local settings = values.RaycastParams.new()
	settings.FilterDescendantsInstances = if types.of(ignored) == "Instance" then { ignored } else ignored or {}
	local hit = space.cast(worldOf(self), ray.Origin, ray.Direction, settings)
	if not hit then
		return nil, ray.Origin + ray.Direction, Vector3.zero, values.Enum.Material.Air
	end
	return hit.Instance, hit.Position, hit.Normal, hit.Material
end

classes.describe({
	WorldRoot = {
		methods = {
			FindPartOnRay = findOnRay,
			FindPartOnRayWithIgnoreList = findOnRay,
			Raycast = function(self, origin, direction, settings)
				types.expect(origin, 1, "Vector3")
				types.expect(direction, 2, "Vector3")
				return space.cast(worldOf(self), origin, direction, settings)
			end,
			Spherecast = function(self, position, radius, direction, settings)
				return space.cast(worldOf(self), position, direction, settings, radius)
			end,
			Blockcast = function(self, frame, size, direction, settings)
				return space.cast(worldOf(self), frame.Position, direction, settings, math.min(size.X, size.Y, size.Z) / 2)
			end,
			GetPartBoundsInBox = function(self, frame, size, settings)
				return space.inBox(worldOf(self), types.expect(frame, 1, "CFrame"), types.expect(size, 2, "Vector3"), settings)
			end,
			GetPartBoundsInRadius = function(self, position, radius, settings)
				return space.inBall(worldOf(self), position, radius, settings)
			end,
			GetPartsInPart = function(self, part, settings)
				local found = space.inBox(worldOf(self), get(part, "CFrame"), get(part, "Size"), settings)
				table.remove(found, table.find(found, part) or #found + 1)
				return found
			end,
			FindPartsInRegion3 = inRegion,
			FindPartsInRegion3WithIgnoreList = inRegion,
			BulkMoveTo = function(_, parts, frames)
				for index, part in parts do
					set(part, "CFrame", frames[index])
				end
			end,
		},
	},
	Workspace = {
		defaults = { Gravity = 196.2, FallenPartsDestroyHeight = -500, StreamingEnabled = true },
		created = function(self)
			local camera = instances.create("Camera")
			instances.setParent(camera, self)
			set(self, "CurrentCamera", camera)
			instances.setParent(instances.create("Terrain"), self)
		end,
		read = {
			Terrain = function(self)
				return self:FindFirstChildOfClass("Terrain")
			end,
		},
		methods = {
			-- The ground and the view stay.
			ClearAllChildren = function(self)
				for _, child in self:GetChildren() do
					if child ~= self.Terrain and child ~= get(self, "CurrentCamera") then
						instances.destroy(child)
					end
				end
			end,
			GetServerTimeNow = function()
				return scheduler.unixTime()
			end,
		},
	},
	Camera = {
		defaults = {
			FieldOfView = 70,
			ViewportSize = VIEWPORT,
			CameraType = values.Enum.CameraType.Custom,
		},
		read = { CFrame = watched, CoordinateFrame = watched },
		methods = {
			ViewportPointToRay = rayThrough,
			ScreenPointToRay = rayThrough,
			WorldToViewportPoint = pointOnViewport,
			WorldToScreenPoint = pointOnViewport,
		},
	},
})

return nil
