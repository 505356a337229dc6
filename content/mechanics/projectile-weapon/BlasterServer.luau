-- Validates each shot, simulates its flight with raycasts and deals the damage.

local ReplicatedStorage = game:GetService("ReplicatedStorage")
local RunService = game:GetService("RunService")
local Workspace = game:GetService("Workspace")

local SPEED = 180
local GRAVITY_SCALE = 0.15
local LIFETIME = 3
local DAMAGE = 20
local COOLDOWN = 0.4
local MUZZLE_OFFSET = Vector3.new(0, 1.5, 0)
local MIN_AIM_DISTANCE = 1
-- On the sky the mouse's hit is 1000 studs from the camera, so a little more from a character that moves.
local MAX_AIM_DISTANCE = 1100

local tool = script.Parent :: Tool
local fire = assert(tool:WaitForChild("Fire", 10), "Fire is missing") :: RemoteEvent
local projectileVisual = assert(ReplicatedStorage:WaitForChild("ProjectileVisual", 10), "ProjectileVisual is missing") :: RemoteEvent

local lastShotAt = -math.huge

local function damage(part: Instance)
	local model = part:FindFirstAncestorOfClass("Model")
	local humanoid = model and model:FindFirstChildOfClass("Humanoid")
	if humanoid and humanoid.Health > 0 then
		humanoid:TakeDamage(DAMAGE)
	end
end

local function launch(shooter: Model, position: Vector3, velocity: Vector3, gravity: Vector3)
	local params = RaycastParams.new()
	params.FilterType = Enum.RaycastFilterType.Exclude
	params.FilterDescendantsInstances = { shooter }

	local age = 0
	local flight: RBXScriptConnection
	flight = RunService.Heartbeat:Connect(function(dt: number)
		age += dt
		local nextVelocity = velocity + gravity * dt
		-- The mean of both velocities gives the same arc at any frame rate.
		local step = (velocity + nextVelocity) / 2 * dt
		local hit = Workspace:Raycast(position, step, params)
		if hit or age >= LIFETIME then
			flight:Disconnect()
		end
		if hit then
			damage(hit.Instance)
		end
		position += step
		velocity = nextVelocity
	end)
end

fire.OnServerEvent:Connect(function(player: Player, target: any)
	-- Any client can fire this remote, also for a tool that somebody else holds.
	local character = player.Character
	if not character or tool.Parent ~= character or typeof(target) ~= "Vector3" then
		return
	end
	local humanoid = character:FindFirstChildOfClass("Humanoid")
	local root = humanoid and humanoid.RootPart
	if not humanoid or not root or humanoid.Health <= 0 or os.clock() - lastShotAt < COOLDOWN then
		return
	end
	lastShotAt = os.clock()

	local origin = root.Position + MUZZLE_OFFSET
	local aim = target - origin
	-- Written this way round so that NaN fails too.
	if not (aim.Magnitude >= MIN_AIM_DISTANCE and aim.Magnitude <= MAX_AIM_DISTANCE) then
		return
	end
	local velocity = aim.Unit * SPEED
	local gravity = Vector3.new(0, -Workspace.Gravity * GRAVITY_SCALE, 0)
	projectileVisual:FireAllClients(origin, velocity, gravity, LIFETIME)
	launch(character, origin, velocity, gravity)
end)
