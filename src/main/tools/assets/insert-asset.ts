/*
 * Inserts a store asset into the open place and tells the model what arrived. withWindow supplies
 * the id of the place or ends the call with an error, inSavedPlace sees that the insert does not
 * land in a running game, and the result then passes through the annotations on its way back.
 */
import { z } from 'zod'
import { inSavedPlace, withPlayStoppedNote } from '../../studio/data-model.ts'
import { createAnnotations } from '../instances/annotate.ts'
import { withWindow } from '../play-guards.ts'
import { tool } from '../tool.ts'
import { toToolResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { STORE_ASSET_TYPES } from './search-asset.ts'

export const insertAssetTool = (toolbox: Toolbox) =>
  tool({
    description:
      'Insert an asset by its numeric id, by default into ReplicatedStorage so that you can inspect it before placing it in Workspace. The result lists any scripts inside the inserted asset (Toolbox models often carry hidden ones): remove those you did not intend to keep.',
    input: {
      asset_id: z.string().describe('Numeric Roblox asset id.'),
      asset_name: z.string().optional().describe('Name for the inserted instance.'),
      parent_path: z
        .string()
        .optional()
        .describe(
          'Default game.ReplicatedStorage. Afterwards move it to Workspace with move_instance or execute_luau.',
        ),
      asset_type: z
        .enum([...STORE_ASSET_TYPES, 'Animation'])
        .optional()
        .describe('Type hint when known from search_asset; it skips a metadata lookup.'),
    },
    run: ({ asset_id, asset_name, parent_path = 'game.ReplicatedStorage', asset_type }, signal) =>
      withWindow(toolbox, 'inserting', async (studioId) => {
        const { studio } = toolbox
        const input = {
          assetId: asset_id,
          studio_id: studioId,
          assetName: asset_name,
          parentPath: parent_path,
          assetType: asset_type,
        }
        // Not called here: inSavedPlace starts it once play has stopped, and not at all if the
        // game will not stop, since the asset would be lost with it.
        const insert = () => studio.call('insert_asset', input, { stopped: signal })
        const inserted = await inSavedPlace(studio, insert, signal)
        const { annotateWrappedInsert, annotateInsertedScripts } = createAnnotations(toolbox)
        // The order matters to the reader: first where the actual asset sits inside its wrapper,
        // then the scripts found. The type hint lets the first note name what it points to.
        const annotated = await annotateInsertedScripts(await annotateWrappedInsert(inserted, asset_type))
        return toToolResult(withPlayStoppedNote(studio, annotated))
      }),
  })
