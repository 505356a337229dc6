-- Parts, models and attachments: things with a place in the world.

local classes = require("classes")
local instances = require("instances")
local joints = require("joints")
local space = require("space")
local values = require("values")

local CFrame, Vector3, Color3, Enum = values.CFrame, values.Vector3, values.Color3, values.Enum

local get, set = instances.get, instances.set

local function degrees(x, y, z)
	-- Adding nothing turns -0 into 0.
	return Vector3.new(math.deg(x) + 0, math.deg(y) + 0, math.deg(z) + 0)
end

local function announceAll(names)
	return function(self)
		for _, name in names do
			instances.announce(self, name)
		end
	end
end

local announceMoved = announceAll({ "Position", "Orientation" })

-- Studs and grams: what a part weighs when its material says nothing else.
local DENSITY = 0.7

local function massOf(part)
	local size, physical = get(part, "Size"), get(part, "CustomPhysicalProperties")
	return size.X * size.Y * size.Z * (if physical then physical.Density else DENSITY)
end

-- The smallest box with this rotation around the parts, as its centre and size.
local function boundsOf(parts, rotation)
	local least, most = Vector3.one * math.huge, Vector3.one * -math.huge
	for _, part in parts do
		local frame = rotation:ToObjectSpace(get(part, "CFrame"))
		local half = get(part, "Size") / 2
		local reach = frame.XVector:Abs() * half.X + frame.YVector:Abs() * half.Y + frame.ZVector:Abs() * half.Z
		least, most = least:Min(frame.Position - reach), most:Max(frame.Position + reach)
	end
	if #parts == 0 then
		return rotation, Vector3.zero
	end
	return rotation * CFrame.new((least + most) / 2), most - least
end

local function partsOf(model)
	local parts = {}
	instances.each(model, function(instance)
		if instances.isA(instance, "BasePart") and not instances.isA(instance, "Terrain") then
			table.insert(parts, instance)
		end
	end)
	return parts
end

local function pivotOf(self)
	if instances.isA(self, "BasePart") then
		return get(self, "CFrame") * get(self, "PivotOffset")
	elseif instances.isA(self, "Model") then
		local primary = get(self, "PrimaryPart")
		if primary then
			return pivotOf(primary)
		end
		-- Until somebody sets it, the pivot is the middle of the model.
		return instances.state(self).WorldPivot or CFrame.new((boundsOf(partsOf(self), CFrame.identity)).Position)
	end
	return get(self, "CFrame")
end

-- What attachments count from.
local function frameOf(self)
	return if instances.isA(self, "BasePart") then get(self, "CFrame") else pivotOf(self)
end

-- Not by "set", which takes the middle of the world for the property's default and ignores it.
local function setWorldPivot(self, pivot)
	instances.state(self).WorldPivot = pivot
end

local function pivotTo(self, target)
	if instances.isA(self, "BasePart") then
		joints.place(self, target * get(self, "PivotOffset"):Inverse())
		return
	elseif not instances.isA(self, "Model") then
		set(self, "CFrame", target)
		return
	end
	local move = target * pivotOf(self):Inverse()
	joints.carry(function()
		for _, part in partsOf(self) do
			joints.place(part, move * get(part, "CFrame"))
		end
	end)
	setWorldPivot(self, target)
end

local function modelBounds(model)
	return boundsOf(partsOf(model), pivotOf(model).Rotation)
end

-- Lets a model fall apart, which no figure survives.
local function breakJoints(self)
	instances.each(self, function(instance)
		for _, joint in table.clone(joints.of(instance)) do
			instances.destroy(joint)
		end
		if instances.isA(instance, "Humanoid") then
			instance.Health = 0
		end
	end)
end

-- All parts that are fixed to this one.
local function connected(self)
	local parts = joints.assemblyOf(self)
	table.remove(parts, 1)
	return parts
end

local function touching(self)
	local settings = values.OverlapParams.new()
	settings.FilterDescendantsInstances = { self }
	return space.inBox(instances.state(self).world, get(self, "CFrame"), get(self, "Size") + Vector3.one * 0.02, settings)
end

-- Where a part comes to stand that is put there by its Position: on top of those that it would overlap.
local function liftedOut(self, frame)
	local world, size = instances.state(self).world, get(self, "Size")
	local settings = values.OverlapParams.new()
	settings.FilterDescendantsInstances = { self }
	while world and instances.isInside(self, world:service("Workspace")) do
		-- Parts that only touch do not overlap.
		local other = space.inBox(world, frame, size - Vector3.one * 0.02, settings)[1]
		local top = other and get(other, "CFrame").Position.Y + space.reachOf(get(other, "CFrame"), get(other, "Size")).Y
		local rise = if other then top + space.reachOf(frame, size).Y - frame.Position.Y else 0
		if rise <= 0 then
			break
		end
		frame += Vector3.yAxis * rise
	end
	return frame
end

-- Solids cannot be carved here. What comes out is as large as the result would be at most.
local function solidOf(self, frame, size)
	local solid = instances.create("UnionOperation")
	set(solid, "Name", "Union")
	for _, name in { "Color", "Material", "Anchored", "Transparency" } do
		set(solid, name, get(self, name))
	end
	set(solid, "CFrame", frame)
	set(solid, "Size", size)
	return solid
end

local noCallNeeded = function() end

classes.describe({
	PVInstance = { methods = { GetPivot = pivotOf, PivotTo = pivotTo } },
	BasePart = {
		defaults = {
			CFrame = CFrame.identity,
			Size = Vector3.new(4, 1, 2),
			Anchored = false,
			Transparency = 0,
			Color = Color3.fromRGB(163, 162, 165),
			Material = Enum.Material.Plastic,
			CanCollide = true,
			CanTouch = true,
			CanQuery = true,
			CastShadow = true,
			CollisionGroup = "Default",
		},
		read = {
			Position = function(self) return get(self, "CFrame").Position end,
			Orientation = function(self) return degrees(get(self, "CFrame"):ToOrientation()) end,
			Rotation = function(self) return degrees(get(self, "CFrame"):ToEulerAnglesXYZ()) end,
			BrickColor = function(self) return values.BrickColor.new(get(self, "Color")) end,
			Velocity = function(self) return get(self, "AssemblyLinearVelocity") end,
			Mass = massOf,
			AssemblyMass = massOf,
			AssemblyRootPart = function(self) return self end,
			AssemblyCenterOfMass = function(self) return get(self, "CFrame").Position end,
			ExtentsCFrame = function(self) return get(self, "CFrame") end,
			ExtentsSize = function(self) return get(self, "Size") end,
		},
		write = {
			CFrame = joints.place,
			Position = function(self, position)
				joints.moveAlone(self, liftedOut(self, get(self, "CFrame").Rotation + position))
			end,
			Orientation = function(self, angles)
				local turned = CFrame.fromOrientation(math.rad(angles.X), math.rad(angles.Y), math.rad(angles.Z))
				joints.moveAlone(self, turned + get(self, "CFrame").Position)
			end,
			Rotation = function(self, angles)
				local turned = CFrame.Angles(math.rad(angles.X), math.rad(angles.Y), math.rad(angles.Z))
				joints.moveAlone(self, turned + get(self, "CFrame").Position)
			end,
			BrickColor = function(self, color)
				set(self, "Color", color.Color)
			end,
			Velocity = function(self, velocity)
				set(self, "AssemblyLinearVelocity", velocity)
			end,
			Size = function(self, size)
				set(self, "Size", size:Max(Vector3.one * 0.001):Min(Vector3.one * 2048))
			end,
		},
		changed = {
			CFrame = function(self, frame, before)
				joints.follow(self, frame, before)
				announceMoved(self)
			end,
			Color = announceAll({ "BrickColor" }),
		},
		methods = {
			GetMass = massOf,
			BreakJoints = breakJoints,
			GetRootPart = function(self) return self end,
			GetVelocityAtPosition = function(self) return get(self, "AssemblyLinearVelocity") end,
			ApplyImpulse = function(self, impulse)
				set(self, "AssemblyLinearVelocity", get(self, "AssemblyLinearVelocity") + impulse / massOf(self))
			end,
			ApplyImpulseAtPosition = function(self, impulse)
				self:ApplyImpulse(impulse)
			end,
			ApplyAngularImpulse = noCallNeeded,
			MakeJoints = noCallNeeded,
			GetJoints = function(self)
				return table.clone(joints.of(self))
			end,
			GetConnectedParts = connected,
			GetTouchingParts = touching,
			IsGrounded = function(self)
				return get(self, "Anchored")
			end,
			UnionAsync = function(self, parts)
				return solidOf(self, boundsOf({ self, table.unpack(parts) }, get(self, "CFrame").Rotation))
			end,
			SubtractAsync = function(self)
				return solidOf(self, get(self, "CFrame"), get(self, "Size"))
			end,
			IntersectAsync = function(self)
				return solidOf(self, get(self, "CFrame"), get(self, "Size"))
			end,
		},
	},
	Part = { defaults = { Shape = Enum.PartType.Block } },
	VehicleSeat = { defaults = { MaxSpeed = 25, Torque = 10, TurnSpeed = 1, HeadsUpDisplay = true } },
	SpawnLocation = { defaults = { Enabled = true, Neutral = true, Duration = 10 } },
	Model = {
		read = { WorldPivot = pivotOf },
		write = { WorldPivot = setWorldPivot },
		methods = {
			GetBoundingBox = modelBounds,
			BreakJoints = breakJoints,
			GetExtentsSize = function(self) return select(2, modelBounds(self)) end,
			GetModelSize = function(self) return select(2, modelBounds(self)) end,
			GetModelCFrame = function(self) return (modelBounds(self)) end,
			GetPrimaryPartCFrame = function(self)
				local primary = get(self, "PrimaryPart") or error("Model:GetPrimaryPartCFrame() failed because no PrimaryPart has been set", 0)
				return get(primary, "CFrame")
			end,
			SetPrimaryPartCFrame = function(self, target)
				if not get(self, "PrimaryPart") then
					error("Model:SetPrimaryPartCFrame() failed because no PrimaryPart has been set", 0)
				end
				pivotTo(self, target)
			end,
			MoveTo = function(self, position)
				pivotTo(self, pivotOf(self).Rotation + position)
			end,
			TranslateBy = function(self, offset)
				pivotTo(self, pivotOf(self) + offset)
			end,
			GetScale = function(self) return instances.state(self).scale or 1 end,
			ScaleTo = function(self, scale)
				local factor = scale / self:GetScale()
				local pivot = pivotOf(self)
				local function scaled(frame) return frame.Rotation + frame.Position * factor end
				joints.carry(function()
					instances.each(self, function(instance)
						if instances.isA(instance, "JointInstance") then
							set(instance, "C0", scaled(get(instance, "C0")))
							set(instance, "C1", scaled(get(instance, "C1")))
						elseif instances.isA(instance, "Attachment") then
							set(instance, "CFrame", scaled(get(instance, "CFrame")))
						end
					end)
					for _, part in partsOf(self) do
						part.Size = get(part, "Size") * factor
						joints.place(part, pivot * scaled(pivot:ToObjectSpace(get(part, "CFrame"))))
					end
				end)
				instances.state(self).scale = scale
			end,
		},
	},
	Attachment = {
		methods = {
			GetConstraints = function(self)
				local found = {}
				instances.each(instances.state(self).world.game, function(instance)
					if instances.isA(instance, "Constraint") and (get(instance, "Attachment0") == self or get(instance, "Attachment1") == self) then
						table.insert(found, instance)
					end
				end)
				return found
			end,
		},
		read = {
			Position = function(self) return get(self, "CFrame").Position end,
			Orientation = function(self) return degrees(get(self, "CFrame"):ToOrientation()) end,
			WorldCFrame = function(self)
				local parent = instances.state(self).parent
				return if parent and instances.isA(parent, "PVInstance") then frameOf(parent) * get(self, "CFrame") else get(self, "CFrame")
			end,
			WorldPosition = function(self) return self.WorldCFrame.Position end,
			WorldOrientation = function(self) return degrees(self.WorldCFrame:ToOrientation()) end,
			Axis = function(self) return get(self, "CFrame").XVector end,
			SecondaryAxis = function(self) return get(self, "CFrame").YVector end,
			WorldAxis = function(self) return self.WorldCFrame.XVector end,
			WorldSecondaryAxis = function(self) return self.WorldCFrame.YVector end,
		},
		write = {
			Position = function(self, position)
				set(self, "CFrame", get(self, "CFrame").Rotation + position)
			end,
			Orientation = function(self, angles)
				local turned = CFrame.fromOrientation(math.rad(angles.X), math.rad(angles.Y), math.rad(angles.Z))
				set(self, "CFrame", turned + get(self, "CFrame").Position)
			end,
			WorldCFrame = function(self, target)
				set(self, "CFrame", frameOf(instances.state(self).parent):ToObjectSpace(target))
			end,
			WorldPosition = function(self, position)
				local parent = frameOf(instances.state(self).parent)
				set(self, "CFrame", get(self, "CFrame").Rotation + parent:PointToObjectSpace(position))
			end,
		},
	},
	WeldConstraint = { defaults = { Enabled = true } },
	JointInstance = {
		defaults = { Enabled = true },
		entered = joints.settle,
		changed = { Part0 = joints.settle, Part1 = joints.settle, C0 = joints.settle, C1 = joints.settle, Enabled = joints.settle },
	},
	Motor6D = { changed = { Transform = joints.settle } },
})

return { boundsOf = boundsOf, partsOf = partsOf, pivotTo = pivotTo }
