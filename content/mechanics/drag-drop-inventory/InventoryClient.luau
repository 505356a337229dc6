-- Draws the server's list as a grid and turns drags into move requests.

local ContextActionService = game:GetService("ContextActionService")
local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local UserInputService = game:GetService("UserInputService")

local SLOT_COUNT = 20
local COLUMNS = 5
local CELL = 64
local GAP = 6
local MARGIN = 12
local HEADER = 44

local ITEMS: { [string]: { name: string, color: Color3 } } = {
	sword = { name = "Sword", color = Color3.fromRGB(66, 110, 190) },
	potion = { name = "Potion", color = Color3.fromRGB(190, 62, 96) },
}

local PANEL_COLOR = Color3.fromRGB(28, 30, 38)
local SLOT_COLOR = Color3.fromRGB(50, 54, 66)

local remotes = assert(ReplicatedStorage:WaitForChild("Remotes", 10), "Remotes is missing")
local inventoryMove = assert(remotes:WaitForChild("InventoryMove", 10), "InventoryMove is missing") :: RemoteEvent
local inventorySync = assert(remotes:WaitForChild("InventorySync", 10), "InventorySync is missing") :: RemoteEvent
local inventoryGet = assert(remotes:WaitForChild("InventoryGet", 10), "InventoryGet is missing") :: RemoteFunction

local function create(className: string, properties: { [string]: any }, parent: Instance): any
	local instance: any = Instance.new(className)
	for name, value in properties do
		instance[name] = value
	end
	instance.Parent = parent
	return instance
end

local function createTile(className: string, properties: { [string]: any }, parent: Instance): any
	local tile = create(className, properties, parent)
	create("UICorner", {}, tile)
	return tile
end

local function createButton(properties: { [string]: any }, parent: Instance): TextButton
	local button = createTile("TextButton", properties, parent)
	button.Font = Enum.Font.GothamMedium
	button.TextColor3 = Color3.new(1, 1, 1)
	button.TextSize = 16
	return button
end

local rows = math.ceil(SLOT_COUNT / COLUMNS)
local gridWidth, gridHeight = COLUMNS * (CELL + GAP) - GAP, rows * (CELL + GAP) - GAP

local playerGui = Players.LocalPlayer:WaitForChild("PlayerGui", 10)
local gui: ScreenGui = create("ScreenGui", { Name = "Inventory", ResetOnSpawn = false }, playerGui)
local panel: Frame = createTile("Frame", {
	Name = "Panel",
	Active = true,
	AnchorPoint = Vector2.new(0.5, 0.5),
	Position = UDim2.fromScale(0.5, 0.5),
	Size = UDim2.fromOffset(gridWidth + 2 * MARGIN, HEADER + GAP + gridHeight + MARGIN),
	BackgroundColor3 = PANEL_COLOR,
	Visible = false,
}, gui)
local closeButton = createButton({
	Name = "Close",
	Text = "X",
	AnchorPoint = Vector2.new(1, 0),
	Position = UDim2.fromScale(1, 0),
	Size = UDim2.fromOffset(HEADER, HEADER),
	BackgroundColor3 = PANEL_COLOR,
}, panel)
local openButton = createButton({
	Name = "Open",
	Text = "Inventory (B)",
	AnchorPoint = Vector2.new(0, 1),
	Position = UDim2.new(0, MARGIN, 1, -MARGIN),
	Size = UDim2.fromOffset(132, 44),
	BackgroundColor3 = PANEL_COLOR,
}, gui)
local grid: Frame = create("Frame", {
	Name = "Grid",
	Position = UDim2.fromOffset(MARGIN, HEADER + GAP),
	Size = UDim2.fromOffset(gridWidth, gridHeight),
	BackgroundTransparency = 1,
}, panel)
create("UIGridLayout", {
	CellSize = UDim2.fromOffset(CELL, CELL),
	CellPadding = UDim2.fromOffset(GAP, GAP),
	FillDirectionMaxCells = COLUMNS,
	SortOrder = Enum.SortOrder.LayoutOrder,
}, grid)

local slots: { Frame } = {}
for index = 1, SLOT_COUNT do
	slots[index] = createTile("Frame", { Name = `Slot{index}`, LayoutOrder = index, BackgroundColor3 = SLOT_COLOR }, grid)
end

-- `touch` is the finger that drags, so that a second one (on the thumbstick, say) neither moves nor drops the item.
local drag: { from: number, ghost: GuiObject, touch: InputObject? }? = nil

local function slotAt(point: Vector3): number?
	for index, slot in slots do
		local corner, size = slot.AbsolutePosition, slot.AbsoluteSize
		local x, y = point.X - corner.X, point.Y - corner.Y
		if x >= 0 and x <= size.X and y >= 0 and y <= size.Y then
			return index
		end
	end
	return nil
end

local function moveGhost(ghost: GuiObject, point: Vector3)
	ghost.Position = UDim2.fromOffset(point.X - gui.AbsolutePosition.X, point.Y - gui.AbsolutePosition.Y)
end

local function startDrag(from: number, item: TextButton, input: InputObject)
	local isTouch = input.UserInputType == Enum.UserInputType.Touch
	if drag or not (isTouch or input.UserInputType == Enum.UserInputType.MouseButton1) then
		return
	end
	local ghost = item:Clone()
	ghost.Name = "Ghost"
	ghost.Active = false
	ghost.ZIndex = 50
	ghost.AnchorPoint = Vector2.new(0.5, 0.5)
	ghost.Size = UDim2.fromOffset(CELL, CELL)
	moveGhost(ghost, input.Position)
	ghost.Parent = gui
	drag = { from = from, ghost = ghost, touch = if isTouch then input else nil }
end

local function endDrag(to: number?)
	if not drag then
		return
	end
	local from = drag.from
	drag.ghost:Destroy()
	drag = nil
	if to and to ~= from then
		inventoryMove:FireServer(from, to)
	end
end

local function draw(itemIds: { string })
	for index, slot in slots do
		local old = slot:FindFirstChild("Item")
		if old then
			old:Destroy()
		end
		local item = ITEMS[itemIds[index]]
		if item then
			local button = createButton({
				Name = "Item",
				Text = item.name,
				Size = UDim2.fromScale(1, 1),
				BackgroundColor3 = item.color,
			}, slot)
			button.InputBegan:Connect(function(input: InputObject)
				-- A finger that slides onto the button also fires InputBegan, in the state Change.
				if input.UserInputState == Enum.UserInputState.Begin then
					startDrag(index, button, input)
				end
			end)
		end
	end
end

local function setOpen(isOpen: boolean)
	panel.Visible = isOpen
	if not isOpen then
		endDrag(nil)
	end
end

UserInputService.InputChanged:Connect(function(input: InputObject)
	if drag and (input == drag.touch or input.UserInputType == Enum.UserInputType.MouseMovement) then
		moveGhost(drag.ghost, input.Position)
	end
end)

UserInputService.InputEnded:Connect(function(input: InputObject)
	if drag and (input == drag.touch or input.UserInputType == Enum.UserInputType.MouseButton1) then
		endDrag(slotAt(input.Position))
	end
end)

ContextActionService:BindAction("ToggleInventory", function(_, state: Enum.UserInputState)
	if state == Enum.UserInputState.Begin then
		setOpen(not panel.Visible)
	end
	return Enum.ContextActionResult.Pass
end, false, Enum.KeyCode.B, Enum.KeyCode.Tab)

openButton.Activated:Connect(function()
	setOpen(not panel.Visible)
end)
closeButton.Activated:Connect(function()
	setOpen(false)
end)

inventorySync.OnClientEvent:Connect(draw)
draw(inventoryGet:InvokeServer())
