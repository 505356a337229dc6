-- What stands on the screen, in the order in which it is drawn.

local instances = require("instances")

local screens = {}

local get = instances.get

local function sorted(entries)
	table.sort(entries, function(a, b)
		return if a.order == b.order then a.index < b.index else a.order < b.order
	end)
	return entries
end

-- While the place is edited, Studio shows the screens that players will get.
function screens.drawn(world: any): { any }
	local own = if world.localPlayer
		then world.localPlayer:FindFirstChildOfClass("PlayerGui")
		else world:service("StarterGui")
	local shown = {}
	for index, screen in instances.children(own) do
		if instances.isA(screen, "ScreenGui") and get(screen, "Enabled") then
			table.insert(shown, { item = screen, order = get(screen, "DisplayOrder"), index = index })
		end
	end
	local drawn = {}
	local function add(parent)
		local children = {}
		for index, child in instances.children(parent) do
			if instances.isA(child, "GuiObject") and get(child, "Visible") then
				table.insert(children, { item = child, order = get(child, "ZIndex"), index = index })
			elseif instances.isA(child, "Folder") then
				add(child)
			end
		end
		for _, entry in sorted(children) do
			table.insert(drawn, entry.item)
			add(entry.item)
		end
	end
	for _, entry in sorted(shown) do
		add(entry.item)
	end
	return drawn
end

return screens
