-- All value types by their Roblox name.

local values = table.clone(require("values/others"))

values.Vector3 = require("values/vector3")
values.Vector2 = require("values/vector2")
values.CFrame = require("values/cframe")
values.Color3 = require("values/color3")
values.BrickColor = require("values/brick-color")
values.DateTime = require("values/date-time")
values.Enum = require("values/enums")

for _, group in { require("values/udim"), require("values/ranges") } do
	for name, constructors in group do
		values[name] = constructors
	end
end

return values
