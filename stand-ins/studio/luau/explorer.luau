-- Finding and describing instances for the tools, as Studio's Explorer and Properties windows do.

local instances = require("instances")
local types = require("types")

local explorer = {}

-- Names may hold dots, so every child whose name the path continues with is tried.
function explorer.find(game: any, path: string): any
	local function walk(instance, rest)
		if rest == "" then
			return instance
		end
		for _, child in instances.children(instance) do
			local name = instances.nameOf(child)
			if rest == name then
				return child
			elseif string.sub(rest, 1, #name + 1) == name .. "." then
				local found = walk(child, string.sub(rest, #name + 2))
				if found then
					return found
				end
			end
		end
		return nil
	end
	local rest = string.gsub(path, "^game%.?", "")
	return walk(game, rest)
end

local function summary(children: { any }): string
	local counts, order = {}, {}
	for _, child in children do
		local name = instances.state(child).class.name
		if not counts[name] then
			table.insert(order, name)
		end
		counts[name] = (counts[name] or 0) + 1
	end
	for index, name in order do
		order[index] = `{counts[name]} {name}`
	end
	return table.concat(order, ", ")
end

-- Nodes level by level, so that a short list still shows every part of the tree.
function explorer.search(game: any, ask: any): any
	local start = if ask.path and ask.path ~= "" then explorer.find(game, ask.path) else game
	if not start then
		error(`Path not found: {ask.path}`, 0)
	end
	local words = string.split(string.lower(string.gsub(ask.keywords or "", "[%s,]+", " ")), " ")
	local function fits(instance)
		if ask.instance_type and not instances.isA(instance, ask.instance_type) then
			return false
		end
		for _, word in words do
			if string.find(string.lower(instances.nameOf(instance)), word, 1, true) then
				return true
			end
		end
		return false
	end

	local nodes, more = {}, false
	local level, depth = { start }, 0
	while #level > 0 and not more do
		local below = {}
		for _, instance in level do
			local children = instances.children(instance)
			if fits(instance) then
				if #nodes >= ask.head_limit then
					more = true
					break
				end
				local parent = instances.state(instance).parent
				local unexplored = if depth >= ask.max_depth then #children else 0
				table.insert(nodes, {
					fullPath = if instance == game then "game" else instances.fullName(instance),
					name = instances.nameOf(instance),
					className = instances.state(instance).class.name,
					parentName = parent and instances.nameOf(parent),
					unexploredChildCount = if unexplored > 0 then unexplored else nil,
					childSummary = if unexplored > 0 then summary(children) else nil,
				})
			end
			table.move(children, 1, #children, #below + 1, below)
		end
		level = if depth < ask.max_depth then below else {}
		depth += 1
	end
	return { nodes = nodes, cut = more }
end

function explorer.inspect(game: any, path: string): any
	local instance = explorer.find(game, path) or error(`Instance not found: {path}`, 0)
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
	local attributes = {}
	for name, value in state.attributes or {} do
		attributes[name] = if types.isOwn(value) or type(value) == "vector" then tostring(value) else value
	end
	return {
		path = instances.fullName(instance),
		name = instances.nameOf(instance),
		className = state.class.name,
		properties = properties,
		attributes = attributes,
		tags = instance:GetTags(),
		children = { total = #instances.children(instance), immediateChildren = children },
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
