-- Values that stand in the tree.

local classes = require("classes")
local values = require("values")

local function whole(self, value)
	require("instances").set(self, "Value", if value >= 0 then math.floor(value) else math.ceil(value))
end

classes.describe({
	IntValue = { write = { Value = whole } },
	BrickColorValue = { defaults = { Value = values.BrickColor.new("Medium stone grey") } },
})

return nil
