-- Where each element of a screen stands and how large it is.

local frames = require("frames")
local instances = require("instances")
local textSize = require("text-size")
local values = require("values")

local layout = {}

local get = instances.get
local Vector2 = values.Vector2

-- Roblox's own bar at the top, which screens leave free unless they say otherwise.
layout.inset = Vector2.new(0, 58)
layout.viewport = Vector2.new(1280, 720)

local function childWhich(parent, className)
	for _, child in instances.children(parent) do
		if instances.isA(child, className) then
			return child
		end
	end
	return nil
end

local function resolve(dimension, whole, scale)
	return dimension.Scale * whole + dimension.Offset * scale
end

-- The room inside an element's padding.
local function insidePadding(element, box, scale)
	local padding = childWhich(element, "UIPadding")
	if not padding then
		return box
	end
	local left, right = resolve(get(padding, "PaddingLeft"), box.w, scale), resolve(get(padding, "PaddingRight"), box.w, scale)
	local top, bottom = resolve(get(padding, "PaddingTop"), box.h, scale), resolve(get(padding, "PaddingBottom"), box.h, scale)
	return { x = box.x + left, y = box.y + top, w = box.w - left - right, h = box.h - top - bottom }
end

local function constrained(element, w, h)
	local ratio = childWhich(element, "UIAspectRatioConstraint")
	if ratio then
		local aspect = get(ratio, "AspectRatio")
		if get(ratio, "AspectType").Name == "FitWithinMaxSize" then
			w, h = math.min(w, h * aspect), math.min(h, w / aspect)
		elseif get(ratio, "DominantAxis").Name == "Width" then
			h = w / aspect
		else
			w = h * aspect
		end
	end
	local limits = childWhich(element, "UISizeConstraint")
	if limits then
		local least, most = get(limits, "MinSize"), get(limits, "MaxSize")
		w, h = math.clamp(w, least.X, math.max(least.X, most.X)), math.clamp(h, least.Y, math.max(least.Y, most.Y))
	end
	return w, h
end

local function isText(element)
	return instances.isA(element, "TextLabel") or instances.isA(element, "TextButton") or instances.isA(element, "TextBox")
end

-- What a player reads, without the marks of rich text.
local function plainText(element)
	local text = get(element, "Text")
	if instances.isA(element, "TextBox") and text == "" then
		text = get(element, "PlaceholderText")
	end
	return if get(element, "RichText") then (string.gsub(text, "<[^>]*>", "")) else text
end

local function measureText(element, box)
	local state = instances.state(element)
	local text, wrapped = plainText(element), get(element, "TextWrapped") or get(element, "TextScaled")
	local size = get(element, "TextSize")
	if get(element, "TextScaled") then
		local limits = childWhich(element, "UITextSizeConstraint")
		size = textSize.fitting(text, box.w, box.h, limits and get(limits, "MinTextSize"), limits and get(limits, "MaxTextSize"))
	end
	local w, h = textSize.measure(text, size, if wrapped then box.w else nil, get(element, "LineHeight"))
	state.text = {
		box = box,
		size = size,
		lines = textSize.lines(text, size, if wrapped then box.w else nil),
		bounds = Vector2.new(w, h),
		fits = w <= box.w + 1 and h <= box.h + 1,
	}
end

local place

-- How far the content of an element reaches, for those that grow with it.
local function extentOf(element)
	local most = { x = 0, y = 0 }
	local box = instances.state(element).box
	for _, child in instances.children(element) do
		local state = instances.state(child)
		if instances.isA(child, "GuiObject") and get(child, "Visible") then
			most.x = math.max(most.x, state.box.x + state.box.w - box.x)
			most.y = math.max(most.y, state.box.y + state.box.h - box.y)
		end
	end
	return most
end

-- An element with a UIScale is larger itself, and so is all that is in it.
local function ownScale(element): number
	local scaler = childWhich(element, "UIScale")
	return if scaler then get(scaler, "Scale") else 1
end

local function sizeOf(element, room, scale)
	local size = get(element, "Size")
	local basis = get(element, "SizeConstraint").Name
	local acrossX = if basis == "RelativeYY" then room.h else room.w
	local acrossY = if basis == "RelativeXX" then room.w else room.h
	local w, h = constrained(element, resolve(size.X, acrossX, scale), resolve(size.Y, acrossY, scale))
	local own = ownScale(element)
	return w * own, h * own
end

-- Gives an element its box and then lays out what is inside.
local function settle(element, x, y, w, h, scale)
	local inner = scale * ownScale(element)
	local state = instances.state(element)
	state.box = { x = x, y = y, w = w, h = h }
	if isText(element) then
		measureText(element, insidePadding(element, state.box, inner))
	end
	place(element, state.box, inner)
	return state
end

-- Elements whose size follows their content are laid out twice: once to see how much there is.
local function settleGrowing(element, x, y, w, h, scale)
	local grows = get(element, "AutomaticSize").Name
	if grows == "None" then
		return settle(element, x, y, w, h, scale)
	end
	local state = settle(element, x, y, w, h, scale)
	local needs = extentOf(element)
	local padding = childWhich(element, "UIPadding")
	local extraX, extraY = 0, 0
	if padding then
		extraX, extraY = resolve(get(padding, "PaddingRight"), w, scale), resolve(get(padding, "PaddingBottom"), h, scale)
	end
	needs.x += if needs.x > 0 then extraX else 0
	needs.y += if needs.y > 0 then extraY else 0
	if state.text then
		local inside = insidePadding(element, state.box, scale)
		needs.x = math.max(needs.x, state.text.bounds.X + w - inside.w)
		needs.y = math.max(needs.y, state.text.bounds.Y + h - inside.h)
	end
	local grownW = if grows ~= "Y" then math.max(w, needs.x) else w
	local grownH = if grows ~= "X" then math.max(h, needs.y) else h
	grownW, grownH = constrained(element, grownW, grownH)
	return settle(element, x, y, grownW, grownH, scale)
end

local function inOrder(container, arrangement)
	local children = {}
	for index, child in instances.children(container) do
		if instances.isA(child, "GuiObject") and get(child, "Visible") then
			table.insert(children, { element = child, index = index })
		end
	end
	local byName = get(arrangement, "SortOrder").Name == "Name"
	table.sort(children, function(a, b)
		local first = if byName then instances.nameOf(a.element) else get(a.element, "LayoutOrder")
		local second = if byName then instances.nameOf(b.element) else get(b.element, "LayoutOrder")
		if first == second then
			return a.index < b.index
		end
		return first < second
	end)
	return children
end

local function share(alignment): number
	local name = alignment.Name
	return if name == "Center" then 0.5 elseif name == "Right" or name == "Bottom" then 1 else 0
end

-- Rows or columns of elements, one line after the other.
local function arrangeLines(arrangement, room, scale, lines, horizontal, gapAlong, gapAcross)
	local alignX, alignY = share(get(arrangement, "HorizontalAlignment")), share(get(arrangement, "VerticalAlignment"))
	local totalAlong, totalAcross = 0, 0
	for index, line in lines do
		totalAlong = math.max(totalAlong, line.along)
		totalAcross += line.across + (if index > 1 then gapAcross else 0)
	end
	local alignAlong, alignAcross = if horizontal then alignX else alignY, if horizontal then alignY else alignX
	local roomAlong, roomAcross = if horizontal then room.w else room.h, if horizontal then room.h else room.w
	local across = (roomAcross - totalAcross) * alignAcross
	for _, line in lines do
		local along = (roomAlong - line.along) * alignAlong
		for _, item in line.items do
			local offAcross = across + (line.across - item.across) * alignAcross
			local x = room.x + (if horizontal then along else offAcross)
			local y = room.y + (if horizontal then offAcross else along)
			settleGrowing(item.element, x, y, item.w, item.h, scale)
			along += item.along + gapAlong
		end
		across += line.across + gapAcross
	end
	instances.state(arrangement).content = if horizontal
		then Vector2.new(totalAlong, totalAcross)
		else Vector2.new(totalAcross, totalAlong)
end

local function intoLines(items, limit, maxItems, gap)
	local lines = {}
	local line
	for _, item in items do
		if not line or #line.items >= maxItems or line.along + gap + item.along > limit + 0.01 then
			line = { items = {}, along = -gap, across = 0 }
			table.insert(lines, line)
		end
		table.insert(line.items, item)
		line.along += gap + item.along
		line.across = math.max(line.across, item.across)
	end
	return lines
end

local function arrangeList(container, arrangement, room, scale)
	local horizontal = get(arrangement, "FillDirection").Name == "Horizontal"
	local gap = resolve(get(arrangement, "Padding"), if horizontal then room.w else room.h, scale)
	local items = {}
	for _, entry in inOrder(container, arrangement) do
		local w, h = sizeOf(entry.element, room, scale)
		if get(entry.element, "AutomaticSize").Name ~= "None" then
			local box = settleGrowing(entry.element, room.x, room.y, w, h, scale).box
			w, h = box.w, box.h
		end
		table.insert(items, {
			element = entry.element,
			w = w,
			h = h,
			along = if horizontal then w else h,
			across = if horizontal then h else w,
		})
	end
	local flex = get(arrangement, if horizontal then "HorizontalFlex" else "VerticalFlex").Name
	local room1 = if horizontal then room.w else room.h
	if flex == "Fill" and #items > 0 then
		local used = -gap
		for _, item in items do
			used += item.along + gap
		end
		for _, item in items do
			item.along += (room1 - used) / #items
			item.w, item.h = if horizontal then item.along else item.w, if horizontal then item.h else item.along
		end
	end
	local limit = if get(arrangement, "Wraps") then room1 else math.huge
	arrangeLines(arrangement, room, scale, intoLines(items, limit, math.huge, gap), horizontal, gap, gap)
end

local function arrangeGrid(container, arrangement, room, scale)
	local horizontal = get(arrangement, "FillDirection").Name == "Horizontal"
	local cell, gap = get(arrangement, "CellSize"), get(arrangement, "CellPadding")
	local w, h = resolve(cell.X, room.w, scale), resolve(cell.Y, room.h, scale)
	local gapX, gapY = resolve(gap.X, room.w, scale), resolve(gap.Y, room.h, scale)
	local items = {}
	for _, entry in inOrder(container, arrangement) do
		table.insert(items, {
			element = entry.element,
			w = w,
			h = h,
			along = if horizontal then w else h,
			across = if horizontal then h else w,
		})
	end
	local most = get(arrangement, "FillDirectionMaxCells")
	local gapAlong, gapAcross = if horizontal then gapX else gapY, if horizontal then gapY else gapX
	local lines = intoLines(items, if horizontal then room.w else room.h, if most > 0 then most else math.huge, gapAlong)
	arrangeLines(arrangement, room, scale, lines, horizontal, gapAlong, gapAcross)
	instances.state(arrangement).cell = Vector2.new(w, h)
end

-- Lays out everything directly inside a container.
function place(container, box, scale)
	local room = insidePadding(container, box, scale)
	if instances.isA(container, "ScrollingFrame") then
		local canvas, position = get(container, "CanvasSize"), get(container, "CanvasPosition")
		local w, h = math.max(resolve(canvas.X, box.w, scale), box.w), math.max(resolve(canvas.Y, box.h, scale), box.h)
		instances.state(container).canvas = Vector2.new(w, h)
		room = insidePadding(container, { x = box.x - position.X, y = box.y - position.Y, w = w, h = h }, scale)
	end
	local list, grid = childWhich(container, "UIListLayout"), childWhich(container, "UIGridLayout")
	if list then
		arrangeList(container, list, room, scale)
	elseif grid then
		arrangeGrid(container, grid, room, scale)
	end
	for _, child in instances.children(container) do
		if instances.isA(child, "GuiObject") and not (get(child, "Visible") and (list or grid)) then
			local w, h = sizeOf(child, room, scale)
			local position, anchor = get(child, "Position"), get(child, "AnchorPoint")
			local x = room.x + resolve(position.X, room.w, scale)
			local y = room.y + resolve(position.Y, room.h, scale)
			local state = settleGrowing(child, x - anchor.X * w, y - anchor.Y * h, w, h, scale)
			if state.box.w ~= w or state.box.h ~= h then
				settle(child, x - anchor.X * state.box.w, y - anchor.Y * state.box.h, state.box.w, state.box.h, scale)
			end
		elseif instances.isA(child, "Folder") then
			place(child, box, scale)
		end
	end
end

local PIXELS_PER_STUD = 50

-- Whether a screen reaches under Roblox's bar.
function layout.ignoresInset(screen: any): boolean
	local insets = get(screen, "ScreenInsets").Name
	return insets == "None" or insets == "DeviceSafeInsets"
end

local function boxOfLayer(layer)
	if instances.isA(layer, "ScreenGui") then
		-- Positions count from below Roblox's bar, so a screen that ignores it begins above zero.
		local inset = layout.inset.Y
		if layout.ignoresInset(layer) then
			return { x = 0, y = -inset, w = layout.viewport.X, h = layout.viewport.Y }
		end
		return { x = 0, y = 0, w = layout.viewport.X, h = layout.viewport.Y - inset }
	elseif instances.isA(layer, "SurfaceGui") then
		local size = get(layer, "CanvasSize")
		return { x = 0, y = 0, w = size.X, h = size.Y }
	end
	local size = get(layer, "Size")
	return {
		x = 0,
		y = 0,
		w = size.X.Scale * PIXELS_PER_STUD + size.X.Offset,
		h = size.Y.Scale * PIXELS_PER_STUD + size.Y.Offset,
	}
end

local NOWHERE = { x = 0, y = 0, w = 0, h = 0 }

-- The element's state with its box up to date.
function layout.of(element: any): any
	local state = instances.state(element)
	local layer = element
	while layer and not instances.isA(layer, "LayerCollector") do
		layer = instances.state(layer).parent
	end
	if not layer or not state.world then
		state.box = NOWHERE
		return state
	end
	local layerState = instances.state(layer)
	if layerState.laidOut ~= state.world.guiRevision then
		layerState.laidOut = state.world.guiRevision
		layerState.box = boxOfLayer(layer)
		place(layer, layerState.box, ownScale(layer))
	end
	state.box = state.box or NOWHERE
	return state
end

-- Sizes and places change without anybody writing them. These are compared from frame to frame.
local watched = setmetatable({}, { __mode = "k" })

function layout.watch(element: any, name: string)
	watched[element] = watched[element] or {}
	watched[element][name] = element[name]
end

frames.add(function(world)
	return world.seenRevision ~= world.guiRevision and next(watched) ~= nil
end, function(world)
	world.seenRevision = world.guiRevision
	for element, known in watched do
		for name, before in if instances.state(element).world == world then known else {} do
			local now = element[name]
			if now ~= before then
				known[name] = now
				instances.announce(element, name)
			end
		end
	end
end)

return layout
