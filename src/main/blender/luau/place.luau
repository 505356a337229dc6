-- Puts the built parts into the place as one Model, which replaces an earlier import of the same name.

local MARK = "OrvaneBlender"

local function findParent(): Instance?
	local segments = string.split(input.parentPath, ".")
	if segments[1] == "game" then
		table.remove(segments, 1)
	end
	local current: Instance? = game
	for _, name in segments do
		local child = current:FindFirstChild(name)
		if not child and current == game then
			local isService, service = pcall(game.GetService, game, name)
			child = if isService then service else nil
		end
		if not child then
			return nil
		end
		current = child
	end
	return current
end

-- Below the lowest part, under the average of the parts' centres.
local function bottomPoint(): Vector3
	local x, y, z = 0, math.huge, 0
	for _, part in input.parts do
		x += part.center[1] / #input.parts
		z += part.center[3] / #input.parts
		y = math.min(y, part.center[2] - part.size[2] / 2)
	end
	return Vector3.new(x, y, z)
end

local function groundBeforeCamera(): Vector3
	local view = if workspace.CurrentCamera then workspace.CurrentCamera.CFrame else CFrame.identity
	local ahead = Vector3.new(view.LookVector.X, 0, view.LookVector.Z)
	local base = view.Position + (if ahead.Magnitude > 0.01 then ahead.Unit else Vector3.new(0, 0, -1)) * 16
	local hit = workspace:Raycast(base + Vector3.new(0, 200, 0), Vector3.new(0, -500, 0))
	return Vector3.new(base.X, if hit then hit.Position.Y else 0, base.Z)
end

local parent = findParent()
if not parent then
	return fail("Parent not found: " .. string.gsub(input.parentPath, '"', ""))
elseif next(staging.results) == nil then
	return fail("no parts were built")
end

-- Before the ray is cast, which would otherwise land on top of the earlier import.
for _, child in parent:GetChildren() do
	if child.Name == input.name and child:GetAttribute(MARK) then
		child:Destroy()
	end
end

local model = Instance.new("Model")
model.Name = input.name
model:SetAttribute(MARK, true)

local target = if input.position then Vector3.new(table.unpack(input.position)) else groundBeforeCamera()
local root = CFrame.new(target) * CFrame.Angles(0, math.rad(input.rotationY), 0)
local bottom = bottomPoint()
local placed = {}
for number, exported in input.parts do
	local result = staging.results[number]
	if result then
		result.part.CFrame = root * CFrame.new(Vector3.new(table.unpack(exported.center)) - bottom)
		result.part.Parent = model
		table.insert(placed, result.info)
	end
end

if input.isRigged then
	model.PrimaryPart = model:FindFirstChildWhichIsA("MeshPart")
	local controller = Instance.new("AnimationController")
	Instance.new("Animator").Parent = controller
	controller.Parent = model
end
model.WorldPivot = root
model.Parent = parent
staging.model = model

return HttpService:JSONEncode({
	ok = true,
	path = model:GetFullName(),
	parts = placed,
	size = xyz(model:GetExtentsSize()),
	bottomCenter = xyz(target),
})
