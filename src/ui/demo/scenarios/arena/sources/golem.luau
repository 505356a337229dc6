local arena = Instance.new("Model")
arena.Name = "Arena"
local golem = Instance.new("Model")
golem.Name = "MagmaGolem"
golem.Parent = arena

local function addRock(name, size, position)
	local rock = Instance.new("Part")
	rock.Name = name
	rock.Material = Enum.Material.Slate
	rock.Color = Color3.fromRGB(52, 42, 40)
	rock.Size = size
	rock.Position = position
	rock.Parent = golem
	if golem.PrimaryPart then
		local weld = Instance.new("WeldConstraint")
		weld.Part0 = golem.PrimaryPart
		weld.Part1 = rock
		weld.Parent = rock
	end
	return rock
end

golem.PrimaryPart = addRock("Torso", Vector3.new(10, 12, 7), Vector3.new(0, 6, 0))
addRock("Head", Vector3.new(5, 5, 5), Vector3.new(0, 14.5, 0))
addRock("LeftArm", Vector3.new(4, 11, 4), Vector3.new(-7, 6, 0))
addRock("RightArm", Vector3.new(4, 11, 4), Vector3.new(7, 6, 0))

local humanoid = Instance.new("Humanoid")
humanoid.RequiresNeck = false
humanoid.MaxHealth = 1000
humanoid.Health = 1000
humanoid.Parent = golem

arena.Parent = workspace
print(`Built Workspace.Arena {#arena:GetDescendants()} parts`)
