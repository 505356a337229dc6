/** Luau that decodes a sound inside Studio, which may load assets that no download of ours could. */

export const CLIP_MARKER = '@@ORVANE_CLIP '
export const LOAD_TIMEOUT_S = 8

const FIND_FOLDER = `
local SoundService = game:GetService("SoundService")
local folder = SoundService:FindFirstChild("__OrvaneAudioClip")`

export const buildOpenCode = (assetId: number) => `${FIND_FOLDER}
if folder then folder:Destroy() end
folder = Instance.new("Folder")
folder.Name = "__OrvaneAudioClip"
folder.Archivable = false
local player = Instance.new("AudioPlayer")
player.Archivable = false
player.AssetId = "rbxassetid://${assetId}"
player.Parent = folder
folder.Parent = SoundService

local deadline = os.clock() + ${LOAD_TIMEOUT_S}
while not player.IsReady and os.clock() < deadline do
	task.wait(0.05)
end
if not player.IsReady then
	folder:Destroy()
	return "${CLIP_MARKER}ERR could not load this sound"
end
return "${CLIP_MARKER}OK " .. string.format("%.4f", player.TimeLength)`

interface WindowRequest {
  firstWindow: number
  windows: number
  windowSeconds: number
  /** The number of samples in a whole window. The last window may be shorter. */
  samples: number
  endSeconds: number
}

/** Returns a stretch of the sound as signed 16-bit little-endian samples in base64. */
export const buildChunkCode = ({
  firstWindow,
  windows,
  windowSeconds,
  samples,
  endSeconds,
}: WindowRequest) => `${FIND_FOLDER}
local player = folder and folder:FindFirstChildOfClass("AudioPlayer")
if not player then return "${CLIP_MARKER}ERR preview closed" end

local waves, count = {}, 0
for window = ${firstWindow}, ${firstWindow + windows - 1} do
	local from = window * ${windowSeconds}
	if from >= ${endSeconds} then break end
	local to = math.min(from + ${windowSeconds}, ${endSeconds})
	local wanted = math.max(1, math.floor((to - from) / ${windowSeconds} * ${samples} + 0.5))
	local isRead, wave = pcall(player.GetWaveformAsync, player, NumberRange.new(from, to), wanted)
	if not isRead or type(wave) ~= "table" or #wave == 0 then return "${CLIP_MARKER}ERR could not read this sound" end
	table.insert(waves, wave)
	count += #wave
end

local size = count * 2
local groups = math.ceil(size / 3)
local pcm, offset = buffer.create(groups * 3), 0
for _, wave in waves do
	for _, value in wave do
		buffer.writei16(pcm, offset, math.clamp(math.floor(value * 32767 + 0.5), -32768, 32767))
		offset += 2
	end
end

local alphabet = buffer.fromstring("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/")
local text = buffer.create(groups * 4)
for group = 0, groups - 1 do
	local at = group * 3
	local bits = buffer.readu8(pcm, at) * 65536 + buffer.readu8(pcm, at + 1) * 256 + buffer.readu8(pcm, at + 2)
	for digit = 0, 3 do
		buffer.writeu8(text, group * 4 + digit, buffer.readu8(alphabet, bit32.extract(bits, 18 - digit * 6, 6)))
	end
end
local padding = groups * 3 - size
local base64 = buffer.readstring(text, 0, groups * 4 - padding) .. string.rep("=", padding)
return "${CLIP_MARKER}DATA " .. count .. " " .. base64`

export const CLOSE_CODE = `${FIND_FOLDER}
if folder then folder:Destroy() end
return "${CLIP_MARKER}CLOSED"`
