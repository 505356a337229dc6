-- The round loop. Clients follow it through the Workspace attributes State, EndsAt and Winner.

local Players = game:GetService("Players")
local Workspace = game:GetService("Workspace")

-- An attribute of the same name on this script replaces a value, so that a playtest can have short rounds.
local DEFAULTS = { MinPlayers = 2, IntermissionSeconds = 15, RoundSeconds = 120, EndingSeconds = 6 }
local SPAWN_OFFSET = Vector3.new(0, 5, 0)

local arena = assert(Workspace:WaitForChild("Arena", 10), "Arena is missing")
local spawnFolder = assert(arena:WaitForChild("Spawns", 10), "Spawns is missing")

local spawnPoints: { BasePart } = {}
for _, child in spawnFolder:GetChildren() do
	if child:IsA("BasePart") then
		table.insert(spawnPoints, child)
	end
end

-- Those still alive in the current round, each with the connection that hears of their death.
local participants: { [Player]: RBXScriptConnection } = {}

local function setting(name: string): number
	return script:GetAttribute(name) or DEFAULTS[name]
end

-- Returns the server time at which the phase ends.
local function enterPhase(state: string, seconds: number): number
	local endsAt = Workspace:GetServerTimeNow() + seconds
	Workspace:SetAttribute("State", state)
	Workspace:SetAttribute("EndsAt", endsAt)
	return endsAt
end

local function hasEnoughPlayers(): boolean
	return #Players:GetPlayers() >= setting("MinPlayers")
end

local function survivors(): { Player }
	local alive = {}
	for player in participants do
		table.insert(alive, player)
	end
	return alive
end

local function eliminate(player: Player)
	if participants[player] then
		participants[player]:Disconnect()
		participants[player] = nil
	end
end

local function sendToArena()
	if #spawnPoints == 0 then
		warn("[RoundManager] Workspace.Arena.Spawns holds no parts, so nobody can take part")
		return
	end
	local count = 0
	for _, player in Players:GetPlayers() do
		local character = player.Character
		local humanoid = character and character:FindFirstChildOfClass("Humanoid")
		if character and humanoid and humanoid.Health > 0 then
			character:PivotTo(spawnPoints[count % #spawnPoints + 1].CFrame + SPAWN_OFFSET)
			count += 1
			participants[player] = humanoid.Died:Connect(function()
				eliminate(player)
			end)
		end
	end
end

local function waitForPlayers()
	enterPhase("Waiting", 0)
	while not hasEnoughPlayers() do
		task.wait(1)
	end
end

-- False when too many players left to start a round.
local function runIntermission(): boolean
	local endsAt = enterPhase("Intermission", setting("IntermissionSeconds"))
	while hasEnoughPlayers() and Workspace:GetServerTimeNow() < endsAt do
		task.wait(0.5)
	end
	return hasEnoughPlayers()
end

local function runRound()
	sendToArena()
	Workspace:SetAttribute("Winner", "")
	local endsAt = enterPhase("Playing", setting("RoundSeconds"))
	while #survivors() > 1 and Workspace:GetServerTimeNow() < endsAt do
		task.wait(0.25)
	end

	local alive = survivors()
	for _, player in alive do
		eliminate(player)
	end
	-- Reward the winner here.
	Workspace:SetAttribute("Winner", if #alive == 1 then alive[1].Name else "")
end

local function respawn(player: Player)
	-- Fails when the player leaves meanwhile.
	local ok, problem = pcall(player.LoadCharacterAsync, player)
	if not ok then
		warn(`[RoundManager] Could not respawn {player.Name}: {problem}`)
	end
end

local function runEnding()
	local seconds = setting("EndingSeconds")
	enterPhase("Ending", seconds)
	task.wait(seconds)
	for _, player in Players:GetPlayers() do
		task.spawn(respawn, player)
	end
end

Players.PlayerRemoving:Connect(eliminate)

while true do
	waitForPlayers()
	if runIntermission() then
		runRound()
		runEnding()
	end
end
