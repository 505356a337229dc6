-- Shows the running game from FROM, facing TO, for as long as the workspace has VIEW as its attribute. The camera's type
-- stays: Studio gives it back after each chunk.

local RunService = game:GetService("RunService")
local camera = workspace.CurrentCamera
if not camera then
	return "no camera"
end

local MAX_SECONDS = 60
-- What the next picture shows has been drawn by then. A covered window draws nothing, but time goes on there.
local DRAWN_SECONDS = 0.3

local view, focus = CFrame.lookAt(FROM, TO), CFrame.new(TO)
local endsAt = os.clock() + MAX_SECONDS
local playersView, playersFocus
local isDrawing, isOver = false, false

local function show()
	if not camera.CFrame:FuzzyEq(view) then
		playersView, playersFocus = camera.CFrame, camera.Focus
		-- Lamps are only lit near the focus.
		camera.CFrame, camera.Focus = view, focus
	end
end

-- Some games move their camera only after all bound functions. Others undo each change, which would go on for ever.
local changes = camera:GetPropertyChangedSignal("CFrame"):Connect(function()
	if isDrawing and not camera.CFrame:FuzzyEq(view) then
		isDrawing = false
		show()
	end
end)
local first, last = VIEW .. " first", VIEW .. " last"

-- The game's own code goes on from where it has left the camera. Else it would turn the player to the shown view.
RunService:BindToRenderStep(first, Enum.RenderPriority.First.Value - 1, function()
	isDrawing = false
	if playersView then
		camera.CFrame, camera.Focus = playersView, playersFocus
	end
	-- After a crash of Orvane, nobody clears the attribute.
	if workspace:GetAttribute("__OrvaneView") ~= VIEW or os.clock() > endsAt then
		isOver = true
		changes:Disconnect()
		RunService:UnbindFromRenderStep(first)
		RunService:UnbindFromRenderStep(last)
	end
end)
RunService:BindToRenderStep(last, Enum.RenderPriority.Last.Value + 1, function()
	-- It may still be called in the frame in which it is unbound.
	if not isOver then
		isDrawing = true
		show()
	end
end)
workspace:SetAttribute("__OrvaneView", VIEW)
task.wait(DRAWN_SECONDS)
return "camera set"
