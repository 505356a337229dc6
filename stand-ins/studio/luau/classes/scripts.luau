-- Containers of source text.

local classes = require("classes")
local instances = require("instances")
local scripts = require("scripts")

local function forgetResult(self)
	instances.state(self).loaded = nil
end

classes.describe({
	BaseScript = {
		defaults = { Enabled = true },
		entered = scripts.consider,
		moved = scripts.consider,
		left = scripts.stop,
		changed = { Enabled = scripts.consider },
		read = {
			Disabled = function(self)
				return not instances.get(self, "Enabled")
			end,
		},
		write = {
			Disabled = function(self, value)
				instances.set(self, "Enabled", not value)
			end,
		},
	},
	Script = { defaults = { Source = 'print("Hello world!")\n' } },
	ModuleScript = {
		defaults = { Source = "local module = {}\n\nreturn module\n" },
		changed = { Source = forgetResult },
	},
})

return nil
