local Debris = game:GetService("Debris")
local Players = game:GetService("Players")

local golem = workspace:WaitForChild("Arena"):WaitForChild("MagmaGolem")
local boss = golem:WaitForChild("Humanoid")
local template = game:GetService("ReplicatedStorage"):WaitForChild("Fireball")

local FIREBALL_SPEED = 70
local PHASES = {
	{ from = 1, interval = 3.0, fireballs = 1, damage = 18 },
	{ from = 0.65, interval = 2.0, fireballs = 3, damage = 24 },
	{ from = 0.3, interval = 1.2, fireballs = 5, damage = 30 },
}

local function throwAt(root, damage)
	local origin = golem.PrimaryPart.Position + Vector3.new(0, 12, 0)
	local ball = template:Clone()
	ball.Position = origin
	ball.Parent = workspace
	ball.AssemblyLinearVelocity = (root.Position - origin).Unit * FIREBALL_SPEED
	Debris:AddItem(ball, 6)

	ball.Touched:Connect(function(part)
		local victim = part.Parent and part.Parent:FindFirstChildOfClass("Humanoid")
		if ball.Parent and victim and victim ~= boss then
			ball:Destroy()
			victim:TakeDamage(damage)
			print(`Fireball hit {victim.Parent.Name} -{damage}`)
		end
	end)
end

local function randomTarget()
	local players = Players:GetPlayers()
	local character = #players > 0 and players[math.random(#players)].Character
	return character and character:FindFirstChild("HumanoidRootPart")
end

local current = 1
boss.HealthChanged:Connect(function(health)
	while PHASES[current + 1] and health / boss.MaxHealth <= PHASES[current + 1].from do
		current += 1
		print(`Phase {current} at {math.ceil(health)} HP`)
	end
end)

local startedAt = os.clock()
while boss.Health > 0 do
	local phase = PHASES[current]
	for _ = 1, phase.fireballs do
		local root = randomTarget()
		if root then
			throwAt(root, phase.damage)
		end
	end
	task.wait(phase.interval)
end
print(string.format("Boss defeated in %.1fs", os.clock() - startedAt))
