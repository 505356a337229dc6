-- Stands in front of every builder. The lines above it declare `staging`, the table with the staged data, and `input`.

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

-- Returns the new asset's id, or nil and why Roblox refused it.
local function upload(object: any, assetType: Enum.AssetType): (string?, string?)
	local returned, result, id = pcall(function()
		return AssetService:CreateAssetAsync(object, assetType, {
			Name = input.assetName,
			Description = "Created with Orvane from Blender",
		})
	end)
	if not returned then
		return nil, tostring(result)
	elseif result ~= Enum.CreateAssetResult.Success then
		return nil, `{result}: {id}`
	end
	return tostring(id), nil
end
