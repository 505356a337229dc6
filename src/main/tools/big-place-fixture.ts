import type { PlaceOptions } from '../../../stand-ins/studio/place.ts'

/** For tests: a place of 20,000 instances, 2,000 of them scripts of a hundred lines. */
export const bigPlace: PlaceOptions = {
  name: 'Big',
  build: `
local function add(class, name, parent)
	local instance = Instance.new(class)
	instance.Name = name
	instance.Parent = parent
	return instance
end
for district = 1, 100 do
	local folder = add("Folder", "District" .. district, workspace)
	for house = 1, 20 do
		local model = add("Model", "House" .. house, folder)
		for part = 1, 8 do add("Part", "Part" .. part, model) end
	end
end
add("Part", "NeedleInAHaystack", workspace.District100.House20)
for system = 1, 100 do
	local folder = add("Folder", "System" .. system, game.ServerScriptService)
	for number = 1, 20 do
		local lines = { "local System = {}", "" }
		for line = 3, 99 do lines[line] = "System.value" .. line .. " = " .. system * line end
		lines[50] = "function System.start" .. system .. "(player)"
		lines[51] = "end"
		lines[100] = "return System"
		add("ModuleScript", "Module" .. number, folder).Source = table.concat(lines, "\\n")
	end
end
`,
}
