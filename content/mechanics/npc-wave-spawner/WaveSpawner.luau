-- Spawns growing waves of enemies that chase and attack the nearest player.

local PathfindingService = game:GetService("PathfindingService")
local Players = game:GetService("Players")
local ServerStorage = game:GetService("ServerStorage")
local Workspace = game:GetService("Workspace")

local WAVE_PAUSE = 8
local SPAWN_INTERVAL = 0.4
local SPAWN_OFFSET = Vector3.new(0, 4, 0)
local MAX_ALIVE = 25
local CORPSE_SECONDS = 3
local ATTACK_RANGE = 4.5
local ATTACK_DAMAGE = 10
local ATTACK_COOLDOWN = 1
local REPATH_INTERVAL = 0.6
local WAYPOINT_REACHED = 2.5
local AGENT = { AgentRadius = 2, AgentHeight = 5, AgentCanJump = true }

type Figure = { humanoid: Humanoid, root: BasePart }

local enemies = assert(ServerStorage:WaitForChild("Enemies", 10), "Enemies is missing")
local template = assert(enemies:WaitForChild("Zombie", 10), "Zombie is missing") :: Model
local spawnFolder = assert(Workspace:WaitForChild("EnemySpawns", 10), "EnemySpawns is missing")

local spawnPoints: { BasePart } = {}
for _, child in spawnFolder:GetChildren() do
	if child:IsA("BasePart") then
		table.insert(spawnPoints, child)
	end
end

local aliveCount = 0

local function figureOf(model: Model?): Figure?
	local humanoid = model and model:FindFirstChildOfClass("Humanoid")
	local root = model and model:FindFirstChild("HumanoidRootPart")
	return if humanoid and root and root:IsA("BasePart") then { humanoid = humanoid, root = root } else nil
end

local function isAlive(figure: Figure): boolean
	return figure.humanoid.Health > 0 and figure.root:IsDescendantOf(Workspace)
end

local function nearestPlayer(position: Vector3): (Figure?, number)
	local nearest, nearestDistance = nil, math.huge
	for _, player in Players:GetPlayers() do
		local figure = figureOf(player.Character)
		if figure and isAlive(figure) then
			local distance = (figure.root.Position - position).Magnitude
			if distance < nearestDistance then
				nearest, nearestDistance = figure, distance
			end
		end
	end
	return nearest, nearestDistance
end

local function hasReached(enemy: Figure, point: Vector3): boolean
	return ((point - enemy.root.Position) * Vector3.new(1, 0, 1)).Magnitude <= WAYPOINT_REACHED
end

-- Follows the path until it is time to plan again. Polls, because MoveToFinished never fires for a dead humanoid.
local function walk(enemy: Figure, waypoints: { PathWaypoint })
	local deadline = os.clock() + REPATH_INTERVAL
	local function canGoOn(): boolean
		return isAlive(enemy) and os.clock() < deadline
	end
	-- The first waypoint is where the enemy stands.
	for index = 2, #waypoints do
		if not canGoOn() then
			return
		end
		local waypoint = waypoints[index]
		if waypoint.Action == Enum.PathWaypointAction.Jump then
			enemy.humanoid:ChangeState(Enum.HumanoidStateType.Jumping)
		end
		enemy.humanoid:MoveTo(waypoint.Position)
		while canGoOn() and not hasReached(enemy, waypoint.Position) do
			task.wait(0.05)
		end
	end
end

local function chase(enemy: Figure, path: Path, goal: Vector3)
	local ok = pcall(path.ComputeAsync, path, enemy.root.Position, goal)
	if ok and path.Status == Enum.PathStatus.Success then
		walk(enemy, path:GetWaypoints())
		-- A path without usable waypoints must not make the loop spin.
		task.wait()
	else
		enemy.humanoid:MoveTo(goal)
		task.wait(REPATH_INTERVAL)
	end
end

local function runEnemy(enemy: Figure)
	local path = PathfindingService:CreatePath(AGENT)
	local lastAttackAt = -math.huge
	while isAlive(enemy) do
		local target, distance = nearestPlayer(enemy.root.Position)
		if not target then
			task.wait(1)
		elseif distance > ATTACK_RANGE then
			chase(enemy, path, target.root.Position)
		else
			if os.clock() - lastAttackAt >= ATTACK_COOLDOWN then
				lastAttackAt = os.clock()
				target.humanoid:TakeDamage(ATTACK_DAMAGE)
			end
			task.wait(0.1)
		end
	end
end

-- Counts the enemy until it dies or is removed, whichever comes first. A deleted enemy never fires Died.
local function track(model: Model, enemy: Figure)
	local isCounted = true
	aliveCount += 1
	local function uncount()
		if isCounted then
			isCounted = false
			aliveCount -= 1
		end
	end
	enemy.humanoid.Died:Once(function()
		uncount()
		task.delay(CORPSE_SECONDS, model.Destroy, model)
	end)
	enemy.root.AncestryChanged:Connect(function()
		if not enemy.root:IsDescendantOf(Workspace) then
			uncount()
		end
	end)
end

local function spawnEnemy()
	local model = template:Clone()
	local enemy = figureOf(model)
	if not enemy then
		warn(`[WaveSpawner] {template:GetFullName()} needs a Humanoid and a HumanoidRootPart`)
		model:Destroy()
		return
	end
	model:PivotTo(spawnPoints[math.random(#spawnPoints)].CFrame + SPAWN_OFFSET)
	model.Parent = Workspace
	-- Fails when a part of the rig is anchored.
	local ok, problem = pcall(enemy.root.SetNetworkOwner, enemy.root, nil)
	if not ok then
		warn(`[WaveSpawner] {problem}`)
	end
	track(model, enemy)
	task.spawn(runEnemy, enemy)
end

local wave = 0
while true do
	while #Players:GetPlayers() == 0 or #spawnPoints == 0 do
		task.wait(1)
	end
	wave += 1
	Workspace:SetAttribute("Wave", wave)

	for _ = 1, 3 + 2 * wave do
		while aliveCount >= MAX_ALIVE do
			task.wait(0.5)
		end
		spawnEnemy()
		task.wait(SPAWN_INTERVAL)
	end

	while aliveCount > 0 do
		task.wait(0.5)
	end
	task.wait(WAVE_PAUSE)
end
