-- Screens and what stands on them.

local classes = require("classes")
local instances = require("instances")
local layout = require("layout")
local textSize = require("text-size")
local values = require("values")

local Color3, Enum, UDim, UDim2, Vector2 = values.Color3, values.Enum, values.UDim, values.UDim2, values.Vector2

local INK, GREY = Color3.fromRGB(27, 42, 53), Color3.fromRGB(163, 162, 165)
local WHITE = Color3.new(1, 1, 1)

local function laidOut(read)
	return function(self)
		return read(layout.of(self))
	end
end

local text = {
	defaults = {
		TextColor3 = INK,
		TextSize = 14,
		TextStrokeTransparency = 1,
		LineHeight = 1,
		MaxVisibleGraphemes = -1,
		TextXAlignment = Enum.TextXAlignment.Center,
		TextYAlignment = Enum.TextYAlignment.Center,
		Font = Enum.Font.Legacy,
	},
	read = {
		TextBounds = laidOut(function(state)
			return if state.text then state.text.bounds else Vector2.zero
		end),
		TextFits = laidOut(function(state)
			return state.text == nil or state.text.fits
		end),
		ContentText = function(self)
			return (string.gsub(instances.get(self, "Text"), "<[^>]*>", ""))
		end,
		TextWrap = function(self)
			return instances.get(self, "TextWrapped")
		end,
		FontFace = function(self)
			return instances.state(self).FontFace or values.Font.fromEnum(instances.get(self, "Font"))
		end,
	},
	write = {
		TextWrap = function(self, value)
			instances.set(self, "TextWrapped", value)
		end,
	},
	changed = {
		Font = function(self, font)
			instances.state(self).FontFace = values.Font.fromEnum(font)
		end,
	},
}

-- The same for every class that shows text, with its own first text.
local function showing(first, more)
	local described = table.clone(text)
	described.defaults = table.clone(text.defaults)
	described.defaults.Text = first
	for name, value in more or {} do
		described.defaults[name] = value
	end
	return described
end

local image = { defaults = { ImageColor3 = WHITE, IsLoaded = true, SliceScale = 1, TileSize = UDim2.fromScale(1, 1) } }

local function tweenTo(properties)
	return function(self, ...)
		local goal = {}
		for index, name in properties do
			goal[name] = (select(index, ...))
		end
		local direction, style, seconds, _, callback = select(#properties + 1, ...)
		local info = values.TweenInfo.new(seconds or 1, style, direction)
		local tween = instances.state(self).world:service("TweenService"):Create(self, info, goal)
		if callback then
			tween.Completed:Connect(callback)
		end
		tween:Play()
		return true
	end
end

classes.describe({
	GuiBase2d = {
		read = {
			AbsolutePosition = laidOut(function(state)
				return Vector2.new(math.round(state.box.x), math.round(state.box.y))
			end),
			AbsoluteSize = laidOut(function(state)
				return Vector2.new(math.round(state.box.w), math.round(state.box.h))
			end),
			AbsoluteRotation = function(self)
				return if instances.isA(self, "GuiObject") then instances.get(self, "Rotation") else 0
			end,
		},
		defaults = { AutoLocalize = true },
	},
	GuiObject = {
		defaults = {
			BackgroundColor3 = GREY,
			BorderColor3 = INK,
			BorderSizePixel = 1,
			Visible = true,
			ZIndex = 1,
			Interactable = true,
			SizeConstraint = Enum.SizeConstraint.RelativeXY,
		},
		methods = {
			TweenPosition = tweenTo({ "Position" }),
			TweenSize = tweenTo({ "Size" }),
			TweenSizeAndPosition = tweenTo({ "Size", "Position" }),
		},
		read = {
			Transparency = function(self)
				return instances.get(self, "BackgroundTransparency")
			end,
		},
		write = {
			Transparency = function(self, value)
				instances.set(self, "BackgroundTransparency", value)
			end,
		},
	},
	GuiButton = { defaults = { Active = true, AutoButtonColor = true, Selectable = true } },
	TextLabel = showing("Label"),
	TextButton = showing("Button"),
	TextBox = showing("TextBox", {
		Active = true,
		ClearTextOnFocus = true,
		TextEditable = true,
		PlaceholderColor3 = Color3.fromRGB(178, 178, 178),
	}),
	ViewportFrame = {
		defaults = {
			ImageColor3 = WHITE,
			Ambient = Color3.fromRGB(200, 200, 200),
			LightColor = Color3.fromRGB(140, 140, 140),
			LightDirection = values.Vector3.new(-1, -1, -1),
		},
	},
	CanvasGroup = { defaults = { GroupColor3 = WHITE } },
	ImageLabel = image,
	ImageButton = image,
	ScrollingFrame = {
		defaults = {
			ClipsDescendants = true,
			CanvasSize = UDim2.fromScale(0, 2),
			ScrollBarThickness = 12,
			ScrollingEnabled = true,
			ScrollingDirection = Enum.ScrollingDirection.XY,
			Active = true,
			ScrollBarImageColor3 = Color3.new(),
		},
		read = {
			AbsoluteCanvasSize = laidOut(function(state)
				return state.canvas or Vector2.zero
			end),
			AbsoluteWindowSize = laidOut(function(state)
				return Vector2.new(state.box.w, state.box.h)
			end),
		},
	},
	LayerCollector = { defaults = { Enabled = true, ResetOnSpawn = true, ZIndexBehavior = Enum.ZIndexBehavior.Sibling } },
	ScreenGui = {
		defaults = { ScreenInsets = Enum.ScreenInsets.CoreUISafeInsets },
		-- The older name for the choice between two of the insets.
		read = {
			IgnoreGuiInset = function(self)
				return layout.ignoresInset(self)
			end,
		},
		write = {
			IgnoreGuiInset = function(self, ignores)
				local insets = if ignores then Enum.ScreenInsets.DeviceSafeInsets else Enum.ScreenInsets.CoreUISafeInsets
				instances.set(self, "ScreenInsets", insets)
			end,
		},
	},
	SurfaceGuiBase = { defaults = { Active = true } },
	SurfaceGui = { defaults = { CanvasSize = Vector2.new(800, 600), PixelsPerStud = 50, Face = Enum.NormalId.Front } },
	BillboardGui = { defaults = { MaxDistance = math.huge } },
	UIGridStyleLayout = {
		defaults = { SortOrder = Enum.SortOrder.Name, FillDirection = Enum.FillDirection.Horizontal },
		read = {
			AbsoluteContentSize = function(self)
				local parent = instances.state(self).parent
				if parent and instances.isA(parent, "GuiBase2d") then
					layout.of(parent)
				end
				return instances.state(self).content or Vector2.zero
			end,
		},
	},
	UIListLayout = {
		defaults = {
			FillDirection = Enum.FillDirection.Vertical,
			HorizontalAlignment = Enum.HorizontalAlignment.Left,
			VerticalAlignment = Enum.VerticalAlignment.Top,
			HorizontalFlex = Enum.UIFlexAlignment.None,
			VerticalFlex = Enum.UIFlexAlignment.None,
		},
	},
	UIGridLayout = {
		defaults = {
			CellSize = UDim2.fromOffset(100, 100),
			CellPadding = UDim2.fromOffset(5, 5),
			HorizontalAlignment = Enum.HorizontalAlignment.Left,
			VerticalAlignment = Enum.VerticalAlignment.Top,
		},
		read = {
			AbsoluteCellSize = function(self)
				return instances.state(self).cell or Vector2.zero
			end,
		},
	},
	UICorner = { defaults = { CornerRadius = UDim.new(0, 8) } },
	UIStroke = { defaults = { Thickness = 1, Enabled = true } },
	UIGradient = { defaults = { Enabled = true } },
	UIScale = { defaults = { Scale = 1 } },
	UIAspectRatioConstraint = { defaults = { AspectRatio = 1 } },
	UISizeConstraint = { defaults = { MaxSize = Vector2.new(math.huge, math.huge) } },
	UITextSizeConstraint = { defaults = { MinTextSize = 1, MaxTextSize = 100 } },
	GuiService = {
		methods = {
			GetGuiInset = function()
				return layout.inset, Vector2.zero
			end,
			IsTenFootInterface = function()
				return false
			end,
		},
		read = {
			TopbarInset = function()
				return values.Rect.new(0, 0, layout.viewport.X, layout.inset.Y)
			end,
		},
	},
	TextService = {
		methods = {
			GetTextSize = function(_, shown, size, _, frame)
				return Vector2.new(textSize.measure(shown, size, if frame.X > 0 then frame.X else nil))
			end,
			GetTextBoundsAsync = function(_, params)
				return Vector2.new(textSize.measure(params.Text, params.Size, if params.Width > 0 then params.Width else nil))
			end,
			FilterStringAsync = function(_, shown)
				return { GetNonChatStringForBroadcastAsync = function() return shown end }
			end,
		},
	},
	StarterGui = {
		defaults = { ShowDevelopmentGui = true },
		methods = {
			SetCoreGuiEnabled = function(self, kind, enabled)
				instances.state(self).core = instances.state(self).core or {}
				instances.state(self).core[kind] = enabled
			end,
			GetCoreGuiEnabled = function(self, kind)
				local core = instances.state(self).core
				return core == nil or core[kind] ~= false
			end,
			SetCore = function() end,
			GetCore = function() end,
		},
	},
})

return nil
