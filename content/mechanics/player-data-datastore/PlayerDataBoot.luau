-- A ModuleScript runs only once something requires it.

local ServerScriptService = game:GetService("ServerScriptService")

local PlayerData = require(ServerScriptService:WaitForChild("PlayerData", 10))
assert(PlayerData.get, "PlayerData must offer get(player)")
