-- `game` and the settings that hang on it.

local assets = require("assets")
local backend = require("backend")
local types = require("types")
local classes = require("classes")
local instances = require("instances")
local values = require("values")

local function worldOf(self)
	return instances.state(self).world
end

classes.describe({
	ServiceProvider = {
		methods = {
			GetService = function(self, className)
				return worldOf(self):service(types.expect(className, 1, "string"))
					or error(`'{className}' is not a valid Service name`, 0)
			end,
			FindService = function(self, className)
				return worldOf(self):service(types.expect(className, 1, "string"))
			end,
		},
	},
	DataModel = {
		defaults = { PlaceVersion = 1, JobId = "" },
		read = {
			CreatorId = function()
				return if backend.groupId > 0 then backend.groupId else 1
			end,
			CreatorType = function()
				return if backend.groupId > 0 then values.Enum.CreatorType.Group else values.Enum.CreatorType.User
			end,
			Workspace = function(self)
				return worldOf(self):service("Workspace")
			end,
			RunService = function(self)
				return worldOf(self):service("RunService")
			end,
		},
		methods = {
			IsLoaded = function()
				return true
			end,
			GetObjects = function(_, address)
				return assets.objects(types.expect(address, 1, "string"))
			end,
			BindToClose = function(self, callback)
				table.insert(worldOf(self).closing, callback)
			end,
		},
	},
})

return nil
