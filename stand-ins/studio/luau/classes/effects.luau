-- Light, weather, sound and other effects.

local classes = require("classes")
local instances = require("instances")
local scheduler = require("scheduler")
local values = require("values")

local Color3, Enum, NumberRange, Vector3 = values.Color3, values.Enum, values.NumberRange, values.Vector3
local get, set = instances.get, instances.set

local WHITE = Color3.new(1, 1, 1)

-- What a sound lasts when nothing is known of it.
local SOUND_SECONDS = 2

local function light(more)
	local defaults = { Brightness = 1, Enabled = true, Color = WHITE, Range = 8 }
	for name, value in more or {} do
		defaults[name] = value
	end
	return { defaults = defaults }
end

local function stopSound(self, event)
	if get(self, "Playing") then
		set(self, "Playing", false)
		instances.fire(self, event, get(self, "SoundId"))
	end
end

local function timeOfDay(hours)
	return string.format("%02d:%02d:%02d", hours // 1, hours * 60 % 60 // 1, math.round(hours * 3600 % 60) % 60)
end

classes.describe({
	Lighting = {
		defaults = {
			Ambient = Color3.fromRGB(70, 70, 70),
			OutdoorAmbient = Color3.fromRGB(70, 70, 70),
			Brightness = 3,
			ClockTime = 14.5,
			EnvironmentDiffuseScale = 1,
			EnvironmentSpecularScale = 1,
			FogColor = Color3.fromRGB(192, 192, 192),
			FogEnd = 100000,
			GlobalShadows = true,
			ShadowSoftness = 0.2,
		},
		read = {
			TimeOfDay = function(self) return timeOfDay(get(self, "ClockTime")) end,
		},
		write = {
			TimeOfDay = function(self, text)
				local hours, minutes, seconds = string.match(text, "^(%d+):?(%d*):?(%d*)$")
				set(self, "ClockTime", tonumber(hours) + (tonumber(minutes) or 0) / 60 + (tonumber(seconds) or 0) / 3600)
			end,
			ClockTime = function(self, hours)
				set(self, "ClockTime", hours % 24)
			end,
		},
		changed = {
			ClockTime = function(self) instances.announce(self, "TimeOfDay") end,
		},
		methods = {
			GetMinutesAfterMidnight = function(self) return get(self, "ClockTime") * 60 end,
			SetMinutesAfterMidnight = function(self, minutes) self.ClockTime = minutes / 60 end,
			GetSunDirection = function(self)
				local angle = (get(self, "ClockTime") - 6) / 12 * math.pi
				return Vector3.new(math.cos(angle), math.sin(angle), 0.3).Unit
			end,
		},
	},
	PostEffect = { defaults = { Enabled = true } },
	BloomEffect = { defaults = { Intensity = 1, Size = 24, Threshold = 2 } },
	ColorCorrectionEffect = { defaults = { TintColor = WHITE } },
	SunRaysEffect = { defaults = { Intensity = 0.25, Spread = 1 } },
	Atmosphere = {
		defaults = { Density = 0.395, Color = Color3.fromRGB(199, 170, 107), Decay = Color3.fromRGB(92, 60, 13) },
	},
	Sky = { defaults = { CelestialBodiesShown = true, StarCount = 3000, SunAngularSize = 21, MoonAngularSize = 11 } },
	Clouds = { defaults = { Cover = 0.5, Density = 0.7, Enabled = true, Color = WHITE } },
	PointLight = light(),
	SpotLight = light({ Range = 16, Angle = 90 }),
	SurfaceLight = light({ Range = 16, Angle = 90 }),
	Decal = { defaults = { Color3 = WHITE, Face = Enum.NormalId.Front } },
	ParticleEmitter = {
		defaults = { Enabled = true, Rate = 20, Lifetime = NumberRange.new(5, 10), Speed = NumberRange.new(5), TimeScale = 1 },
		methods = { Emit = function() end, Clear = function() end },
	},
	Beam = { defaults = { Enabled = true, Width0 = 1, Width1 = 1, Segments = 10 } },
	Trail = { defaults = { Enabled = true, Lifetime = 2 } },
	Fire = { defaults = { Enabled = true, Size = 5, Heat = 9 } },
	Smoke = { defaults = { Enabled = true, Size = 1, RiseVelocity = 1 } },
	Sparkles = { defaults = { Enabled = true } },
	Highlight = { defaults = { Enabled = true, FillColor = Color3.new(1, 0, 0), FillTransparency = 0.5, OutlineColor = WHITE } },
	Sound = {
		defaults = {
			Volume = 0.5,
			PlaybackSpeed = 1,
			IsLoaded = true,
			TimeLength = SOUND_SECONDS,
			RollOffMaxDistance = 10000,
			RollOffMinDistance = 10,
		},
		read = {
			IsPlaying = function(self) return get(self, "Playing") end,
			IsPaused = function(self) return not get(self, "Playing") end,
		},
		methods = {
			Play = function(self)
				set(self, "Playing", true)
				instances.fire(self, "Played", get(self, "SoundId"))
				if not get(self, "Looped") then
					scheduler.later(scheduler.context, stopSound, SOUND_SECONDS / get(self, "PlaybackSpeed"), self, "Ended")
				end
			end,
			Stop = function(self) stopSound(self, "Stopped") end,
			Pause = function(self) stopSound(self, "Paused") end,
			Resume = function(self) set(self, "Playing", true) end,
		},
	},
	SoundGroup = { defaults = { Volume = 0.5 } },
	SoundService = {
		methods = {
			PlayLocalSound = function(_, sound) sound:Play() end,
		},
	},
	AudioPlayer = {
		defaults = { Volume = 1, PlaybackSpeed = 1, AutoLoad = true },
		read = {
			IsReady = function(self) return require("assets").soundSeconds(get(self, "AssetId")) ~= nil end,
			TimeLength = function(self) return require("assets").soundSeconds(get(self, "AssetId")) or 0 end,
		},
		methods = {
			GetWaveformAsync = function(self, range, count)
				return require("assets").waveform(get(self, "AssetId"), range, count)
			end,
		},
	},
})

return nil
