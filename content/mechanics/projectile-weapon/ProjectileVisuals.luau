-- Draws every player's shots. Cosmetic only: the part flies its whole lifetime and hits nothing.

local ReplicatedStorage = game:GetService("ReplicatedStorage")
local RunService = game:GetService("RunService")
local Workspace = game:GetService("Workspace")

local projectileVisual = assert(ReplicatedStorage:WaitForChild("ProjectileVisual", 10), "ProjectileVisual is missing") :: RemoteEvent

projectileVisual.OnClientEvent:Connect(function(position: Vector3, velocity: Vector3, gravity: Vector3, lifetime: number)
	local part = Instance.new("Part")
	part.Name = "Projectile"
	part.Anchored = true
	part.CanCollide = false
	part.CanQuery = false
	part.CanTouch = false
	part.CastShadow = false
	part.Material = Enum.Material.Neon
	part.Color = Color3.fromRGB(255, 170, 60)
	part.Size = Vector3.new(0.4, 0.4, 1.5)
	part.CFrame = CFrame.lookAlong(position, velocity)
	part.Parent = Workspace

	local age = 0
	local flight: RBXScriptConnection
	flight = RunService.Heartbeat:Connect(function(dt: number)
		age += dt
		if age >= lifetime or not part.Parent then
			flight:Disconnect()
			part:Destroy()
			return
		end
		velocity += gravity * dt
		position += velocity * dt
		part.CFrame = CFrame.lookAlong(position, velocity)
	end)
end)
