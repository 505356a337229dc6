import { luauString } from './luau.ts'
import { pathSegments } from './paths.ts'

const segmentTable = (path: string) => `{ ${pathSegments(path).map(luauString).join(', ')} }`

/** Selects a script in Studio's Explorer; returns "ok", or "not found: " and the name that is missing. */
export const selectScriptInStudioLuau = (path: string): string => `
local instance = game
for _, name in ${segmentTable(path)} do
	instance = instance:FindFirstChild(name)
	if not instance then return "not found: " .. name end
end
game:GetService("Selection"):Set({ instance })
return "ok"`

/** Takes a created script out of the place again; one that is gone already is fine. */
export const buildDestroyScriptCode = (path: string): string => `
local instance = game
for _, name in ${segmentTable(path)} do
	instance = instance and instance:FindFirstChild(name)
end
if instance and instance:IsA("LuaSourceContainer") then
	pcall(instance.Destroy, instance)
end
return "cleaned"`
