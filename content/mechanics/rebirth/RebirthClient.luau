-- Shows the price and asks for a rebirth. The server decides.

local ReplicatedStorage = game:GetService("ReplicatedStorage")

local MESSAGE_SECONDS = 1.5

local requestRebirth = assert(ReplicatedStorage:WaitForChild("RequestRebirth", 10), "RequestRebirth is missing") :: RemoteFunction
local button = script.Parent :: TextButton

local isAsking = false

local function showQuote(): boolean
	local ok, cost = requestRebirth:InvokeServer("quote")
	if ok then
		button.Text = `Rebirth ({cost} coins)`
	end
	return ok
end

button.Activated:Connect(function()
	if isAsking then
		return
	end
	isAsking = true
	local ok, reason = requestRebirth:InvokeServer("rebirth")
	button.Text = if ok then "Reborn!" else reason
	task.wait(MESSAGE_SECONDS)
	isAsking = false
	showQuote()
end)

-- There is no quote until the player's data has loaded.
button.Text = "Rebirth"
while not showQuote() do
	task.wait(1)
end
