import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { StudioLink } from '../studio/client.ts'
import { readableModel } from '../studio/data-model.ts'
import { luauString, returnedString } from '../studio/luau.ts'

export const MAX_IDS = 20

/** From the digits of an asset id to the content id of its texture. */
export type ImageIdResolution = Outcome<{ map: Map<string, string> }>

export const digitsOf = (assetId: string): string => assetId.replace(/\D/g, '')

const buildResolveCode = (ids: string[]) => `
local InsertService = game:GetService("InsertService")

local function textureOf(asset)
	local decal = asset:FindFirstChildWhichIsA("Decal", true)
	if decal then return decal.Texture end
	local image = asset:FindFirstChildWhichIsA("ImageLabel", true) or asset:FindFirstChildWhichIsA("ImageButton", true)
	return if image then image.Image else ""
end

-- InsertService may refuse an asset that the game's creator does not own, which GetObjects still reads.
local function load(id)
	local isLoaded, asset = pcall(InsertService.LoadAsset, InsertService, tonumber(id))
	if isLoaded and asset then return asset end
	local isRead, objects = pcall(function() return game:GetObjects("rbxassetid://" .. id) end)
	local folder = Instance.new("Folder")
	for _, object in if isRead then objects else {} do
		object.Parent = folder
	end
	return folder
end

local lines = {}
for _, id in { ${ids.map(luauString).join(', ')} } do
	local asset = load(id)
	local texture = textureOf(asset)
	if texture ~= "" then table.insert(lines, id .. "\\t" .. texture) end
	asset:Destroy()
end
return table.concat(lines, "\\n")`

/**
 * Most pictures of the store are decals, and a decal's id shows nothing in an image property. Studio loads each asset
 * and reads the texture in it; an id that does not load has no entry.
 */
export async function resolveImageIds(studio: StudioLink, assetIds: string[]): Promise<ImageIdResolution> {
  const ids = assetIds.slice(0, MAX_IDS).map(digitsOf).filter(Boolean)
  if (ids.length === 0) return refuse(`Provide at least one numeric asset id (max ${MAX_IDS}).`)
  const reply = await studio.call('execute_luau', {
    code: buildResolveCode(ids),
    datamodel_type: await readableModel(studio),
  })
  if (!reply.ok) return refuse(reply.error)

  const map = new Map<string, string>()
  for (const line of returnedString(reply.text).split('\n')) {
    const [, id, texture] = line.trim().match(/^(\d+)\s+(.+)$/) ?? []
    if (id && texture) map.set(id, texture)
  }
  return { ok: true, map }
}
