-- Finding and describing instances for the tools, as Studio's Explorer and Properties windows do.

local api = require("api")
local instances = require("instances")
local types = require("types")

local explorer = {}

-- Every instance with this path, or only the first. Names may hold dots, so every child whose name the path continues
-- with is tried.
local function findAll(game: any, path: string, isFirst: boolean, inAnyCase: boolean): { any }
	local function key(text)
		return if inAnyCase then string.lower(text) else text
	end
	local found = {}
	local function walk(instance, rest)
		for _, child in instances.children(instance) do
			local name = key(instances.nameOf(child))
			if rest == name then
				table.insert(found, child)
			elseif string.sub(rest, 1, #name + 1) == name .. "." then
				walk(child, string.sub(rest, #name + 2))
			end
			if isFirst and #found > 0 then
				return
			end
		end
	end
	local rest = string.gsub(key(path), "^game%.?", "")
	if rest == "" then
		return { game }
	end
	walk(game, rest)
	return found
end

function explorer.find(game: any, path: string): any
	return findAll(game, path, true, false)[1]
end

-- Studio lists about so many services of its own, which nobody sees in its Explorer.
local MAX_ENGINE_SERVICES = 117

-- The names of services that belong to the engine and are not in this place.
local function engineServices(game: any): { string }
	local present, names = {}, {}
	for _, service in instances.children(game) do
		present[instances.state(service).class.name] = true
	end
	for name, declared in api.classes do
		if string.find(declared, "^%w*|c?s") and not present[name] then
			table.insert(names, name)
		end
	end
	table.sort(names)
	return table.move(names, 1, MAX_ENGINE_SERVICES, 1, {})
end

local function summary(children: { any }): string
	local counts, order = {}, {}
	local total = `{#children} {if #children == 1 then "child" else "children"}`
	for _, child in children do
		local name = instances.state(child).class.name
		if not counts[name] then
			table.insert(order, name)
		end
		counts[name] = (counts[name] or 0) + 1
	end
	table.sort(order)
	for index, name in order do
		order[index] = `{counts[name]} {name}`
	end
	return `{total} ({table.concat(order, ", ")})`
end

-- Nodes level by level, so that a short list still shows every part of the tree.
function explorer.search(game: any, ask: any): any
	local start = if ask.path and ask.path ~= "" then explorer.find(game, ask.path) else game
	if not start then
		error(`Path not found: {ask.path}`, 0)
	end
	local words = string.split(string.lower(string.gsub(ask.keywords or "", "[%s,]+", " ")), " ")
	local function isNamed(name)
		for _, word in words do
			if string.find(string.lower(name), word, 1, true) then
				return true
			end
		end
		return false
	end
	local function fits(instance)
		return (not ask.instance_type or instances.isA(instance, ask.instance_type)) and isNamed(instances.nameOf(instance))
	end

	local nodes, more = {}, false
	local function add(node)
		more = #nodes >= ask.head_limit
		if not more then
			table.insert(nodes, node)
		end
	end
	local level, depth = { start }, 0
	while #level > 0 and not more do
		local below = {}
		for _, instance in level do
			local children = instances.children(instance)
			if fits(instance) then
				local parent = instances.state(instance).parent
				local unexplored = if depth >= ask.max_depth then #children else 0
				add({
					fullPath = instances.fullName(instance),
					name = instances.nameOf(instance),
					className = instances.state(instance).class.name,
					parentName = parent and instances.nameOf(parent),
					unexploredChildCount = if unexplored > 0 then unexplored else nil,
					childSummary = if unexplored > 0 then summary(children) else nil,
				})
				if more then
					break
				end
			end
			table.move(children, 1, #children, #below + 1, below)
		end
		if start == game and depth == 1 and not ask.instance_type then
			for _, name in engineServices(game) do
				if not more and isNamed(name) then
					add({ fullPath = name, name = name, className = name, parentName = instances.nameOf(game) })
				end
			end
		end
		level = if depth < ask.max_depth then below else {}
		depth += 1
	end
	return { nodes = nodes, cut = more }
end

local function describe(instance: any): any
	local state = instances.state(instance)
	local properties = {}
	if not state.class.service then
		for name, member in state.class.members do
			if member.kind == "property" and name ~= "Source" and name ~= "Parent" and (state[name] ~= nil or member.shown) then
				properties[name] = tostring(instance[name])
			end
		end
	end
	local children = {}
	for _, child in instances.children(instance) do
		if #children < 50 then
			table.insert(children, { path = instances.fullName(child), className = instances.state(child).class.name })
		end
	end
	local descendants = -1
	instances.each(instance, function()
		descendants += 1
	end)
	local attributes = {}
	for name, value in state.attributes or {} do
		attributes[name] = if types.isOwn(value) or type(value) == "vector" then tostring(value) else value
	end
	return {
		path = instances.fullName(instance),
		name = instances.nameOf(instance),
		className = state.class.name,
		properties = properties,
		uniqueId = instance:GetDebugId(),
		attributes = if next(attributes) then attributes else nil,
		children = {
			immediateChildren = children,
			childrenCount = #instances.children(instance),
			totalDescendants = descendants,
		},
	}
end

-- Studio describes at most this many instances of one path.
local MAX_MATCHES = 20

-- Takes the path in any letter case. Nothing when there is no such instance; several are listed.
function explorer.inspect(game: any, path: string): any
	local found = findAll(game, path, false, true)
	if #found == 0 or found[1] == game then
		return nil
	elseif #found == 1 then
		return describe(found[1])
	end
	local matches = {}
	for index = 1, math.min(#found, MAX_MATCHES) do
		matches[index] = describe(found[index])
	end
	return {
		matches = matches,
		count = #matches,
		totalFound = #found,
		note = `Found {#found} instances at path '{path}'`,
		warning = "Several instances have this path. Give them different names to tell them apart.",
	}
end

-- Every script with its text, in Explorer's order.
function explorer.scripts(game: any): { any }
	local found = {}
	instances.each(game, function(instance)
		if instances.isA(instance, "LuaSourceContainer") then
			table.insert(found, { path = instances.fullName(instance), source = instances.get(instance, "Source") })
		end
	end)
	return found
end

-- A faulty pattern shows only where it is tried.
local function matches(line, pattern)
	local fine, found = pcall(string.find, line, pattern)
	return if fine then found else error(found, 0)
end

-- Lines that hold the Luau pattern. Studio counts lines without the blank ones.
function explorer.grep(game: any, pattern: string, most: number): { string }
	local lines = {}
	for _, script in explorer.scripts(game) do
		local count = 0
		for _, line in string.split(script.source, "\n") do
			if string.find(line, "%S") then
				count += 1
				if matches(line, pattern) and #lines < most then
					table.insert(lines, `Path: {script.path} | Line: {count} | {line}`)
				end
			end
		end
	end
	return lines
end

function explorer.readScript(game: any, path: string): string?
	local script = explorer.find(game, path)
	if script and instances.isA(script, "LuaSourceContainer") then
		return instances.get(script, "Source")
	end
	return nil
end

function explorer.writeScript(game: any, path: string, source: string, className: string?)
	local script = explorer.find(game, path)
	if not script then
		local parentPath, name = string.match(path, "^(.*)%.([^%.]+)$")
		local parent = parentPath and explorer.find(game, parentPath) or error(`Parent not found: {parentPath or path}`, 0)
		script = instances.create(className or error(`Script not found: {path}`, 0))
		instances.set(script, "Name", name)
		instances.set(script, "Source", source)
		instances.setParent(script, parent)
	elseif instances.isA(script, "LuaSourceContainer") then
		instances.set(script, "Source", source)
	else
		error(`{path} is a {instances.state(script).class.name}, not a script`, 0)
	end
end

return explorer
