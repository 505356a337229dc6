-- Studio's Output window: one text for every side of the game.

local types = require("types")

local console = { lines = {} }

-- As many lines as Studio keeps.
local MAX_LINES = 5000

local function write(text: string)
	for _, line in string.split(text, "\n") do
		table.insert(console.lines, line)
	end
	if #console.lines > MAX_LINES * 1.2 then
		console.lines = table.move(console.lines, #console.lines - MAX_LINES + 1, #console.lines, 1, {})
	end
end

function console:warn(text: string)
	write(text)
end

function console:clear()
	console.lines = {}
end

-- Tables are shown with their contents.
function console.text(value: any, depth: number?): string
	if type(value) ~= "table" or types.isOwn(value) or (getmetatable(value) and getmetatable(value).__tostring) then
		return if type(value) == "string" and depth then string.format("%q", value) else tostring(value)
	elseif next(value) == nil then
		return "{}"
	elseif (depth or 0) > 4 then
		return "{...}"
	end
	local inner = (depth or 0) + 1
	local parts = {}
	for index, entry in ipairs(value) do
		table.insert(parts, `[{index}] = {console.text(entry, inner)}`)
	end
	local counted = #parts
	for key, entry in next, value do
		if type(key) ~= "number" or key < 1 or key > counted or key % 1 ~= 0 then
			table.insert(parts, `[{console.text(key, inner)}] = {console.text(entry, inner)}`)
		end
	end
	return `\{ {table.concat(parts, ", ")} }`
end

function console:print(...: any): string
	local parts = table.pack(...)
	for index = 1, parts.n do
		parts[index] = console.text(parts[index])
	end
	local text = table.concat(parts, " ")
	write(text)
	return text
end

-- The error as its script's developer knows it: what this Studio's own Luau noticed went wrong at the line that called
-- it. Serves as the handler of `xpcall`, and for a thread that has failed.
function console.located(problem: any, thread: thread?): any
	local text = type(problem) == "string" and string.match(problem, "^studio/[^:]+:%d+: (.*)$")
	local level = 1
	while text do
		local source, line
		if thread then
			source, line = debug.info(thread, level, "sl")
		else
			source, line = debug.info(level, "sl")
		end
		if not source then
			return text
		elseif line > 0 and not string.find(source, "^studio/") then
			return `{source}:{line}: {text}`
		end
		level += 1
	end
	return problem
end

-- What went wrong, as text.
function console.problem(problem: any): string
	return (string.gsub(console.text(problem), "^studio/[^:]+:%d+: ", ""))
end

-- An uncaught error with the lines that led to it, as Studio prints both.
function console:fail(problem: any, trace: string)
	write(console.problem(problem))
	write("Stack Begin")
	for source, line, named in string.gmatch(trace, "([^\n:]+):(%d+)([^\n]*)") do
		local called = string.match(named, "function (%S+)")
		write(`Script '{source}', Line {line}` .. if called then ` - function {called}` else "")
	end
	write("Stack End")
end

return console
