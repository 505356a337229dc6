local Lighting = game:GetService("Lighting")

local bloom = Instance.new("BloomEffect")
bloom.Intensity = 0.9
bloom.Threshold = 1.6
bloom.Size = 28
bloom.Parent = Lighting

local grade = Instance.new("ColorCorrectionEffect")
grade.TintColor = Color3.fromRGB(255, 226, 205)
grade.Contrast = 0.12
grade.Saturation = -0.08
grade.Parent = Lighting

local rays = Instance.new("SunRaysEffect")
rays.Intensity = 0.08
rays.Parent = Lighting

print("Post effects set")
