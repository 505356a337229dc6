import type { PlaceOptions } from '../../../../stand-ins/studio/place.ts'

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
local filler = string.rep("System.value = System.value + 1\\n", 48)
for system = 1, 100 do
	local folder = add("Folder", "System" .. system, game.ServerScriptService)
	local start = "\\nfunction System.start" .. system .. "(player)\\nend\\n"
	local source = "local System = { value = 0 }\\n" .. filler .. start .. filler .. "return System"
	for number = 1, 20 do add("ModuleScript", "Module" .. number, folder).Source = source end
end
`,
}
