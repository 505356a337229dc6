-- Games that code starts and ends, as a plugin may.

local classes = require("classes")
local instances = require("instances")
local scheduler = require("scheduler")

local studioTests = {
	-- What the program around the place has to do: "start" or "stop".
	wanted = nil :: string?,
}

-- The game that code has asked for: { args, thread, context, isRunning, result }.
local test = nil :: any

local isPlaying = false

local ALREADY_RUNNING = "A test session is already running"

-- Lets go on the code that waits for the end of its game.
local function finish(problem: string?)
	local over = test
	test = nil
	if over then
		scheduler.defer(over.context, over.thread, nil, problem, over.result)
	end
end

-- Somebody else may have pressed Play in the meantime.
function studioTests.began(isTest: boolean?)
	isPlaying = true
	if test and not isTest then
		finish(ALREADY_RUNNING)
	elseif test then
		test.isRunning = true
	end
end

function studioTests.ended()
	isPlaying = false
	finish()
end

local function sideOf(self): string
	return instances.state(self).world.side
end

classes.describe({
	StudioTestService = {
		methods = {
			ExecutePlayModeAsync = function(self, args)
				if test or isPlaying then
					error(ALREADY_RUNNING, 0)
				end
				test = { args = args, thread = coroutine.running(), context = scheduler.context }
				studioTests.wanted = "start"
				local problem, result = coroutine.yield()
				return if problem then error(problem, 0) else result
			end,
			EndTest = function(self, value)
				if sideOf(self) ~= "Server" then
					error("EndTest can only be called from the server of a running test session", 0)
				end
				if test then
					test.result = value
				end
				studioTests.wanted = "stop"
			end,
			GetTestArgs = function()
				return if test and test.isRunning then test.args else nil
			end,
		},
	},
})

return studioTests
