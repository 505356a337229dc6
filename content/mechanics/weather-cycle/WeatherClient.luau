-- Tweens the lighting to the server's weather and keeps the rain above the camera.

local Lighting = game:GetService("Lighting")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local RunService = game:GetService("RunService")
local TweenService = game:GetService("TweenService")
local Workspace = game:GetService("Workspace")

local WeatherConfig = require(ReplicatedStorage:WaitForChild("WeatherConfig", 10))

local ATMOSPHERE_TIMEOUT = 10
local RAIN_OFFSET = Vector3.new(0, 40, 0)

-- By class first: the place's own Atmosphere may have any name.
local atmosphere = Lighting:FindFirstChildOfClass("Atmosphere") or Lighting:WaitForChild("Atmosphere", ATMOSPHERE_TIMEOUT)

local rainPart = Instance.new("Part")
rainPart.Name = "RainEmitter"
rainPart.Anchored = true
rainPart.CanCollide = false
rainPart.CanQuery = false
rainPart.CanTouch = false
rainPart.Transparency = 1
rainPart.Size = Vector3.new(70, 1, 70)

local rain = Instance.new("ParticleEmitter")
rain.Rate = 0
rain.Lifetime = NumberRange.new(1.2, 1.6)
rain.Speed = NumberRange.new(90, 110)
rain.EmissionDirection = Enum.NormalId.Bottom
rain.Orientation = Enum.ParticleOrientation.VelocityParallel
rain.Size = NumberSequence.new(0.15)
rain.Transparency = NumberSequence.new(0.5)
rain.LightEmission = 0.2
rain.Parent = rainPart
rainPart.Parent = Workspace

local tweens: { Tween } = {}

local function applyWeather(seconds: number)
	local state = WeatherConfig.states[Lighting:GetAttribute("Weather")]
	if not state then
		return
	end
	for _, tween in tweens do
		tween:Cancel()
	end

	local info = TweenInfo.new(seconds, Enum.EasingStyle.Sine, Enum.EasingDirection.InOut)
	tweens = {
		TweenService:Create(Lighting, info, {
			Brightness = state.brightness,
			Ambient = state.ambient,
			OutdoorAmbient = state.outdoorAmbient,
		}),
		TweenService:Create(rain, info, { Rate = state.rainRate }),
	}
	if atmosphere then
		local goal = { Density = state.density, Haze = state.haze, Color = state.tint }
		table.insert(tweens, TweenService:Create(atmosphere, info, goal))
	end
	for _, tween in tweens do
		tween:Play()
	end
end

Lighting:GetAttributeChangedSignal("Weather"):Connect(function()
	applyWeather(WeatherConfig.transitionSeconds)
end)
-- A late joiner has missed the change and sees the current weather at once.
applyWeather(0)

RunService.RenderStepped:Connect(function()
	local camera = Workspace.CurrentCamera
	if camera then
		rainPart.Position = camera.CFrame.Position + RAIN_OFFSET
	end
end)
