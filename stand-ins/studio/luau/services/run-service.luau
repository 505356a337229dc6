local classes = require("classes")
local frames = require("frames")
local instances = require("instances")
local scheduler = require("scheduler")
local types = require("types")

local get = instances.get

local CAMERA_PRIORITY = 200

local function worldOf(self)
	return instances.state(self).world
end

function frames.draw(world: any, seconds: number)
	local camera = instances.state(world:service("Workspace").CurrentCamera)
	local isMoved = get(world:service("Workspace").CurrentCamera, "CameraType").Name == "Scriptable"
	-- Roblox's own camera code moves the camera in its turn. What later code writes is what the frame shows.
	local function moveCamera()
		if not isMoved then
			camera.CFrame, isMoved = nil, true
		end
	end
	camera.drawnAt = world.time
	for _, step in table.clone(world.renderSteps or {}) do
		if step.order > CAMERA_PRIORITY then
			moveCamera()
		end
		scheduler.spawn(step.context, step.callback, seconds)
		scheduler.settle()
	end
	moveCamera()
end

classes.describe({
	RunService = {
		methods = {
			IsClient = function(self) return worldOf(self).side ~= "Server" end,
			IsServer = function(self) return worldOf(self).side ~= "Client" end,
			IsStudio = function() return true end,
			IsEdit = function(self) return worldOf(self).side == "Edit" end,
			IsRunning = function(self) return worldOf(self).side ~= "Edit" end,
			IsRunMode = function(self) return worldOf(self).side ~= "Edit" end,
			BindToRenderStep = function(self, name, priority, callback)
				types.expect(name, 1, "string")
				local world = worldOf(self)
				world.renderSteps = world.renderSteps or {}
				local order = types.expect(if types.of(priority) == "EnumItem" then priority.Value else priority, 2, "number")
				table.insert(world.renderSteps, { name = name, order = order, callback = callback, context = scheduler.context })
				table.sort(world.renderSteps, function(a, b) return a.order < b.order end)
			end,
			UnbindFromRenderStep = function(self, name)
				local steps = worldOf(self).renderSteps or {}
				for index = #steps, 1, -1 do
					if steps[index].name == name then
						table.remove(steps, index)
					end
				end
			end,
		},
	},
})

return nil
