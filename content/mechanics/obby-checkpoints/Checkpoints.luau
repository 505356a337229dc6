-- Remembers each player's furthest checkpoint as their respawn location, and runs the kill bricks.

local Players = game:GetService("Players")
local Workspace = game:GetService("Workspace")

local checkpointFolder = assert(Workspace:WaitForChild("Checkpoints", 10), "Checkpoints is missing")
local killBrickFolder = assert(Workspace:WaitForChild("KillBricks", 10), "KillBricks is missing")

local checkpoints: { [number]: SpawnLocation } = {}

local function stageOf(player: Player): IntValue
	local leaderstats = player:FindFirstChild("leaderstats")
	if not leaderstats then
		leaderstats = Instance.new("Folder")
		leaderstats.Name = "leaderstats"
		leaderstats.Parent = player
	end
	local stage = leaderstats:FindFirstChild("Stage")
	if not stage then
		stage = Instance.new("IntValue")
		stage.Name = "Stage"
		stage.Value = 1
		stage.Parent = leaderstats
	end
	return stage :: IntValue
end

local function onCheckpointTouched(number: number, hit: BasePart)
	local character = hit:FindFirstAncestorOfClass("Model")
	local player = character and Players:GetPlayerFromCharacter(character)
	if not player then
		return
	end
	local stage = stageOf(player)
	if number > stage.Value then
		stage.Value = number
		player.RespawnLocation = checkpoints[number]
	end
end

local function onKillBrickTouched(hit: BasePart)
	local character = hit:FindFirstAncestorOfClass("Model")
	local humanoid = character and character:FindFirstChildOfClass("Humanoid")
	if humanoid and humanoid.Health > 0 then
		-- Not TakeDamage, which the ForceField of a fresh spawn would block.
		humanoid.Health = 0
	end
end

local function onPlayerAdded(player: Player)
	player.RespawnLocation = checkpoints[stageOf(player).Value] or checkpoints[1]
end

for _, child in checkpointFolder:GetChildren() do
	local number = tonumber(child.Name)
	if number and child:IsA("SpawnLocation") then
		checkpoints[number] = child
		child.Touched:Connect(function(hit: BasePart)
			onCheckpointTouched(number, hit)
		end)
	end
end

Players.PlayerAdded:Connect(onPlayerAdded)
for _, player in Players:GetPlayers() do
	onPlayerAdded(player)
end

for _, descendant in killBrickFolder:GetDescendants() do
	if descendant:IsA("BasePart") then
		descendant.Touched:Connect(onKillBrickTouched)
	end
end
