import { PATH_WALK, pathLiteral } from './path-luau.ts'

/** Selects a script in Studio's Explorer; returns "ok", or "not found: " and its path. */
export const selectScriptInStudioLuau = (path: string): string => `${PATH_WALK}
local path = ${pathLiteral(path)}
local instance = instancesAt(path)[1]
if not instance then return "not found: " .. path end
game:GetService("Selection"):Set({ instance })
return "ok"`

/** Takes a created script out of the place again; one that is gone already is fine. */
export const buildDestroyScriptCode = (path: string): string => `${PATH_WALK}
for _, instance in instancesAt(${pathLiteral(path)}) do
	if instance:IsA("LuaSourceContainer") then
		pcall(instance.Destroy, instance)
		break
	end
end
return "cleaned"`
