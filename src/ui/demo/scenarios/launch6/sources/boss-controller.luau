--!strict
local Debris = game:GetService("Debris")
local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local TweenService = game:GetService("TweenService")

local titan = workspace:WaitForChild("Arena"):WaitForChild("MagmaTitan") :: Model
local boss = titan:WaitForChild("Humanoid") :: Humanoid
local torso = titan:WaitForChild("Torso") :: BasePart
local template = ReplicatedStorage:WaitForChild("Fireball") :: BasePart
local phaseChanged = ReplicatedStorage:WaitForChild("BossEvents"):WaitForChild("PhaseChanged") :: RemoteEvent

type Phase = { name: string, from: number, every: number, count: number, damage: number, speed: number, slam: boolean }

local PHASES: { Phase } = {
	{ name = "Awake", from = 1.0, every = 3.0, count = 1, damage = 18, speed = 55, slam = false },
	{ name = "Enraged", from = 0.65, every = 2.0, count = 3, damage = 24, speed = 70, slam = false },
	{ name = "Meltdown", from = 0.30, every = 1.2, count = 5, damage = 30, speed = 90, slam = true },
}
local SLAM_RADIUS = 38
local SLAM_DAMAGE = 40
local SLAM_COOLDOWN = 8

local isFighting = false

-- Returns the damage that was dealt.
local function damage(character: Model, amount: number): number
	local humanoid = character:FindFirstChildOfClass("Humanoid")
	if humanoid then
		humanoid:TakeDamage(amount)
	end
	return amount
end

local function livingRoots(): { BasePart }
	local roots = {}
	for _, player in Players:GetPlayers() do
		local humanoid = player.Character and player.Character:FindFirstChildOfClass("Humanoid")
		if humanoid and humanoid.Health > 0 and humanoid.RootPart then
			table.insert(roots, humanoid.RootPart)
		end
	end
	return roots
end

local function throwFireball(target: BasePart, phase: Phase)
	local fireball = template:Clone()
	fireball.Position = torso.Position + Vector3.new(0, 14, 0)
	fireball.Parent = workspace
	fireball.AssemblyLinearVelocity = (target.Position - fireball.Position).Unit * phase.speed
	Debris:AddItem(fireball, 6)

	fireball.Touched:Connect(function(part)
		local model = part:FindFirstAncestorOfClass("Model")
		if fireball.Parent and model and model ~= titan and model:FindFirstChildOfClass("Humanoid") then
			fireball:Destroy()
			local dealt = damage(model, phase.damage)
			print(`Fireball hit {model.Name} for {dealt}` .. (if dealt == 0 then " (blocked by shield)" else ""))
		end
	end)
end

local function volley(phase: Phase)
	local targets = livingRoots()
	if #targets == 0 then
		return
	end
	for index = 1, phase.count do
		throwFireball(targets[(index - 1) % #targets + 1], phase)
		task.wait(0.12)
	end
end

local function slam()
	print("Ground slam")
	local ring = Instance.new("Part")
	ring.Shape = Enum.PartType.Cylinder
	ring.Anchored = true
	ring.CanCollide = false
	ring.Material = Enum.Material.Neon
	ring.Color = Color3.fromRGB(255, 120, 40)
	ring.Size = Vector3.new(0.4, 2, 2)
	ring.CFrame = CFrame.new(torso.Position.X, 14.5, torso.Position.Z) * CFrame.Angles(0, 0, math.pi / 2)
	ring.Parent = workspace
	local grown = { Size = Vector3.new(0.4, SLAM_RADIUS * 2, SLAM_RADIUS * 2), Transparency = 1 }
	TweenService:Create(ring, TweenInfo.new(0.7), grown):Play()
	Debris:AddItem(ring, 1)

	task.wait(0.35)
	for _, root in livingRoots() do
		if (root.Position - torso.Position).Magnitude <= SLAM_RADIUS and root.Position.Y < 22 then
			damage(root.Parent :: Model, SLAM_DAMAGE)
		end
	end
end

local function wantedPhase(): number
	local wanted = 1
	for index, phase in PHASES do
		if boss.Health / boss.MaxHealth <= phase.from then
			wanted = index
		end
	end
	return wanted
end

local function enterPhase(index: number)
	print(`Phase {index} ({PHASES[index].name}) at {math.ceil(boss.Health)} HP`)
	phaseChanged:FireAllClients(index, PHASES[index].name)
	if index > 1 then
		task.wait(1.2)
	end
end

local function fight()
	if isFighting or boss.Health <= 0 then
		return
	end
	isFighting = true
	local startedAt, slammedAt, current = os.clock(), -math.huge, 0
	while boss.Health > 0 do
		if wantedPhase() ~= current then
			current = wantedPhase()
			enterPhase(current)
		end
		local phase = PHASES[current]
		volley(phase)
		if phase.slam and os.clock() - slammedAt >= SLAM_COOLDOWN then
			slammedAt = os.clock()
			slam()
		end
		task.wait(phase.every)
	end
	print(string.format("Boss defeated in %.1fs", os.clock() - startedAt))
	phaseChanged:FireAllClients(0, "Defeated")
	isFighting = false
end

Players.PlayerAdded:Connect(function(player)
	player.CharacterAdded:Connect(function()
		task.delay(2, fight)
	end)
end)
