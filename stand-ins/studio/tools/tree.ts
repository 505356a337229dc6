import { z } from 'zod'
import { shownSide, side, tool } from './tool.ts'

interface TreeNode {
  fullPath: string
  name: string
  className: string
}

export const treeTools = {
  search_game_tree: tool(
    'Lists the instances of the place.',
    z.object({
      datamodel_type: side.optional(),
      path: z.string().optional(),
      instance_type: z.string().optional(),
      keywords: z.string().optional(),
      max_depth: z.int().max(10).default(3),
      head_limit: z.int().default(200),
    }),
    async ({ datamodel_type, ...search }, { place }) => {
      const { nodes, cut } = (await place.ask('search', {
        ...search,
        side: datamodel_type ?? (await shownSide(place)),
      })) as { nodes: TreeNode[]; cut: boolean }
      const list = JSON.stringify(nodes.map(({ fullPath, name, ...more }) => ({ fullPath, name, ...more })))
      return cut ? `Note: Output limited to ${search.head_limit} nodes (results truncated)\n\n${list}` : list
    },
  ),

  inspect_instance: tool(
    'Describes one instance: properties, attributes and children.',
    z.object({ path: z.string() }),
    async ({ path }, { place }) => {
      const found = await place.ask('inspect', { side: await shownSide(place), path })
      return found ? JSON.stringify(found) : `Error: Could not find any instances at path '${path}'`
    },
  ),
}
