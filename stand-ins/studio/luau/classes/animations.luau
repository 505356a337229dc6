-- Animations play without moving anybody: scripts see their tracks, lengths and ends.

local classes = require("classes")
local instances = require("instances")
local scheduler = require("scheduler")

local animations = {}

local state = instances.state

-- What an animation lasts when nothing is known of it.
local SECONDS = 1

function animations.load(self: any, animation: any): any
	local track = instances.create("AnimationTrack")
	state(track).world = state(self).world
	state(track).Animation = animation
	state(track).Length = SECONDS
	state(self).tracks = state(self).tracks or {}
	table.insert(state(self).tracks, track)
	return track
end

function animations.playing(self: any): { any }
	local found = {}
	for _, track in state(self).tracks or {} do
		if instances.get(track, "IsPlaying") then
			table.insert(found, track)
		end
	end
	return found
end

local function stop(self)
	if instances.get(self, "IsPlaying") then
		instances.set(self, "IsPlaying", false)
		instances.fire(self, "Stopped")
		instances.fire(self, "Ended")
	end
end

classes.describe({
	Animator = { methods = { LoadAnimation = animations.load, GetPlayingAnimationTracks = animations.playing } },
	AnimationController = { methods = { LoadAnimation = animations.load, GetPlayingAnimationTracks = animations.playing } },
	AnimationTrack = {
		defaults = { Speed = 1 },
		methods = {
			Play = function(self, _, _, speed)
				instances.set(self, "IsPlaying", true)
				instances.set(self, "Speed", speed or 1)
				if not instances.get(self, "Looped") then
					scheduler.later(scheduler.context, stop, instances.get(self, "Length") / (speed or 1), self)
				end
			end,
			Stop = stop,
			AdjustSpeed = function(self, speed)
				instances.set(self, "Speed", speed)
			end,
			AdjustWeight = function() end,
			GetMarkerReachedSignal = function(self, name)
				return instances.event(self, `marker {name}`)
			end,
		},
	},
})

return animations
