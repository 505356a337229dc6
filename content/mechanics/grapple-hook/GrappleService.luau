-- Decides whether a shot may pull. Answers (true, point) or (false, reason) on the same remote.

local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local Workspace = game:GetService("Workspace")

local RANGE = 120
local COOLDOWN = 2
-- The server sees the character a moment late, so both checks leave some room.
local RANGE_SLACK = 10
local SIGHT_SLACK = 8

local function findOrCreate(parent: Instance, name: string, className: string): Instance
	local instance = parent:FindFirstChild(name) or Instance.new(className)
	instance.Name = name
	instance.Parent = parent
	return instance
end

local remotes = findOrCreate(ReplicatedStorage, "Remotes", "Folder")
local grapple = findOrCreate(remotes, "Grapple", "RemoteEvent") :: RemoteEvent

local lastShotAt: { [Player]: number } = {}

local function refusalOf(player: Player, character: Model, origin: Vector3, point: Vector3): string?
	if os.clock() - (lastShotAt[player] or -math.huge) < COOLDOWN then
		return "cooldown"
	end
	local offset = point - origin
	if offset.Magnitude > RANGE + RANGE_SLACK then
		return "range"
	end
	local params = RaycastParams.new()
	params.FilterType = Enum.RaycastFilterType.Exclude
	params.FilterDescendantsInstances = { character }
	local hit = Workspace:Raycast(origin, offset, params)
	if hit and (hit.Position - point).Magnitude > SIGHT_SLACK then
		return "blocked"
	end
	return nil
end

grapple.OnServerEvent:Connect(function(player: Player, point: any)
	-- NaN is not equal to itself, and would pass every "greater than" check.
	if typeof(point) ~= "Vector3" or point ~= point then
		return
	end
	local character = player.Character
	local humanoid = character and character:FindFirstChildOfClass("Humanoid")
	local root = humanoid and humanoid.RootPart
	if not character or not humanoid or not root or humanoid.Health <= 0 then
		return
	end

	local refusal = refusalOf(player, character, root.Position, point)
	if refusal then
		grapple:FireClient(player, false, refusal)
		return
	end
	lastShotAt[player] = os.clock()
	grapple:FireClient(player, true, point)
end)

Players.PlayerRemoving:Connect(function(player: Player)
	lastShotAt[player] = nil
end)
