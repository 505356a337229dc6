import { z } from 'zod'
import { tool, unnamedSide } from './tool.ts'

/** Numbers of the pictures that were uploaded so far, over all places. */
let lastUpload = 7_100_000_001

async function upload(address: string): Promise<string> {
  try {
    const reply = await fetch(address)
    if (!reply.ok) return `Error: ${address} answered ${reply.status}`
    const bytes = new Uint8Array(await reply.arrayBuffer())
    const isPicture = (bytes[0] === 0x89 && bytes[1] === 0x50) || (bytes[0] === 0xff && bytes[1] === 0xd8)
    if (!isPicture) return 'Error: {"simpleErrorMessage":"The file is neither a PNG nor a JPEG"}'
    lastUpload += 2
    return `rbxassetid://${lastUpload}`
  } catch (cause) {
    return `Error: ${cause instanceof Error ? cause.message : cause}`
  }
}

export const toolboxTools = {
  search_asset: tool(
    'Searches the Creator Store.',
    z.object({
      query: z.string(),
      scope: z.string().optional(),
      assetType: z.string().optional(),
      priceFilter: z.string().optional(),
      maxResults: z.int().min(1).max(20).optional(),
    }),
    async (search, { place }) => {
      const isOwn = search.scope !== undefined && !['auto', 'creator_store'].includes(search.scope)
      const results = isOwn ? [] : await place.ask('searchAssets', search)
      return JSON.stringify({ results, availableFacets: [], notes: [] })
    },
  ),

  insert_asset: tool(
    'Inserts an asset into the place.',
    z.object({
      assetId: z.string(),
      parentPath: z.string().default('Workspace'),
      assetName: z.string().optional(),
      assetType: z.string().optional(),
    }),
    async ({ assetId, parentPath, assetName: name }, context) => {
      const asked = { side: await unnamedSide(context), id: Number(assetId), parentPath, name }
      return JSON.stringify({ insertedInstances: await context.place.ask('insertAsset', asked) })
    },
  ),

  upload_image: tool(
    'Publishes pictures as image assets.',
    z.object({ imagePaths: z.array(z.string()) }),
    async ({ imagePaths }) => {
      const ids = await Promise.all(imagePaths.map(upload))
      return JSON.stringify(Object.fromEntries(imagePaths.map((address, index) => [address, ids[index]])))
    },
  ),
}
