-- Aims the hook, asks the server, and pulls the player's own character.

local ContextActionService = game:GetService("ContextActionService")
local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local RunService = game:GetService("RunService")
local Workspace = game:GetService("Workspace")

local RANGE = 120
local PULL_SPEED = 90
local ARRIVAL_DISTANCE = 7
local PULL_TIMEOUT = 2.5
local ANSWER_TIMEOUT = 1.5
local MESSAGE_SECONDS = 1.5

local REFUSALS: { [string]: string } = {
	cooldown = "Hook is recharging",
	range = "Too far away",
	blocked = "Something is in the way",
}

local player = Players.LocalPlayer
local remotes = assert(ReplicatedStorage:WaitForChild("Remotes", 10), "Remotes is missing")
local grapple = assert(remotes:WaitForChild("Grapple", 10), "Grapple is missing") :: RemoteEvent

local hud = Instance.new("ScreenGui")
hud.Name = "GrappleHud"
hud.ResetOnSpawn = false

local message = Instance.new("TextLabel")
message.Name = "Message"
message.AnchorPoint = Vector2.new(0.5, 0)
message.Position = UDim2.fromScale(0.5, 0.12)
message.Size = UDim2.fromOffset(320, 36)
message.BackgroundTransparency = 1
message.Font = Enum.Font.GothamBold
message.TextColor3 = Color3.new(1, 1, 1)
message.TextSize = 22
message.TextStrokeTransparency = 0.4
message.Visible = false
message.Parent = hud
hud.Parent = player:WaitForChild("PlayerGui", 10)

local hideMessage: thread? = nil
local awaitingUntil = -math.huge
-- What the running pull has created and connected.
local pull: { instances: { Instance }, connections: { RBXScriptConnection } }? = nil

local function showMessage(text: string)
	if hideMessage then
		task.cancel(hideMessage)
	end
	message.Text = text
	message.Visible = true
	hideMessage = task.delay(MESSAGE_SECONDS, function()
		hideMessage = nil
		message.Visible = false
	end)
end

local function livingCharacter(): (Humanoid?, BasePart?)
	local humanoid = player.Character and player.Character:FindFirstChildOfClass("Humanoid")
	if not humanoid or humanoid.Health <= 0 then
		return nil, nil
	end
	return humanoid, humanoid.RootPart
end

local function endPull()
	if not pull then
		return
	end
	for _, connection in pull.connections do
		connection:Disconnect()
	end
	for _, instance in pull.instances do
		instance:Destroy()
	end
	pull = nil
end

-- An invisible part at the target that holds the far end of the rope.
local function createRope(from: Attachment, target: Vector3): Part
	local anchor = Instance.new("Part")
	anchor.Name = "GrappleAnchor"
	anchor.Anchored = true
	anchor.CanCollide = false
	anchor.CanQuery = false
	anchor.CanTouch = false
	anchor.Transparency = 1
	anchor.Size = Vector3.one
	anchor.Position = target

	local to = Instance.new("Attachment")
	to.Parent = anchor

	local rope = Instance.new("Beam")
	rope.Attachment0 = from
	rope.Attachment1 = to
	rope.Width0 = 0.25
	rope.Width1 = 0.25
	rope.FaceCamera = true
	rope.Color = ColorSequence.new(Color3.fromRGB(60, 48, 36))
	rope.Transparency = NumberSequence.new(0)
	rope.Parent = anchor

	anchor.Parent = Workspace
	return anchor
end

local function startPull(humanoid: Humanoid, root: BasePart, target: Vector3)
	local attachment = Instance.new("Attachment")
	attachment.Name = "GrappleAttachment"
	attachment.Parent = root

	local mover = Instance.new("LinearVelocity")
	mover.Attachment0 = attachment
	mover.RelativeTo = Enum.ActuatorRelativeTo.World
	mover.MaxForce = 1000000
	mover.VectorVelocity = Vector3.zero
	mover.Parent = root

	-- On the ground the humanoid would brake against the pull.
	humanoid:ChangeState(Enum.HumanoidStateType.Freefall)

	local deadline = os.clock() + PULL_TIMEOUT
	local function steer()
		local offset = target - root.Position
		if offset.Magnitude <= ARRIVAL_DISTANCE or os.clock() > deadline or not root:IsDescendantOf(Workspace) then
			endPull()
		else
			mover.VectorVelocity = offset.Unit * PULL_SPEED
		end
	end

	pull = {
		instances = { mover, attachment, createRope(attachment, target) },
		connections = { RunService.Heartbeat:Connect(steer), humanoid.Died:Connect(endPull) },
	}
end

local function fire()
	local _, root = livingCharacter()
	local camera = Workspace.CurrentCamera
	if not root or not camera then
		return
	end
	local centre = camera.ViewportSize / 2
	local ray = camera:ViewportPointToRay(centre.X, centre.Y)
	local params = RaycastParams.new()
	params.FilterType = Enum.RaycastFilterType.Exclude
	params.FilterDescendantsInstances = { player.Character }
	-- Longer than the range: the camera sits behind the character, and a far hit deserves its own message.
	local hit = Workspace:Raycast(ray.Origin, ray.Direction * RANGE * 3, params)

	if not hit then
		showMessage("No target")
	elseif (hit.Position - root.Position).Magnitude > RANGE then
		showMessage(REFUSALS.range)
	else
		awaitingUntil = os.clock() + ANSWER_TIMEOUT
		grapple:FireServer(hit.Position)
	end
end

grapple.OnClientEvent:Connect(function(isAccepted: boolean, pointOrReason: any)
	awaitingUntil = -math.huge
	if not isAccepted then
		showMessage(REFUSALS[pointOrReason] or "Cannot grapple")
		return
	end
	local humanoid, root = livingCharacter()
	if humanoid and root and not pull and typeof(pointOrReason) == "Vector3" then
		startPull(humanoid, root, pointOrReason)
	end
end)

ContextActionService:BindAction("Grapple", function(_, state: Enum.UserInputState)
	if state == Enum.UserInputState.Begin then
		if pull then
			endPull()
		elseif os.clock() >= awaitingUntil then
			fire()
		end
	end
	return Enum.ContextActionResult.Sink
end, false, Enum.KeyCode.E, Enum.KeyCode.ButtonR1)
