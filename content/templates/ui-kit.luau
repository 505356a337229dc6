-- OrvaneUI, the house kit in the Rounded look: local UI = require(game.ReplicatedStorage:WaitForChild("OrvaneUI", 10))
-- Builders leave this module as it is and tint it only through UI.palette({ ink = ..., tile = ... }).

local TweenService = game:GetService("TweenService")

local FONT = Enum.Font.FredokaOne

local P = {
	ink = Color3.fromRGB(42, 43, 49),
	white = Color3.fromRGB(255, 255, 255),
	tile = Color3.fromRGB(235, 240, 252),
}

-- Each pair runs from the bottom of a button to its top.
local G = {
	green = { Color3.fromRGB(92, 239, 0), Color3.fromRGB(163, 253, 28) },
	red = { Color3.fromRGB(255, 2, 61), Color3.fromRGB(255, 39, 125) },
	blue = { Color3.fromRGB(87, 216, 255), Color3.fromRGB(135, 255, 249) },
	grey = { Color3.fromRGB(147, 149, 168), Color3.fromRGB(208, 212, 238) },
	gold = { Color3.fromRGB(255, 190, 0), Color3.fromRGB(255, 235, 90) },
}

local UI = { P = P, G = G }

function UI.palette(p)
	for key, value in p do
		P[key] = value
	end
end

-- Creates an instance; the parent comes last, so that nothing shows half done.
function UI.make(class, props, parent)
	local instance = Instance.new(class)
	for name, value in props do
		instance[name] = value
	end
	instance.Parent = parent
	return instance
end

local make = UI.make

local function corner(parent, radius)
	make("UICorner", { CornerRadius = UDim.new(radius, 0) }, parent)
end

local function outline(parent, thickness, mode)
	make("UIStroke", { Thickness = thickness, Color = P.ink, ApplyStrokeMode = mode or Enum.ApplyStrokeMode.Border }, parent)
end

-- What every builder takes of its props, with its own name and size as defaults.
local function place(props, name, size)
	return {
		Name = props.Name or name,
		Size = props.Size or size,
		Position = props.Position or UDim2.new(),
		AnchorPoint = props.AnchorPoint or Vector2.zero,
		LayoutOrder = props.LayoutOrder or 0,
	}
end

local function clear(look)
	look.BackgroundTransparency = 1
	return look
end

-- An icon at the left edge of its parent, vertically centred.
local function leftIcon(parent, image, left, size, zIndex)
	return make("ImageLabel", {
		Name = "Icon",
		BackgroundTransparency = 1,
		Image = image,
		ScaleType = Enum.ScaleType.Fit,
		AnchorPoint = Vector2.new(0, 0.5),
		Position = UDim2.new(0, left, 0.5, 0),
		Size = size,
		ZIndex = zIndex,
	}, parent)
end

-- White text with an ink outline; Plain = true gives dark ink without one.
function UI.text(parent, props)
	local look = clear(place(props, "Text", UDim2.fromScale(1, 1)))
	look.Text = props.Text or ""
	look.TextColor3 = props.Color or if props.Plain then P.ink else P.white
	look.TextXAlignment = props.XAlign or Enum.TextXAlignment.Center
	look.Font = FONT
	look.TextScaled = true
	look.ZIndex = props.ZIndex or 3
	local label = make("TextLabel", look, parent)
	make("UITextSizeConstraint", { MinTextSize = 12, MaxTextSize = props.MaxSize or 40 }, label)
	if not props.Plain then
		outline(label, props.Stroke or 2, Enum.ApplyStrokeMode.Contextual)
	end
	return label
end

-- A sticker button: color is a key of G, Icon an image id from find_icons. Returns the button and its label.
function UI.button(parent, props)
	local text = props.Text or ""
	local zIndex = props.ZIndex or 3
	local look = place(props, if text ~= "" then text else "TextButton", UDim2.new(1, 0, 0, 52))
	look.AutoButtonColor = false
	look.Text = ""
	look.BackgroundColor3 = Color3.new(1, 1, 1)
	look.ZIndex = zIndex
	local button = make("TextButton", look, parent)
	corner(button, 0.3)
	outline(button, 3)
	local colors = G[props.color or "blue"] or G.blue
	make("UIGradient", { Rotation = -90, Color = ColorSequence.new(colors[1], colors[2]) }, button)

	if props.Icon then
		local icon = leftIcon(button, props.Icon, 8, UDim2.fromScale(0.8, 0.8), zIndex + 2)
		make("UIAspectRatioConstraint", { AspectRatio = 1, DominantAxis = Enum.DominantAxis.Height }, icon)
	end
	local label
	if text ~= "" then
		local left = if props.Icon then 46 else 10
		label = UI.text(button, {
			Name = "Label",
			Text = text,
			Stroke = 3,
			MaxSize = props.MaxSize or 28,
			Position = UDim2.fromOffset(left, 4),
			Size = UDim2.new(1, -left - 10, 1, -8),
			ZIndex = zIndex + 2,
		})
	end

	local scale = make("UIScale", { Scale = 1 }, button)
	local function scaleTo(goal)
		return function()
			TweenService:Create(scale, TweenInfo.new(0.1), { Scale = goal }):Play()
		end
	end
	button.MouseEnter:Connect(scaleTo(1.04))
	button.MouseLeave:Connect(scaleTo(1))
	button.MouseButton1Down:Connect(scaleTo(0.95))
	button.MouseButton1Up:Connect(scaleTo(1.04))
	if props.OnClick then
		button.Activated:Connect(props.OnClick)
	end
	return button, label
end

-- A white card with a soft shadow. Returns the holder, which moves both, and the card, which takes the content.
function UI.panel(parent, props)
	local holder = make("Frame", clear(place(props, "Panel", UDim2.fromOffset(420, 300))), parent)
	local shadow = make("Frame", {
		Name = "Shadow",
		BackgroundColor3 = Color3.new(0, 0, 0),
		BackgroundTransparency = 0.75,
		Position = UDim2.fromOffset(0, 6),
		Size = UDim2.new(1, 4, 1, 4),
		ZIndex = 1,
	}, holder)
	corner(shadow, 0.04)
	local card = make("Frame", {
		Name = "Card",
		BackgroundColor3 = props.Color or P.white,
		Size = UDim2.fromScale(1, 1),
		ZIndex = 2,
	}, holder)
	corner(card, 0.04)
	outline(card, 5)
	return holder, card
end

-- Tells Orvane's layout check that an element lies across the edge of its parent on purpose.
local function acrossEdge(gui)
	gui:SetAttribute("CrossesEdge", true)
	return gui
end

-- A title that hangs half over the top edge of its parent. Plain words: no stacked punctuation.
function UI.header(parent, text, straddle, icon)
	local header = acrossEdge(make("Frame", {
		Name = "Header",
		BackgroundTransparency = 1,
		AnchorPoint = Vector2.new(0, 0.5),
		Position = UDim2.fromScale(if straddle then 0.02 else 0, 0),
		Size = UDim2.new(0.7, 0, 0, 52),
		ZIndex = 9,
	}, parent))
	if icon then
		acrossEdge(leftIcon(header, icon, -6, UDim2.fromOffset(60, 60), 10))
	end
	local left = if icon then 58 else 0
	UI.text(header, {
		Name = "Title",
		Text = text,
		XAlign = Enum.TextXAlignment.Left,
		Stroke = 4,
		MaxSize = 40,
		Position = UDim2.fromOffset(left, 0),
		Size = UDim2.new(1, -left, 1, 0),
		ZIndex = 10,
	})
	return header
end

-- A white capsule for counters, timers and tabs. Returns the frame and its label.
function UI.pill(parent, props)
	local look = place(props, "Pill", UDim2.fromOffset(190, 38))
	look.BackgroundColor3 = P.white
	look.ZIndex = 4
	local pill = make("Frame", look, parent)
	corner(pill, 0.5)
	outline(pill, 3)
	if props.Icon then
		leftIcon(pill, props.Icon, 4, UDim2.fromOffset(34, 34), 8)
	end
	local left = if props.Icon then 42 else 14
	local label = UI.text(pill, {
		Name = "Label",
		Text = props.Text,
		Plain = true,
		XAlign = Enum.TextXAlignment.Left,
		MaxSize = 22,
		Position = UDim2.fromOffset(left, 5),
		Size = UDim2.new(1, -left - 12, 1, -10),
		ZIndex = 8,
	})
	return pill, label
end

-- A HUD statistic without backing. Returns the frame and its value label: set the label's Text.
function UI.chip(parent, props)
	local look = clear(place(props, "Chip", UDim2.fromOffset(190, 48)))
	look.ZIndex = 2
	local chip = make("Frame", look, parent)
	if props.Icon then
		leftIcon(chip, props.Icon, 0, UDim2.fromOffset(44, 44), 3)
	end
	local left = if props.Icon then 52 else 0
	local value = UI.text(chip, {
		Name = "Value",
		Text = props.Text,
		Color = props.Color or P.white,
		XAlign = Enum.TextXAlignment.Left,
		Stroke = 3,
		MaxSize = 34,
		Position = UDim2.fromOffset(left, 2),
		Size = UDim2.new(1, -left, 1, -4),
	})
	return chip, value
end

-- A key badge with what the key does.
function UI.keyHint(parent, key, label)
	local row = make("Frame", {
		Name = "Hint_" .. key,
		BackgroundTransparency = 1,
		Size = UDim2.fromOffset(200, 44),
	}, parent)
	local badge = make("Frame", {
		Name = "Key",
		BackgroundColor3 = P.white,
		AnchorPoint = Vector2.new(0, 0.5),
		Position = UDim2.fromScale(0, 0.5),
		Size = UDim2.fromOffset(40, 40),
	}, row)
	corner(badge, 0.25)
	outline(badge, 3)
	UI.text(badge, {
		Text = string.upper(key),
		Plain = true,
		Position = UDim2.fromOffset(4, 4),
		Size = UDim2.new(1, -8, 1, -8),
	})
	UI.text(row, {
		Name = "Label",
		Text = label,
		XAlign = Enum.TextXAlignment.Left,
		MaxSize = 24,
		Position = UDim2.fromOffset(50, 6),
		Size = UDim2.new(1, -50, 1, -12),
	})
	return row
end

-- The big words of a title screen.
function UI.title(parent, text, size, position)
	local title = make("Frame", {
		Name = "Title",
		BackgroundTransparency = 1,
		Size = size or UDim2.fromScale(0.5, 0.2),
		Position = position or UDim2.new(),
	}, parent)
	UI.text(title, { Name = "Main", Text = text, Stroke = 6, MaxSize = 110 })
	return title
end

-- A progress bar. Returns the track and the fill: move the fill through its Size.
function UI.bar(parent, props)
	local look = place(props, "Bar", UDim2.new(1, 0, 0, 24))
	look.BackgroundColor3 = Color3.new(0, 0, 0)
	look.BackgroundTransparency = 0.5
	look.ZIndex = 3
	local track = make("Frame", look, parent)
	corner(track, 0.5)
	outline(track, 3)
	local fill = make("Frame", {
		Name = "Fill",
		BackgroundColor3 = Color3.new(1, 1, 1),
		Size = UDim2.fromScale(math.clamp(props.Fraction or 0, 0, 1), 1),
		ZIndex = 4,
	}, track)
	corner(fill, 0.5)
	make("UIGradient", { Rotation = 90, Color = ColorSequence.new(G.blue[2], G.blue[1]) }, fill)
	return track, fill
end

-- A panel in the middle of the screen with title and close button. Returns the holder (Visible = true shows it again)
-- and a scrolling area for the content.
function UI.dialog(parent, props)
	local holder, card = UI.panel(parent, {
		Name = props.Name or "Dialog",
		Size = props.Size or UDim2.fromScale(0.5, 0.6),
		Position = UDim2.fromScale(0.5, 0.5),
		AnchorPoint = Vector2.new(0.5, 0.5),
	})
	make("UISizeConstraint", { MinSize = Vector2.new(320, 240), MaxSize = Vector2.new(980, 640) }, holder)
	UI.header(holder, props.Title or "", true, props.Icon)
	local close = UI.button(holder, {
		Name = "Close",
		Text = "X",
		color = "red",
		MaxSize = 26,
		Size = UDim2.fromOffset(42, 42),
		Position = UDim2.fromScale(1, 0),
		AnchorPoint = Vector2.new(0.5, 0.5),
		ZIndex = 12,
		OnClick = function()
			holder.Visible = false
		end,
	})
	acrossEdge(close)
	local scroll = make("ScrollingFrame", {
		Name = "Scroll",
		BackgroundTransparency = 1,
		BorderSizePixel = 0,
		Position = UDim2.fromOffset(0, 34),
		Size = UDim2.new(1, 0, 1, -34),
		CanvasSize = UDim2.new(),
		AutomaticCanvasSize = Enum.AutomaticSize.Y,
		ScrollBarThickness = 6,
		ScrollBarImageColor3 = P.ink,
		ZIndex = 3,
	}, card)
	make("UIPadding", {
		PaddingTop = UDim.new(0, 12),
		PaddingBottom = UDim.new(0, 12),
		PaddingLeft = UDim.new(0, 14),
		PaddingRight = UDim.new(0, 22),
	}, scroll)
	return holder, scroll
end

-- Cells that always fit the width of their parent.
function UI.grid(parent, cols, cellHeight)
	return make("UIGridLayout", {
		CellSize = UDim2.new(1 / cols, -16, 0, cellHeight or 160),
		CellPadding = UDim2.fromOffset(14, 14),
		SortOrder = Enum.SortOrder.LayoutOrder,
		HorizontalAlignment = Enum.HorizontalAlignment.Left,
	}, parent)
end

-- An item tile for a grid, which gives it its size. Tint it by rarity.
function UI.card(parent, order, color)
	local card = make("Frame", {
		Name = "Card",
		BackgroundColor3 = color or P.tile,
		LayoutOrder = order or 0,
		ZIndex = 3,
	}, parent)
	corner(card, 0.12)
	outline(card, 3)
	return card
end

-- The buy button at the foot of an item card; Icon is that of the currency.
function UI.buy(card, props)
	return UI.button(card, {
		Text = props.Text,
		color = props.color or "green",
		Icon = props.Icon,
		OnClick = props.OnClick,
		MaxSize = 22,
		Size = UDim2.new(0.84, 0, 0, 40),
		Position = UDim2.new(0.5, 0, 1, -8),
		AnchorPoint = Vector2.new(0.5, 1),
		ZIndex = 5,
	})
end

UI.price = UI.buy

-- A column of buttons or rows.
function UI.stack(parent, props)
	local stack = make("Frame", clear(place(props, "Stack", UDim2.new(0.28, 0, 0, 300))), parent)
	make("UIListLayout", {
		Padding = UDim.new(0, props.Gap or 12),
		SortOrder = Enum.SortOrder.LayoutOrder,
		HorizontalAlignment = Enum.HorizontalAlignment.Center,
	}, stack)
	return stack
end

-- The screen itself. Running a builder again replaces its screen.
function UI.gui(playerGui, name)
	local old = playerGui:FindFirstChild(name)
	if old then
		old:Destroy()
	end
	return make("ScreenGui", {
		Name = name,
		ResetOnSpawn = false,
		IgnoreGuiInset = true,
		ZIndexBehavior = Enum.ZIndexBehavior.Sibling,
	}, playerGui)
end

return UI
