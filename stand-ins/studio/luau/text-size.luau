-- How much room a text takes. Real fonts differ by a few per cent; what matters is whether a text fits its box.

local textSize = {}

-- Widths as shares of the text size.
local WIDTHS = {}
for characters, width in {
	["iIjl.,:;'|!`"] = 0.27,
	["ft()[]{}/\\-\"r "] = 0.35,
	["mwMW@%"] = 0.86,
	["ABCDEFGHJKLNOPQRSTUVXYZ&"] = 0.66,
} do
	for character in string.gmatch(characters, ".") do
		WIDTHS[character] = width
	end
end
local USUAL_WIDTH = 0.54
local EMOJI_WIDTH = 1.2

local function widthOf(line: string, size: number): number
	local width = 0
	for character in string.gmatch(line, "[%z\1-\127\194-\244][\128-\191]*") do
		width += if #character > 2 then EMOJI_WIDTH else WIDTHS[character] or USUAL_WIDTH
	end
	return width * size
end

-- The lines of a text in a box of this width; with no width, only its own.
function textSize.lines(text: string, size: number, width: number?): { string }
	local lines = {}
	for _, paragraph in string.split(text, "\n") do
		if not width or widthOf(paragraph, size) <= width then
			table.insert(lines, paragraph)
			continue
		end
		local line = ""
		for word in string.gmatch(paragraph, "%S+%s*") do
			if line ~= "" and widthOf(line .. string.gsub(word, "%s+$", ""), size) > width then
				table.insert(lines, (string.gsub(line, "%s+$", "")))
				line = ""
			end
			line ..= word
		end
		table.insert(lines, line)
	end
	return lines
end

function textSize.measure(text: string, size: number, width: number?, lineHeight: number?): (number, number)
	if text == "" then
		return 0, 0
	end
	local widest = 0
	local lines = textSize.lines(text, size, width)
	for _, line in lines do
		widest = math.max(widest, widthOf(line, size))
	end
	return math.ceil(widest), math.ceil(#lines * size * (lineHeight or 1))
end

local MAX_SCALED_SIZE = 100

-- The largest size at which the whole text fits.
function textSize.fitting(text: string, width: number, height: number, least: number?, most: number?): number
	local size = math.min(most or MAX_SCALED_SIZE, math.floor(height))
	while size > (least or 1) do
		local needsX, needsY = textSize.measure(text, size, width)
		if needsX <= width and needsY <= height then
			return size
		end
		size -= 1
	end
	return math.max(size, least or 1)
end

return textSize
