import { z } from 'zod'
import { clamp } from '../../../shared/numbers.ts'
import { type GameTreeNode, gameTreeNodes, isTruncated, MAX_TREE_DEPTH } from '../../studio/game-tree.ts'
import { globSearch, pathMatchesGlob, undottedPaths } from '../../studio/glob.ts'
import { fromGame } from '../../studio/paths.ts'
import type { StudioResult } from '../../studio/result.ts'
import { optionalNonZero, tool, wholeNumber } from '../tool.ts'
import { textResult, toToolResult } from '../tool-result.ts'
import { dataModelField, type Toolbox } from '../toolbox.ts'

const GLOB_SCAN_LIMIT = 500

const scanNote = ({ length }: GameTreeNode[], root?: string) =>
  `\nOnly the first ${length} instances${root ? ` under ${root}` : ''} were scanned, so this list may be incomplete. Start the pattern with a deeper path (e.g. "Workspace/Map/**") to scan the rest.`

const isPartial = (reply: StudioResult, { length }: GameTreeNode[]) => length >= GLOB_SCAN_LIMIT || isTruncated(reply)

/** Whether instances that fit the pattern may stand deeper than Studio looks. */
const mayGoDeeper = (pattern: string, nodes: GameTreeNode[]) =>
  (pattern.includes('**') || pattern.split(/[./]/).length > MAX_TREE_DEPTH) &&
  nodes.some(({ unexploredChildCount = 0 }) => unexploredChildCount > 0)

export const globTool = ({ studio, inDataModel }: Toolbox) =>
  tool({
    description:
      'Find instances by path pattern: * is one name segment, ** is any depth, e.g. "Workspace/**/*Tree" or "ServerScriptService/*Manager". Returns paths and class names only; read one of them with read_instance. For script contents use script_grep.',
    input: {
      pattern: z.string().describe('Glob on dot paths, e.g. "Workspace/Models/**" or "ReplicatedStorage/Remotes/*".'),
      class_filter: z
        .string()
        .optional()
        .describe(
          'Keeps class names that contain this, e.g. "Part", "RemoteEvent". For a base class such as "BasePart" use game_tree.',
        ),
      max_results: optionalNonZero(wholeNumber()).describe('1-100, default 50.'),
      datamodel_type: dataModelField,
    },
    run: ({ pattern, class_filter: wantedClass = '', max_results = 50, datamodel_type: wanted }) =>
      inDataModel(wanted, async (datamodel_type) => {
        const limit = clamp(max_results, 1, 100)
        const scope = { datamodel_type, max_depth: MAX_TREE_DEPTH, head_limit: GLOB_SCAN_LIMIT }
        const scan = (where: Record<string, string>) => studio.call('search_game_tree', { ...scope, ...where })

        const { service, closer } = globSearch(pattern)
        const reply = await scan(service ? { path: service } : {})
        let nodes = gameTreeNodes(reply)
        if (!nodes) return toToolResult(reply)
        let note = isPartial(reply, nodes) || mayGoDeeper(pattern, nodes) ? scanNote(nodes, service) : ''
        if (note && closer) {
          const closerReply = await scan({ ...closer })
          const found = gameTreeNodes(closerReply) ?? []
          if (found.length > 0) note = isPartial(closerReply, found) ? scanNote(found, closer.path) : ''
          const known = new Set(found.map(({ fullPath }) => fullPath))
          nodes = [...found, ...nodes.filter(({ fullPath }) => !known.has(fullPath))]
        }

        const undotted = undottedPaths(nodes)
        const isMatch = ({ fullPath, className = '' }: GameTreeNode) =>
          fullPath &&
          className !== 'DataModel' &&
          (pathMatchesGlob(fullPath, pattern) || pathMatchesGlob(undotted(fullPath), pattern)) &&
          (!className || className.includes(wantedClass))
        const matches = nodes.filter(isMatch)
        if (matches.length === 0) {
          const withClass = wantedClass && ` with class ${wantedClass}`
          return textResult(
            `No matches for "${pattern}"${withClass}. Segments are separated by / or ., * is one segment, ** is any depth; check the parent with game_tree.${note}`,
          )
        }
        const lines = matches
          .slice(0, limit)
          .map(({ fullPath = '', className }) => `${fromGame(fullPath)} (${className || 'Instance'})`)
        const rest = matches.length - limit
        const more = rest > 0 ? `\n… ${rest} more matches — narrow the pattern or raise max_results.` : ''
        return textResult(lines.join('\n') + more + note)
      }),
  })
