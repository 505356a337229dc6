local Lighting = game:GetService("Lighting")
Lighting.ClockTime = 19.5
Lighting.Brightness = 0.8
Lighting.Ambient = Color3.fromRGB(46, 22, 16)
Lighting.OutdoorAmbient = Color3.fromRGB(70, 34, 24)
Lighting.FogColor = Color3.fromRGB(56, 16, 12)
Lighting.FogEnd = 700

local haze = Lighting:FindFirstChildOfClass("Atmosphere") or Instance.new("Atmosphere")
haze.Color = Color3.fromRGB(255, 130, 60)
haze.Density = 0.4
haze.Parent = Lighting

local glow = Instance.new("PointLight")
glow.Color = Color3.fromRGB(255, 120, 40)
glow.Range = 60
glow.Parent = workspace.Terrain

print("Lighting set")
