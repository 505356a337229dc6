-- Shows the phase and counts down locally against the server's clock.

local RunService = game:GetService("RunService")
local Workspace = game:GetService("Workspace")

local label = script.Parent :: TextLabel

local function statusText(): string
	local state = Workspace:GetAttribute("State") or "Waiting"
	if state == "Waiting" then
		return "Waiting for players..."
	elseif state == "Ending" then
		local winner = Workspace:GetAttribute("Winner") or ""
		return if winner ~= "" then `{winner} wins!` else "Round over"
	end
	local endsAt = Workspace:GetAttribute("EndsAt") or 0
	return `{state}: {math.max(0, math.ceil(endsAt - Workspace:GetServerTimeNow()))}`
end

RunService.PreRender:Connect(function()
	label.Text = statusText()
end)
