-- Cosmetic only: the pet is already in the inventory when the result arrives.

local ReplicatedStorage = game:GetService("ReplicatedStorage")

local hatchResult = assert(ReplicatedStorage:WaitForChild("HatchResult", 10), "HatchResult is missing") :: RemoteEvent

hatchResult.OnClientEvent:Connect(function(petName: string?, rarityOrReason: string)
	if not petName then
		warn(`Hatch refused: {rarityOrReason}`)
		return
	end
	-- Play the reveal here.
	print(`Hatched {petName} ({rarityOrReason})`)
end)
