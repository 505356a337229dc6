import type { ToolGroup } from '../tool.ts'
import type { Toolbox } from '../toolbox.ts'
import { finderTools } from './finders.ts'
import { generationTools } from './generate.ts'
import { insertAssetTool } from './insert-asset.ts'
import { lookGameTool } from './look-game.ts'
import { searchAssetTool } from './search-asset.ts'
import { uploadImageTool } from './upload-image.ts'
import { viewAssetsTool } from './view-assets.ts'

/** The tools that find, generate and insert assets. */
export const assetTools = (toolbox: Toolbox): ToolGroup => ({
  search_asset: searchAssetTool(toolbox),
  view_assets: viewAssetsTool(toolbox),
  insert_asset: insertAssetTool(toolbox),
  upload_image: uploadImageTool(toolbox),
  look_game: lookGameTool(toolbox),
  ...finderTools(toolbox),
  ...generationTools(toolbox),
})
