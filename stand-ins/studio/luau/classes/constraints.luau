-- What holds and drives parts. Scripts find the values that Roblox begins with; only a LinearVelocity on a figure's root
-- part moves anything (bodies.luau).

local classes = require("classes")
local values = require("values")

local Enum, Vector3 = values.Enum, values.Vector3

classes.describe({
	Constraint = { defaults = { Enabled = true } },
	NoCollisionConstraint = { defaults = { Enabled = true } },
	HingeConstraint = { defaults = { LowerAngle = -45, UpperAngle = 45, AngularResponsiveness = 45, Radius = 0.15 } },
	SlidingBallConstraint = { defaults = { UpperLimit = 5 } },
	SpringConstraint = {
		defaults = { Coils = 3, FreeLength = 1, MaxForce = math.huge, MaxLength = 5, Radius = 0.4, Thickness = 0.1 },
	},
	RopeConstraint = { defaults = { Length = 5, Thickness = 0.1 } },
	RodConstraint = { defaults = { Length = 5, Thickness = 0.1, LimitAngle0 = 90, LimitAngle1 = 90 } },
	AlignPosition = {
		defaults = {
			Mode = Enum.PositionAlignmentMode.TwoAttachment,
			MaxForce = 10000,
			MaxVelocity = math.huge,
			Responsiveness = 10,
		},
	},
	AlignOrientation = {
		defaults = {
			Mode = Enum.OrientationAlignmentMode.TwoAttachment,
			MaxTorque = 10000,
			MaxAngularVelocity = math.huge,
			Responsiveness = 10,
		},
	},
	LinearVelocity = {
		defaults = {
			VelocityConstraintMode = Enum.VelocityConstraintMode.Vector,
			RelativeTo = Enum.ActuatorRelativeTo.World,
			ForceLimitsEnabled = true,
			LineDirection = Vector3.xAxis,
		},
	},
	AngularVelocity = { defaults = { RelativeTo = Enum.ActuatorRelativeTo.World } },
	VectorForce = { defaults = { Force = Vector3.new(1000, 0, 0) } },
	BodyVelocity = { defaults = { MaxForce = Vector3.one * 4000, P = 1250, Velocity = Vector3.new(0, 2, 0) } },
	BodyPosition = { defaults = { MaxForce = Vector3.one * 4000, P = 10000, D = 1250, Position = Vector3.new(0, 50, 0) } },
	BodyGyro = { defaults = { MaxTorque = Vector3.new(400000, 0, 400000), P = 3000, D = 500 } },
})

return nil
