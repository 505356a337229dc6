import { z } from 'zod'
import { formatGameTree, gameTreeNodes, isTruncated, MAX_TREE_DEPTH } from '../../studio/game-tree.ts'
import { belowGame } from '../../studio/paths.ts'
import { prefixResultPaths } from '../game-paths.ts'
import { optionalNonZero, tool, wholeNumber } from '../tool.ts'
import { LONG_RESULT_CHARS, textResult, toToolResult } from '../tool-result.ts'
import { dataModelField, type Toolbox } from '../toolbox.ts'

const GAME_TREE_DEFAULT_LIMIT = 200
/** Without a path the engine's own services come too and are dropped afterwards. */
const GAME_TREE_UNSCOPED_SCAN = 800

export const gameTreeTool = ({ studio, inDataModel }: Toolbox) =>
  tool({
    description:
      'List the instance hierarchy, one line per instance: game.Path (Class), with the number of unexplored children. Answers "what is in this model" and "does this folder contain X" across many instances. Without path, engine-internal services are left out. For the properties of one instance use read_instance; for scripts use script_search and script_grep.',
    input: {
      path: z
        .string()
        .optional()
        .describe('Start path, e.g. "Workspace.Models". Case-sensitive. Omit for the whole tree.'),
      instance_type: z.string().optional().describe('IsA class filter, e.g. "BasePart", "Model", "GuiObject".'),
      keywords: z.string().optional().describe('Comma or space separated name keywords, case-insensitive.'),
      max_depth: optionalNonZero(wholeNumber()).describe(
        'Max 10, which is the default with instance_type or keywords; otherwise 3.',
      ),
      head_limit: optionalNonZero(wholeNumber()).describe('Max results. Default 200.'),
      datamodel_type: dataModelField,
    },
    maxResultChars: LONG_RESULT_CHARS,
    run: ({
      path: given = '',
      instance_type,
      keywords,
      // A search that ended at Studio's own default of 3 would answer that there is no such instance.
      max_depth: depth = instance_type || keywords ? MAX_TREE_DEPTH : undefined,
      head_limit = GAME_TREE_DEFAULT_LIMIT,
      datamodel_type: wanted,
    }) =>
      inDataModel(wanted, async (datamodel_type) => {
        const path = belowGame(given)
        const limit = Math.max(head_limit, 1)
        const max_depth = depth && Math.min(depth, MAX_TREE_DEPTH)
        const reply = await studio.call('search_game_tree', {
          datamodel_type,
          ...(path && { path }),
          ...(instance_type && { instance_type }),
          ...(keywords && { keywords }),
          ...(max_depth !== undefined && { max_depth }),
          head_limit: path ? limit : Math.min(limit * 3, GAME_TREE_UNSCOPED_SCAN),
        })
        const nodes = gameTreeNodes(reply)
        if (!nodes) return toToolResult(prefixResultPaths(reply))
        const truncated = isTruncated(reply)
        return textResult(formatGameTree(nodes, { scoped: Boolean(path), limit, truncated, depth: max_depth }))
      }),
  })
