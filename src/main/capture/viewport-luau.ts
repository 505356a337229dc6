/**
 * Luau that prepares the running game for a picture and puts it back afterwards. Nothing that a chunk keeps in globals
 * reaches the next one, so what was there before stands in attributes of the instances themselves. An attribute that is
 * there already stays: preparing twice still leads back to the very first state.
 */
import { luauString } from '../studio/luau.ts'

const PLAYER_GUI = `
local player = game:GetService("Players").LocalPlayer
local playerGui = player and player:FindFirstChildOfClass("PlayerGui")`

/** Declares `isKept`: true for the screens with these names, or with more behind the name and a "_". */
const isKeptCode = (keepNames: string[]) => `${PLAYER_GUI}
local function isKept(name)
	for _, kept in { ${keepNames.map(luauString).join(', ')} } do
		if name == kept or string.sub(name, 1, #kept + 1) == kept .. "_" then return true end
	end
	return false
end`

/** Shows only the screens with these names. */
export const buildFocusScreenGuisCode = (keepNames: string[]) => `${isKeptCode(keepNames)}
if not player then return "no LocalPlayer" end
if not playerGui then return "no PlayerGui" end

for _, gui in playerGui:GetChildren() do
	if gui:IsA("ScreenGui") then
		if gui:GetAttribute("__OrvaneFocusPrev") == nil then gui:SetAttribute("__OrvaneFocusPrev", gui.Enabled) end
		gui.Enabled = isKept(gui.Name)
	end
end
return "focused"`

export const SCREENS_MISSING = 'missing: '

/** When no screen has one of these names, the returned text begins with `SCREENS_MISSING` and lists those that exist. */
export const buildFindScreenGuisCode = (keepNames: string[]) => `${isKeptCode(keepNames)}
local names = {}
for _, gui in if playerGui then playerGui:GetChildren() else {} do
	if gui:IsA("ScreenGui") then
		if isKept(gui.Name) then return "found" end
		table.insert(names, gui.Name)
	end
end
return "${SCREENS_MISSING}" .. table.concat(names, ", ")`

export const RESTORE_SCREEN_GUIS_CODE = `${PLAYER_GUI}
local status = "nothing"
for _, gui in if playerGui then playerGui:GetChildren() else {} do
	local wasEnabled = gui:GetAttribute("__OrvaneFocusPrev")
	if gui:IsA("ScreenGui") and wasEnabled ~= nil then
		pcall(function() gui.Enabled = wasEnabled end)
		gui:SetAttribute("__OrvaneFocusPrev", nil)
		status = "restored"
	end
end
return status`

const EACH_LAYER = `${PLAYER_GUI}
local function eachLayer(visit)
	local function visitAll(parent)
		for _, gui in parent:GetChildren() do
			if gui:IsA("LayerCollector") then pcall(visit, gui) end
		end
	end
	if playerGui then visitAll(playerGui) end
	-- Not every Studio lets tools in here.
	pcall(function() visitAll(game:GetService("CoreGui")) end)
end`

/** Hides what Studio itself draws over the game while somebody takes pictures. */
export const buildHideCaptureChromeCode = () => `${EACH_LAYER}
eachLayer(function(gui)
	local name = string.lower(gui.Name)
	if name ~= "devcameragui" and not string.find(name, "freecam", 1, true) and not string.find(name, "captures", 1, true) then
		return
	end
	if gui:GetAttribute("__OrvaneChromePrev") == nil then gui:SetAttribute("__OrvaneChromePrev", gui.Enabled) end
	gui.Enabled = false
end)
return "chrome-hidden"`

export const RESTORE_CAPTURE_CHROME_CODE = `${EACH_LAYER}
eachLayer(function(gui)
	local wasEnabled = gui:GetAttribute("__OrvaneChromePrev")
	if wasEnabled == nil then return end
	pcall(function() gui.Enabled = wasEnabled end)
	gui:SetAttribute("__OrvaneChromePrev", nil)
end)
return "restored"`
