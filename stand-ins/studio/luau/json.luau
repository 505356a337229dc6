-- JSON, for HttpService and for the talk with the program around this Luau.

local json = {}

local ESCAPES = { ['"'] = '\\"', ["\\"] = "\\\\", ["\n"] = "\\n", ["\r"] = "\\r", ["\t"] = "\\t" }
local UNESCAPES = { b = "\b", f = "\f", n = "\n", r = "\r", t = "\t" }

local function escapeByte(char: string): string
	return ESCAPES[char] or string.format("\\u%04x", string.byte(char))
end

local function encodeString(text: string): string
	return '"' .. string.gsub(text, '[%c"\\\127]', escapeByte) .. '"'
end

-- The way out of Luau takes neither NUL nor broken UTF-8, so everything beyond ASCII is written as its number.
local function encodeAscii(text: string): string
	if not string.find(text, "[\128-\255]") then
		return encodeString(text)
	end
	local parts = {}
	local at = 1
	while at <= #text do
		local from, to = string.find(text, "^[%z\1-\127]+", at)
		if from then
			table.insert(parts, (string.gsub(string.sub(text, from, to), '[%c"\\\127]', escapeByte)))
			at = to + 1
		else
			local whole, code = pcall(utf8.codepoint, text, at)
			if not whole then
				code = 0xFFFD
			end
			if code > 0xFFFF then
				local above = code - 0x10000
				table.insert(parts, string.format("\\u%04x\\u%04x", 0xD800 + above // 1024, 0xDC00 + above % 1024))
			else
				table.insert(parts, string.format("\\u%04x", code))
			end
			at += if whole then #utf8.char(code) else 1
		end
	end
	return '"' .. table.concat(parts) .. '"'
end

-- `describe` gives the text of what JSON does not know; without it, that is null.
function json.encode(value: any, ascii: boolean?, describe: ((any) -> string)?): string
	local writeString = if ascii then encodeAscii else encodeString
	local parts = {}
	local function write(part: any, depth: number)
		local kind = type(part)
		if kind == "string" then
			table.insert(parts, writeString(part))
		elseif kind == "number" then
			table.insert(parts, if part ~= part or math.abs(part) == math.huge then "null" else tostring(part))
		elseif kind == "boolean" then
			table.insert(parts, tostring(part))
		elseif kind ~= "table" or getmetatable(part) then
			table.insert(parts, if describe and part ~= nil then writeString(describe(part)) else "null")
		elseif depth > 100 then
			error("Can't convert to JSON: the table holds itself", 0)
		elseif next(part) == nil or part[1] ~= nil then
			table.insert(parts, "[")
			for index = 1, #part do
				if index > 1 then
					table.insert(parts, ",")
				end
				write(part[index], depth + 1)
			end
			table.insert(parts, "]")
		else
			local opening = "{"
			for key, entry in next, part do
				table.insert(parts, opening .. writeString(tostring(key)) .. ":")
				write(entry, depth + 1)
				opening = ","
			end
			table.insert(parts, "}")
		end
	end
	write(value, 0)
	return table.concat(parts)
end

function json.decode(text: string): any
	local at = 1

	local function fail()
		error("Can't parse JSON", 0)
	end

	local function skipBlanks()
		at = string.find(text, "[^ \t\r\n]", at) or #text + 1
	end

	local function readString(): string
		local parts = {}
		at += 1
		while true do
			local stop = string.find(text, '["\\]', at) or fail()
			table.insert(parts, string.sub(text, at, stop - 1))
			if string.byte(text, stop) == 34 then
				at = stop + 1
				return if #parts == 1 then parts[1] else table.concat(parts)
			end
			local escape = string.sub(text, stop + 1, stop + 1)
			at = stop + 2
			if escape == "u" then
				local code = tonumber(string.sub(text, at, at + 3), 16) or fail()
				at += 4
				local low = code >= 0xD800 and code < 0xDC00 and string.match(text, "^\\u(%x%x%x%x)", at)
				if low then
					code = 0x10000 + (code - 0xD800) * 1024 + tonumber(low, 16) - 0xDC00
					at += 6
				end
				table.insert(parts, utf8.char(code))
			else
				table.insert(parts, UNESCAPES[escape] or escape)
			end
		end
	end

	local function read(): any
		skipBlanks()
		local char = string.sub(text, at, at)
		if char == '"' then
			return readString()
		elseif char == "{" or char == "[" then
			local result = {}
			local closing = if char == "{" then "}" else "]"
			at += 1
			skipBlanks()
			if string.sub(text, at, at) == closing then
				at += 1
				return result
			end
			repeat
				if char == "{" then
					skipBlanks()
					if string.sub(text, at, at) ~= '"' then
						fail()
					end
					local key = readString()
					skipBlanks()
					if string.sub(text, at, at) ~= ":" then
						fail()
					end
					at += 1
					result[key] = read()
				else
					table.insert(result, read())
				end
				skipBlanks()
				local follows = string.sub(text, at, at)
				at += 1
				if follows ~= "," and follows ~= closing then
					fail()
				end
			until follows == closing
			return result
		end
		local from, to, word = string.find(text, "^([%w%.%+%-]+)", at)
		if not from then
			fail()
		end
		at = to + 1
		if word == "null" then
			return nil
		elseif word == "true" or word == "false" then
			return word == "true"
		end
		return tonumber(word) or fail()
	end

	local value = read()
	skipBlanks()
	if at <= #text then
		fail()
	end
	return value
end

return json
