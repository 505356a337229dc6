-- Light, weather, sound and other effects.

local classes = require("classes")
local instances = require("instances")
local scheduler = require("scheduler")
local space = require("space")
local values = require("values")

local Color3, Enum, Vector3 = values.Color3, values.Enum, values.Vector3
local NumberRange, NumberSequence = values.NumberRange, values.NumberSequence
local get, set = instances.get, instances.set

local WHITE = Color3.new(1, 1, 1)

-- What a sound lasts when nothing is known of it.
local SOUND_SECONDS = 2

local function with(defaults, more)
	for name, value in more or {} do
		defaults[name] = value
	end
	return defaults
end

local function light(more)
	return { defaults = with({ Brightness = 1, Enabled = true, Color = WHITE, Range = 8 }, more) }
end

local function ribbon(more)
	return with({ Enabled = true, Brightness = 1, TextureLength = 1, Transparency = NumberSequence.new(0.5) }, more)
end

local function stopSound(self, event)
	if get(self, "Playing") then
		set(self, "Playing", false)
		instances.fire(self, event, get(self, "SoundId"))
	end
end

-- Nobody survives within the radius, unless the explosion leaves joints alone.
local function explode(self)
	local position, radius = get(self, "Position"), get(self, "BlastRadius")
	for _, part in space.inBall(instances.state(self).world, position, radius) do
		local distance = (get(part, "CFrame").Position - position).Magnitude
		instances.fire(self, "Hit", part, distance)
		local character = part:FindFirstAncestorOfClass("Model")
		if character and character:FindFirstChildOfClass("Humanoid") and get(self, "DestroyJointRadiusPercent") > 0 then
			character:BreakJoints()
		end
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
	BlurEffect = { defaults = { Size = 24 } },
	DepthOfFieldEffect = {
		defaults = { FarIntensity = 0.75, NearIntensity = 0.75, FocusDistance = 0.05, InFocusRadius = 10 },
	},
	Atmosphere = {
		defaults = { Density = 0.395, Color = Color3.fromRGB(199, 170, 107), Decay = Color3.fromRGB(92, 60, 13) },
	},
	Sky = { defaults = { CelestialBodiesShown = true, StarCount = 3000, SunAngularSize = 21, MoonAngularSize = 11 } },
	Clouds = { defaults = { Cover = 0.5, Density = 0.7, Enabled = true, Color = WHITE } },
	PointLight = light(),
	SpotLight = light({ Range = 16, Angle = 90, Face = Enum.NormalId.Front }),
	SurfaceLight = light({ Range = 16, Angle = 90, Face = Enum.NormalId.Front }),
	Decal = { defaults = { Color3 = WHITE, Face = Enum.NormalId.Front } },
	Texture = { defaults = { StudsPerTileU = 2, StudsPerTileV = 2 } },
	SurfaceAppearance = { defaults = { Color = WHITE } },
	MaterialVariant = { defaults = { StudsPerTile = 10 } },
	DataModelMesh = { defaults = { Scale = Vector3.one, VertexColor = Vector3.one } },
	ParticleEmitter = {
		defaults = {
			Enabled = true,
			Rate = 20,
			Lifetime = NumberRange.new(5, 10),
			Speed = NumberRange.new(5),
			Size = NumberSequence.new(1),
			Brightness = 1,
			TimeScale = 1,
			EmissionDirection = Enum.NormalId.Top,
			Texture = "rbxasset://textures/particles/sparkles_main.dds",
		},
		methods = { Emit = function() end, Clear = function() end },
	},
	Beam = { defaults = ribbon({ Width0 = 1, Width1 = 1, Segments = 10, TextureSpeed = 1 }) },
	Trail = {
		defaults = ribbon({ Lifetime = 2, MinLength = 0.1, WidthScale = NumberSequence.new(1) }),
		methods = { Clear = function() end },
	},
	Fire = {
		defaults = {
			Enabled = true,
			Size = 5,
			Heat = 9,
			TimeScale = 1,
			Color = Color3.fromRGB(236, 139, 70),
			SecondaryColor = Color3.fromRGB(139, 80, 55),
		},
	},
	Smoke = { defaults = { Enabled = true, Size = 1, RiseVelocity = 1, Opacity = 0.5, TimeScale = 1, Color = WHITE } },
	Sparkles = { defaults = { Enabled = true, TimeScale = 1, SparkleColor = Color3.fromRGB(144, 25, 255) } },
	Explosion = {
		defaults = {
			BlastRadius = 4,
			BlastPressure = 500000,
			DestroyJointRadiusPercent = 1,
			ExplosionType = Enum.ExplosionType.Craters,
			Visible = true,
		},
		entered = function(self)
			local world = instances.state(self).world
			if world.side == "Server" then
				scheduler.defer(world.context, explode, nil, self)
			end
		end,
	},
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
			Pitch = function(self) return get(self, "PlaybackSpeed") end,
		},
		write = {
			Pitch = function(self, speed) set(self, "PlaybackSpeed", speed) end,
			Volume = function(self, volume) set(self, "Volume", math.clamp(volume, 0, 10)) end,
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
