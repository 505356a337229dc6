import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import {
  bareToolName,
  MUTATING_TOOL_KINDS,
  PLAY_TOOLS,
  type RunCaps,
  SERVER_TOOL_ORDER,
  STUDIO_SERVER,
  toolsForMode,
} from '../../shared/tool-names.ts'
import { speakingOf } from '../prompts/offered.ts'
import { createSkillLibrary, type SkillLibrary } from '../skills/skill-library.ts'
import type { StudioLink } from '../studio/client.ts'
import { assetTools } from './assets/asset-tools.ts'
import { blenderTools } from './blender/blender-tools.ts'
import { captureTools } from './capture/capture.ts'
import { chatTools } from './chat/chat-tools.ts'
import { memoryTools } from './chat/memory-tools.ts'
import { activateSkillTool } from './chat/skill-tool.ts'
import { cloudTools } from './cloud/cloud-tools.ts'
import { docsReadTool } from './docs/docs-read.ts'
import { docsSearchTools } from './docs/docs-search.ts'
import { mechanicReferenceTool } from './docs/mechanic-reference.ts'
import { instanceTools } from './instances/instances.ts'
import { placeTools } from './place/place.ts'
import { playTools } from './play/play.ts'
import { playtestTool } from './play/playtest.ts'
import { editScriptTool } from './scripts/edit-script.ts'
import { layoutTemplateTool } from './scripts/layout-template.ts'
import { scriptTools } from './scripts/scripts.ts'
import type { ToolServices } from './services.ts'
import { type CallHandler, offerTool, runnerOf, type Tool, type ToolGroup, type ToolRunner } from './tool.ts'
import type { ToolServerContext } from './tool-context.ts'
import { createToolbox } from './toolbox.ts'

/** How a server for other coding agents differs from the one of a run. */
export interface ExternalToolServerOptions {
  toolNames: readonly string[]
  /** Codex asks its user before every call of any other tool. */
  readOnlyToolNames: readonly string[]
  instructions: string
  describe(name: string, description: string): string
  wrapHandler(name: string, run: ToolRunner): ToolRunner
  extraTools: Record<string, Tool>
}

export interface StudioToolServerOptions {
  studio: StudioLink
  context: ToolServerContext
  mode?: 'ask' | 'agent'
  caps?: RunCaps
  skills?: SkillLibrary
  services?: ToolServices
  outside?: ExternalToolServerOptions
}

/** The tools with which the agent works on the place. One server serves one query of the runtime. */
export function buildStudioToolServer({
  studio,
  context,
  mode = 'agent',
  caps = {},
  skills = createSkillLibrary(),
  services,
  outside,
}: StudioToolServerOptions) {
  const toolbox = createToolbox(studio, context, caps, services)
  const isBlenderOn = caps.blender === true
  const tools: ToolGroup = {
    ...(context.chat && chatTools(context.chat, { isBlenderOn, whyNoBlender: context.whyNoBlender })),
    ...placeTools(toolbox),
    ...scriptTools(toolbox),
    mechanic_reference: mechanicReferenceTool,
    edit_script: editScriptTool(toolbox),
    deploy_layout_template: layoutTemplateTool(toolbox),
    ...instanceTools(toolbox),
    ...assetTools(toolbox),
    ...cloudTools(toolbox),
    ...docsSearchTools(toolbox),
    docs_read: docsReadTool(toolbox),
    activate_skill: activateSkillTool(skills, context, { isBlenderOn }),
    ...playTools(toolbox),
    playtest: playtestTool(toolbox),
    ...captureTools(toolbox),
    ...memoryTools(context.memory),
    ...(context.blender && blenderTools(toolbox, context.blender)),
  }
  const names = outside?.toolNames ?? toolsForMode(mode, caps).map(bareToolName)
  // Also without Blender, the texts name its tools: the agent can offer to turn it on.
  const speak = speakingOf(toolsForMode(mode, { ...caps, blender: true }))
  const offered = SERVER_TOOL_ORDER.filter((name) => names.includes(name)).flatMap((name) => {
    const tool = tools[name]
    return tool ? [[name, tool] as const] : []
  })

  const server = outside
    ? new McpServer({ name: 'orvane', version: '1.0.0' }, { instructions: outside.instructions })
    : new McpServer({ name: 'orvane', version: '0.0.0' })

  /** The runtime would show the model a check's findings in place of the text. */
  const keepFindings =
    (run: ToolRunner): CallHandler =>
    async (input, { toolUseId, signal }) => {
      // An outside client can cancel a single call. The calls of a run end with the run.
      const ending = outside ? AbortSignal.any([context.signal, signal]) : context.signal
      const { structuredContent, ...result } = await run(input, ending)
      if (structuredContent) context.onFindings(toolUseId, structuredContent)
      return result
    }

  /** The tools that start Play leave the place as it was, and most turns end with one of them. */
  const mayChangePlace = (name: string) => MUTATING_TOOL_KINDS.has(STUDIO_SERVER + name) && !PLAY_TOOLS.has(name)

  /** Also a call that has failed may have changed something. */
  const tellingOfChange =
    (run: ToolRunner): ToolRunner =>
    (input, signal) =>
      run(input, signal).finally(() => context.onPlaceChange?.())

  // An outside client decides itself when to load the schemas: most of its conversations are not about Roblox.
  const listing = (name: string) => outside && { alwaysLoad: false, readOnly: outside.readOnlyToolNames.includes(name) }

  for (const [name, tool] of offered) {
    const run = mayChangePlace(name) ? tellingOfChange(runnerOf(tool)) : runnerOf(tool)
    const wrap = outside?.wrapHandler ?? context.wrapHandler
    const description = outside?.describe(name, tool.description) ?? speak(tool.description)
    const handle = keepFindings(wrap?.(name, run) ?? run)
    const tracked: CallHandler = (input, call) =>
      context.trackCall?.({ name, input, toolUseId: call.toolUseId }, () => handle(input, call)) ?? handle(input, call)
    const guarded = context.guard?.(STUDIO_SERVER + name, tracked) ?? tracked
    offerTool(server, name, { ...tool, description }, guarded, listing(name))
  }
  for (const [name, tool] of Object.entries(outside?.extraTools ?? {})) {
    offerTool(server, name, tool, keepFindings(runnerOf(tool)), listing(name))
  }
  return server
}
