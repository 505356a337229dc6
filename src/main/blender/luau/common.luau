-- Stands in front of every builder, behind the staged data (staging.luau) and `input`.

local AssetService = game:GetService("AssetService")
local HttpService = game:GetService("HttpService")

local function fail(message: string): string
	return HttpService:JSONEncode({ ok = false, error = message })
end

local function xyz(value: Vector3): { number }
	return { value.X, value.Y, value.Z }
end

-- The numbers of a record such as "1,2.5,-3".
local function numbers(record: string): ...number
	local values = string.split(record, ",")
	for index, value in values do
		values[index] = tonumber(value)
	end
	return table.unpack(values)
end

-- The id of the asset at an address; nil for what lasts only as long as this Studio session.
local function assetIdOf(address: string): string?
	return string.match(address, "^rbxassetid://(%d+)$") or string.match(address, "[?&]id=(%d+)$")
end

-- Returns the new asset's id, or nil and why Roblox refused it. The asset belongs to the signed-in user, unless a group is
-- given.
local function upload(object: any, assetType: Enum.AssetType, groupId: number?): (string?, string?)
	local returned, result, id = pcall(function()
		return AssetService:CreateAssetAsync(object, assetType, {
			Name = input.assetName,
			Description = "Created with Orvane from Blender",
			CreatorId = groupId,
			CreatorType = if groupId then Enum.AssetCreatorType.Group else nil,
		})
	end)
	if not returned then
		return nil, tostring(result)
	elseif result ~= Enum.CreateAssetResult.Success then
		return nil, `{result}: {id}`
	end
	return tostring(id), nil
end
