local Lighting = game:GetService("Lighting")
Lighting.ClockTime = 20.5
Lighting.Brightness = 1.2
Lighting.Ambient = Color3.fromRGB(40, 18, 14)
Lighting.OutdoorAmbient = Color3.fromRGB(60, 30, 24)
Lighting.FogColor = Color3.fromRGB(60, 24, 16)
Lighting.FogEnd = 700

local atmosphere = Instance.new("Atmosphere")
atmosphere.Density = 0.42
atmosphere.Color = Color3.fromRGB(255, 120, 60)
atmosphere.Parent = Lighting

print("Lighting set")
