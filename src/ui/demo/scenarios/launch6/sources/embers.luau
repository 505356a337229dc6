local pool = workspace.Arena:FindFirstChild("LavaPool")
if not pool then
	-- The lava is terrain, so an invisible part carries its effects.
	pool = Instance.new("Part")
	pool.Name = "LavaPool"
	pool.Anchored = true
	pool.CanCollide = false
	pool.Transparency = 1
	pool.Size = Vector3.new(100, 2, 100)
	pool.Position = Vector3.new(0, -6, 0)
	pool.Parent = workspace.Arena
end

local embers = Instance.new("ParticleEmitter")
embers.Name = "Embers"
embers.Color = ColorSequence.new(Color3.fromRGB(255, 190, 70), Color3.fromRGB(255, 70, 20))
embers.LightEmission = 1
embers.Rate = 60
embers.Lifetime = NumberRange.new(3, 6)
embers.Speed = NumberRange.new(4, 12)
embers.SpreadAngle = Vector2.new(30, 30)
embers.Size = NumberSequence.new(0.5, 0)
embers.Parent = pool

local light = Instance.new("PointLight")
light.Color = Color3.fromRGB(255, 120, 40)
light.Range = 60
light.Brightness = 3
light.Parent = pool

print("Embers and glow added")
