-- What the viewport shows, as plain numbers for the program that draws it.

local backend = require("backend")
local instances = require("instances")
local layout = require("layout")
local screens = require("screens")
local terrain = require("classes/terrain")
local values = require("values")

local picture = {}

local CFrame, Vector3 = values.CFrame, values.Vector3
local get = instances.get

-- Parts that would be smaller than this share of the picture's height are left out.
local LEAST_SHARE = 0.0015
-- Counted apart: a landscape has thousands of fills, which must not crowd out what stands on it.
local MOST_PARTS = 3000
local MOST_FILLS = 20000

local function rgb(color)
	return { math.round(color.R * 255), math.round(color.G * 255), math.round(color.B * 255) }
end

local function cameraFrame(world, ask)
	if ask.from then
		return CFrame.lookAt(Vector3.new(unpack(ask.from)), Vector3.new(unpack(ask.to)))
	end
	return world:service("Workspace").CurrentCamera.CFrame
end

local function shapeOf(part)
	if instances.isA(part, "Part") then
		return get(part, "Shape").Name
	end
	return if instances.isA(part, "WedgePart") then "Wedge" else "Block"
end

-- A solid's share of the picture's height; nil when it is out of view.
local function shareOf(frame, slope, place, size): number?
	local offset = frame:PointToObjectSpace(place.Position)
	local radius = size.Magnitude / 2
	local depth = -offset.Z
	local aside = math.max(math.abs(offset.X) / 1.8, math.abs(offset.Y))
	local isInView = depth + radius > 0 and aside - radius * 1.5 < (depth + radius) * slope
	return if isInView then radius / math.max(depth, 0.1) / slope else nil
end

local function largest(solids, count: number)
	if #solids <= count then
		return solids
	end
	table.sort(solids, function(a, b) return a.share > b.share end)
	return table.move(solids, 1, count, 1, {})
end

local function partsSeen(world, frame, slope)
	local parts, fills = {}, {}
	instances.each(world:service("Workspace"), function(part)
		if not instances.isA(part, "BasePart") then
			return
		elseif instances.isA(part, "Terrain") then
			for _, solid in terrain.fillsOf(part) do
				local share = shareOf(frame, slope, solid.frame, solid.size)
				if share then
					table.insert(fills, {
						share = share,
						at = { solid.frame:GetComponents() },
						size = { solid.size.X, solid.size.Y, solid.size.Z },
						color = rgb(part:GetMaterialColor(solid.material)),
						alpha = if solid.material.Name == "Water" then 0.6 else 1,
						shape = if solid.isBall then "Ball" else "Block",
					})
				end
			end
			return
		end
		local alpha = 1 - math.max(get(part, "Transparency"), get(part, "LocalTransparencyModifier"))
		if alpha <= 0.02 then
			return
		end
		local size, place = get(part, "Size"), get(part, "CFrame")
		local share = shareOf(frame, slope, place, size)
		if share and share > LEAST_SHARE then
			local decal = part:FindFirstChildOfClass("Decal")
			table.insert(parts, {
				share = share,
				at = { place:GetComponents() },
				size = { size.X, size.Y, size.Z },
				color = rgb(get(part, "Color")),
				alpha = alpha,
				shape = shapeOf(part),
				glows = get(part, "Material").Name == "Neon" or nil,
				decal = decal and get(decal, "Texture") ~= "" or nil,
			})
		end
	end)
	parts, fills = largest(parts, MOST_PARTS), largest(fills, MOST_FILLS)
	return table.move(fills, 1, #fills, #parts + 1, parts)
end

local function gradientOf(element)
	local gradient = element:FindFirstChildOfClass("UIGradient")
	if not gradient or not get(gradient, "Enabled") then
		return nil
	end
	local stops = {}
	for _, keypoint in get(gradient, "Color").Keypoints do
		table.insert(stops, { at = keypoint.Time, color = rgb(keypoint.Value) })
	end
	return { angle = get(gradient, "Rotation"), stops = stops }
end

-- The box that clips an element, in viewport pixels.
local function clipOf(element)
	local clip
	local parent = instances.state(element).parent
	while parent and instances.isA(parent, "GuiObject") do
		if get(parent, "ClipsDescendants") then
			local box = layout.of(parent).box
			local x, y = math.max(box.x, clip and clip.x or -math.huge), math.max(box.y, clip and clip.y or -math.huge)
			local right = math.min(box.x + box.w, clip and clip.x + clip.w or math.huge)
			local bottom = math.min(box.y + box.h, clip and clip.y + clip.h or math.huge)
			clip = { x = x, y = y, w = math.max(right - x, 0), h = math.max(bottom - y, 0) }
		end
		parent = instances.state(parent).parent
	end
	return clip and { clip.x, clip.y + layout.inset.Y, clip.w, clip.h }
end

-- A stroke goes around the text of an element that shows text, unless it is meant for the border.
local function strokeOf(element, forText: boolean)
	local stroke = element:FindFirstChildOfClass("UIStroke")
	if not stroke or not get(stroke, "Enabled") then
		return nil
	end
	local isForText = layout.of(element).text ~= nil and get(stroke, "ApplyStrokeMode").Name == "Contextual"
	return isForText == forText and {
		color = rgb(get(stroke, "Color")),
		width = get(stroke, "Thickness"),
		alpha = 1 - get(stroke, "Transparency"),
	} or nil
end

local function textOf(element, state)
	if not state.text or get(element, "Text") == "" and not instances.isA(element, "TextBox") then
		return nil
	end
	local placeholder = instances.isA(element, "TextBox") and get(element, "Text") == ""
	local room = state.text.box
	return {
		box = { room.x, room.y + layout.inset.Y, room.w, room.h },
		lines = state.text.lines,
		size = state.text.size,
		color = rgb(get(element, if placeholder then "PlaceholderColor3" else "TextColor3")),
		alpha = 1 - get(element, "TextTransparency"),
		stroke = strokeOf(element, true),
		x = get(element, "TextXAlignment").Name,
		y = get(element, "TextYAlignment").Name,
		bold = string.find(get(element, "Font").Name, "Bold") ~= nil or get(element, "Font").Name == "FredokaOne" or nil,
	}
end

local function elementsSeen(world)
	local seen = {}
	for _, element in screens.drawn(world) do
		local state = layout.of(element)
		local box = state.box
		local corner = element:FindFirstChildOfClass("UICorner")
		local radius = corner and get(corner, "CornerRadius")
		local hasImage = (instances.isA(element, "ImageLabel") or instances.isA(element, "ImageButton")) and get(element, "Image") ~= ""
		table.insert(seen, {
			box = { box.x, box.y + layout.inset.Y, box.w, box.h },
			color = rgb(get(element, "BackgroundColor3")),
			alpha = 1 - get(element, "BackgroundTransparency"),
			radius = radius and radius.Scale * math.min(box.w, box.h) + radius.Offset,
			border = if not corner and get(element, "BorderSizePixel") > 0 then rgb(get(element, "BorderColor3")) else nil,
			stroke = strokeOf(element, false),
			gradient = gradientOf(element),
			rotation = get(element, "Rotation"),
			clip = clipOf(element),
			text = textOf(element, state),
			image = if hasImage then { tint = rgb(get(element, "ImageColor3")), alpha = 1 - get(element, "ImageTransparency") } else nil,
		})
	end
	return seen
end

function picture.of(world: any, ask: any): any
	local frame = cameraFrame(world, ask)
	local lighting = world:service("Lighting")
	local slope = math.tan(math.rad(get(world:service("Workspace").CurrentCamera, "FieldOfView")) / 2)
	return {
		isCovered = backend.isCovered,
		width = layout.viewport.X,
		height = layout.viewport.Y,
		camera = { frame:GetComponents() },
		slope = slope,
		hour = get(lighting, "ClockTime"),
		brightness = get(lighting, "Brightness"),
		ambient = rgb(get(lighting, "Ambient")),
		parts = partsSeen(world, frame, slope),
		elements = elementsSeen(world),
	}
end

return picture
