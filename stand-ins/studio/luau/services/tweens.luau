local classes = require("classes")
local frames = require("frames")
local instances = require("instances")
local types = require("types")
local values = require("values")

local Enum, UDim = values.Enum, values.UDim

-- How far each style is at a moment between 0 and 1, going in.
local STYLES = {
	Linear = function(at) return at end,
	Sine = function(at) return 1 - math.cos(at * math.pi / 2) end,
	Quad = function(at) return at ^ 2 end,
	Cubic = function(at) return at ^ 3 end,
	Quart = function(at) return at ^ 4 end,
	Quint = function(at) return at ^ 5 end,
	Exponential = function(at) return if at == 0 then 0 else 2 ^ (10 * (at - 1)) end,
	Circular = function(at) return 1 - math.sqrt(1 - at * at) end,
	Back = function(at) return at * at * (2.70158 * at - 1.70158) end,
	Elastic = function(at)
		return if at == 0 or at == 1 then at else -(2 ^ (10 * (at - 1))) * math.sin((at - 1.075) * 2 * math.pi / 0.3)
	end,
	Bounce = function(at)
		local left = 1 - at
		for _, bounce in { { 2.75, 0, 0 }, { 1.375, 1.5, 0.75 }, { 1.1, 2.25, 0.9375 }, { 1, 2.625, 0.984375 } } do
			if left <= 1 / bounce[1] then
				return 1 - (7.5625 * (left - bounce[2] / 2.75) ^ 2 + bounce[3])
			end
		end
		return 0
	end,
}

local function eased(at, style, direction): number
	local curve = STYLES[style.Name]
	if direction.Name == "In" then
		return curve(at)
	elseif direction.Name == "Out" then
		return 1 - curve(1 - at)
	end
	return if at < 0.5 then curve(at * 2) / 2 else 1 - curve(2 - at * 2) / 2
end

local function between(from, to, share)
	local kind = types.of(from)
	if kind == "number" or kind == "Vector3" or kind == "Vector2" then
		return from + (to - from) * share
	elseif kind == "UDim" then
		return UDim.new(between(from.Scale, to.Scale, share), between(from.Offset, to.Offset, share))
	elseif kind == "boolean" or kind == "EnumItem" or kind == "string" then
		return if share >= 1 then to else from
	end
	return from:Lerp(to, share)
end

local function finish(tween, playback)
	local state = instances.state(tween)
	local tweens = state.world.tweens
	table.remove(tweens, table.find(tweens, tween))
	instances.set(tween, "PlaybackState", playback)
	instances.fire(tween, "Completed", playback)
end

frames.add(function(world)
	return #world.tweens > 0
end, function(world, seconds)
	for _, tween in table.clone(world.tweens) do
		local state = instances.state(tween)
		local info = state.info
		state.time += seconds
		local at = state.time - info.DelayTime
		if at >= 0 then
			local round = if info.Time > 0 then at / info.Time else math.huge
			local rounds = (info.RepeatCount + 1) * (if info.Reverses then 2 else 1)
			local over = info.RepeatCount >= 0 and round >= rounds
			local share = if over then (if info.Reverses then 0 else 1) else round % 1
			if info.Reverses and not over and math.floor(round) % 2 == 1 then
				share = 1 - share
			end
			for name, goal in state.goals do
				state.subject[name] = between(state.from[name], goal, eased(share, info.EasingStyle, info.EasingDirection))
			end
			if over then
				finish(tween, Enum.PlaybackState.Completed)
			end
		end
	end
end)

local function isPlaying(tween)
	return table.find(instances.state(tween).world.tweens, tween) ~= nil
end

classes.describe({
	TweenService = {
		methods = {
			Create = function(self, subject, info, goals)
				types.expect(subject, 1, "Instance")
				types.expect(info, 2, "TweenInfo")
				types.expect(goals, 3, "table")
				for name, goal in goals do
					local member = instances.state(subject).class.members[name]
					if not member or member.kind ~= "property" then
						error(`TweenService:Create no property named '{name}' for object '{subject}'`, 0)
					elseif types.of(subject[name]) ~= types.of(goal) then
						error(
							`TweenService:Create property named '{name}' cannot be tweened due to type mismatch (property is a '{types.of(subject[name])}', but given type is '{types.of(goal)}')`,
							0
						)
					end
				end
				local tween = instances.create("Tween")
				local state = instances.state(tween)
				state.world = instances.state(self).world
				state.subject, state.info, state.goals = subject, info, table.clone(goals)
				return tween
			end,
			GetValue = function(_, at, style, direction)
				return eased(at, style, direction)
			end,
		},
	},
	TweenBase = {
		defaults = { PlaybackState = Enum.PlaybackState.Begin },
		methods = {
			Play = function(self)
				local state = instances.state(self)
				if not isPlaying(self) then
					-- A newer tween of the same property takes it over.
					for _, other in table.clone(state.world.tweens) do
						local otherState = instances.state(other)
						for name in state.goals do
							if otherState.subject == state.subject and otherState.goals[name] ~= nil then
								finish(other, Enum.PlaybackState.Cancelled)
								break
							end
						end
					end
					if instances.get(self, "PlaybackState") ~= Enum.PlaybackState.Paused then
						state.time, state.from = 0, {}
						for name in state.goals do
							state.from[name] = state.subject[name]
						end
					end
					table.insert(state.world.tweens, self)
				end
				instances.set(self, "PlaybackState", Enum.PlaybackState.Playing)
			end,
			Pause = function(self)
				local tweens = instances.state(self).world.tweens
				if isPlaying(self) then
					table.remove(tweens, table.find(tweens, self))
					instances.set(self, "PlaybackState", Enum.PlaybackState.Paused)
				end
			end,
			Cancel = function(self)
				if isPlaying(self) then
					finish(self, Enum.PlaybackState.Cancelled)
				end
			end,
		},
	},
	Tween = {
		read = {
			Instance = function(self) return instances.state(self).subject end,
			TweenInfo = function(self) return instances.state(self).info end,
		},
	},
})

return nil
