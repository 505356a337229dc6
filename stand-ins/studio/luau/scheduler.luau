-- Which thread runs when, over all data models of the place.

local scheduler = {
	-- Seconds between two frames.
	FRAME = 1 / 60,
	-- On whose behalf code runs now: { world, script?, plugin, stopped? }.
	context = nil :: any,
	-- Seconds one piece of code may run without a pause.
	limit = 10,
	-- Called with (context, thread, problem) when a thread fails.
	failed = nil :: any,
}

local MAX_DEPTH = 80
local MANY_CHECKS = 2000000

-- How far tests have moved this clock ahead of the real one, and where they stopped it.
local ahead = 0
local stoppedAt: number? = nil
-- Since when a script runs without a pause.
local startedAt = 0
local isRunning = false
local checks = 0
local depth = 0

local deferred: { any } = {}
local sleepers: { any } = {}

function scheduler.now(): number
	return (stoppedAt or os.clock()) + ahead
end

-- The same clock, counted as Unix does.
local epoch = os.time() - os.clock()

function scheduler.unixTime(): number
	return epoch + scheduler.now()
end

-- From here on time passes only by `advance`.
function scheduler.stopClock()
	stoppedAt = os.clock()
end

function scheduler.isClockStopped(): boolean
	return stoppedAt ~= nil
end

function scheduler.advance(seconds: number)
	ahead += seconds
end

-- Every loop of a script asks here, so that an endless one ends. A busy machine may be slow with honest work, which
-- turns no wheel this often and gets more time.
function scheduler.check()
	checks += 1
	if checks % 5000 == 0 then
		local seconds = os.clock() - startedAt
		if seconds > scheduler.limit and (checks > MANY_CHECKS or seconds > scheduler.limit * 6) then
			error("Script timeout: exhausted allowed execution time", 0)
		end
	end
end

-- Whether the code that runs has kept Studio from everything else for longer than Studio waits for it.
function scheduler.isBusy(): boolean
	return checks > MANY_CHECKS
end

function scheduler.resume(context: any, thread: thread, ...: any)
	if context.world.closed or context.stopped or coroutine.status(thread) ~= "suspended" then
		return
	end
	local outer, wasRunning = scheduler.context, isRunning
	if not wasRunning then
		startedAt, checks = os.clock(), 0
	end
	scheduler.context, isRunning = context, true
	local finished, problem = coroutine.resume(thread, ...)
	scheduler.context, isRunning = outer, wasRunning
	if not finished then
		scheduler.failed(context, thread, problem)
	end
end

local function threadOf(callback: any): thread
	return if type(callback) == "thread" then callback else coroutine.create(callback)
end

function scheduler.spawn(context: any, callback: any, ...: any): thread
	local thread = threadOf(callback)
	scheduler.resume(context, thread, ...)
	return thread
end

-- Runs the callback once the present code has come to a pause. `wanted`, when given, is asked right before.
function scheduler.defer(context: any, callback: any, wanted: (() -> boolean)?, ...: any): thread?
	if depth >= MAX_DEPTH then
		context.world.console:warn(`Maximum re-entrancy depth ({MAX_DEPTH}) exceeded calling events`)
		return nil
	end
	local thread = threadOf(callback)
	table.insert(deferred, { context = context, thread = thread, wanted = wanted, depth = depth + 1, with = table.pack(...) })
	return thread
end

-- Runs what was deferred, and what that defers.
function scheduler.settle()
	local index = 1
	while deferred[index] do
		local entry = deferred[index]
		deferred[index] = false
		index += 1
		depth = entry.depth
		if not entry.wanted or entry.wanted() then
			scheduler.resume(entry.context, entry.thread, table.unpack(entry.with, 1, entry.with.n))
		end
	end
	depth = 0
	table.clear(deferred)
end

-- Nobody sleeps for less than a frame.
local function addSleeper(context: any, thread: thread, seconds: number?, with: any?)
	local now = scheduler.now()
	table.insert(sleepers, {
		context = context,
		thread = thread,
		since = now,
		due = now + math.max(tonumber(seconds) or 0, scheduler.FRAME),
		with = with,
	})
end

function scheduler.later(context: any, callback: any, seconds: number?, ...: any): thread
	local thread = threadOf(callback)
	addSleeper(context, thread, seconds, table.pack(...))
	return thread
end

-- Gives the seconds that passed.
function scheduler.sleep(seconds: number?): number
	addSleeper(scheduler.context, coroutine.running(), seconds)
	return coroutine.yield()
end

function scheduler.wakeSleepers()
	local now = scheduler.now()
	local due = {}
	for index = #sleepers, 1, -1 do
		if sleepers[index].due <= now + 1e-6 then
			table.insert(due, table.remove(sleepers, index))
		end
	end
	table.sort(due, function(a, b)
		return a.due < b.due
	end)
	for _, sleeper in due do
		if sleeper.with then
			scheduler.resume(sleeper.context, sleeper.thread, table.unpack(sleeper.with, 1, sleeper.with.n))
		else
			scheduler.resume(sleeper.context, sleeper.thread, now - sleeper.since)
		end
		scheduler.settle()
	end
end

-- Seconds until somebody must be woken, if anybody sleeps.
function scheduler.nextWake(): number?
	local next
	for index = #sleepers, 1, -1 do
		local sleeper = sleepers[index]
		if sleeper.context.world.closed or sleeper.context.stopped or coroutine.status(sleeper.thread) ~= "suspended" then
			table.remove(sleepers, index)
		elseif not next or sleeper.due < next then
			next = sleeper.due
		end
	end
	return next and math.max(next - scheduler.now(), 0)
end

return scheduler
