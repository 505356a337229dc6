-- Chooses the weather. Clients draw it from the Lighting attribute "Weather".

local Lighting = game:GetService("Lighting")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local Workspace = game:GetService("Workspace")

local WeatherConfig = require(ReplicatedStorage:WaitForChild("WeatherConfig", 10))

local function pickNext(current: string?): string
	local candidates = table.clone(WeatherConfig.order)
	local index = current and table.find(candidates, current)
	if index and #candidates > 1 then
		table.remove(candidates, index)
	end
	return candidates[math.random(#candidates)]
end

if not Lighting:FindFirstChildOfClass("Atmosphere") then
	Instance.new("Atmosphere").Parent = Lighting
end

local current: string? = nil
while true do
	local name = pickNext(current)
	current = name
	Lighting:SetAttribute("Weather", name)
	Lighting:SetAttribute("WeatherChangedAt", Workspace:GetServerTimeNow())
	task.wait(WeatherConfig.states[name].duration)
end
