-- Builds one image from its staged base64 text and uploads it.

local ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"

-- What a surface map shows: the uploaded image, or one that lasts as long as this Studio session.
local function stageMap(content: Content)
	local label = Instance.new("ImageLabel")
	label.ImageContent = content
	stage(`map {input.key}`, label)
end

if input.cachedId then
	stageMap(Content.fromUri(`rbxassetid://{input.cachedId}`))
	return HttpService:JSONEncode({ ok = true, key = input.key, assetId = input.cachedId, persisted = true, cached = true })
end

local text = takeText(`image {input.key}`)
if not text then
	return fail("staged image data missing")
end

local pixelCount = input.width * input.height

local function decode(): buffer
	local digits = table.create(255, 0)
	for index = 1, #ALPHABET do
		digits[string.byte(ALPHABET, index)] = index - 1
	end
	local length = pixelCount * input.channels
	local bytes = buffer.create(length)
	for group = 0, #text // 4 - 1 do
		local a, b, c, d = string.byte(text, group * 4 + 1, group * 4 + 4)
		local bits = digits[a] * 262144 + digits[b] * 4096 + digits[c] * 64 + digits[d]
		-- The padding of the last group lies beyond the length.
		for offset = 0, math.min(2, length - 1 - group * 3) do
			buffer.writeu8(bytes, group * 3 + offset, bit32.extract(bits, 16 - offset * 8, 8))
		end
		if group % 60000 == 59999 then
			task.wait()
		end
	end
	return bytes
end

local function toRgba(bytes: buffer): buffer
	if input.channels == 4 then
		return bytes
	end
	local rgba = buffer.create(pixelCount * 4)
	buffer.fill(rgba, 0, 255)
	for pixel = 0, pixelCount - 1 do
		if input.channels == 3 then
			buffer.copy(rgba, pixel * 4, bytes, pixel * 3, 3)
		else
			buffer.fill(rgba, pixel * 4, buffer.readu8(bytes, pixel), 3)
		end
		if pixel % 200000 == 199999 then
			task.wait()
		end
	end
	return rgba
end

local pixels = toRgba(decode())
local built, image = pcall(function()
	local size = Vector2.new(input.width, input.height)
	local made = AssetService:CreateEditableImage({ Size = size }) or error("Studio has no memory left for editable images", 0)
	made:WritePixelsBuffer(Vector2.zero, size, pixels)
	return made
end)
if not built then
	return fail(`image build failed: {image}`)
end

local assetId, uploadError = upload(image, Enum.AssetType.Image)
if assetId then
	image:Destroy()
end
stageMap(if assetId then Content.fromUri(`rbxassetid://{assetId}`) else Content.fromObject(image))
return HttpService:JSONEncode({
	ok = true,
	key = input.key,
	assetId = assetId,
	persisted = assetId ~= nil,
	uploadError = uploadError,
})
