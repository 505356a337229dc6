local UserInputService = game:GetService("UserInputService")
local player = game:GetService("Players").LocalPlayer

local function setShield(isUp)
	if player.Character then
		player.Character:SetAttribute("ShieldUp", isUp)
	end
end

UserInputService.InputBegan:Connect(function(input, gameProcessed)
	if input.KeyCode == Enum.KeyCode.Q and not gameProcessed then
		setShield(true)
	end
end)

UserInputService.InputEnded:Connect(function(input)
	if input.KeyCode == Enum.KeyCode.Q then
		setShield(false)
	end
end)
