import { type ToolGroup, tool } from '../tool.ts'
import { errorResult, LONG_RESULT_CHARS, textResult, toToolResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { gameTreeTool } from './game-tree.ts'
import { globTool } from './glob.ts'
import { collectManifest, manifestText } from './manifest.ts'
import { readInstanceTool } from './read-instance.ts'

export const placeTools = (toolbox: Toolbox): ToolGroup => ({
  project_manifest: tool({
    description:
      'Re-map the open place: its content services with a summary of their children, and the full script inventory with "game."-prefixed paths. You were given a snapshot of this at the start of the conversation. Call it only when the structure may have changed (scripts added or deleted, another place loaded) or when no snapshot was given.',
    input: {},
    maxResultChars: LONG_RESULT_CHARS,
    async run() {
      const read = await collectManifest(toolbox.studio)
      return read.ok
        ? textResult(manifestText(read.manifest))
        : errorResult(`The place could not be read: ${read.error}`)
    },
  }),

  game_tree: gameTreeTool(toolbox),
  glob: globTool(toolbox),
  read_instance: readInstanceTool(toolbox),

  get_studio_state: tool({
    description:
      "Report Studio's play state (Edit, Server or Client) and which data models exist right now. Worth checking before you read console output, or when you explain why something is not visible to the user.",
    input: {},
    run: async () => toToolResult(await toolbox.studio.call('get_studio_state', {})),
  }),
})
