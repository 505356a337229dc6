import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'
import type { RunCaps } from '../../shared/tool-names.ts'
import type { StudioLink } from '../studio/client.ts'
import { sharedToolServices } from './services.ts'
import type { ToolServerContext } from './tool-context.ts'

export const dataModelField = z
  .enum(['Edit', 'Server', 'Client'])
  .optional()
  .describe('The data model to work in. Omit to use the current one.')

/** Begins the note on a result that a call brought from the running game without having been sent there. */
export const RUNNING_GAME_NOTE = '(The game is running, so this call worked in its '

/** What the modules of tools share. */
export function createToolbox(
  client: StudioLink,
  context: ToolServerContext,
  caps: RunCaps,
  services = sharedToolServices,
) {
  const studio = context.windowId ? client.forWindow(context.windowId, context.signal) : client
  /** The data model that the user looks at, unless the agent names one. */
  const preferredDataModel = async (wanted?: string): Promise<string> =>
    wanted ?? (await studio.getStudioState()).state?.datamodelType ?? 'Edit'

  return {
    context,
    caps,
    services,
    /** A link to the run's window, however many places are open. */
    studio,

    preferredDataModel,

    /** Works in the preferred data model. The result says so when that is a running game's and the agent named none. */
    async inDataModel(
      wanted: string | undefined,
      work: (dataModel: string) => Promise<CallToolResult>,
    ): Promise<CallToolResult> {
      const dataModel = await preferredDataModel(wanted)
      const result = await work(dataModel)
      if (wanted || dataModel === 'Edit') return result
      const text = `${RUNNING_GAME_NOTE}${dataModel} data model, not in the saved place: changes there end with Play.${dataModel === 'Client' ? ' Server scripts and server storage exist only in Server.' : ''})`
      return { ...result, content: [...result.content, { type: 'text', text }] }
    },

    /** For the Studio tools that want a window's id; none when no place is open. */
    async resolveStudioId(): Promise<string | undefined> {
      if (context.windowId) return context.windowId
      const active = await studio.getActiveStudioId()
      // Studio often calls none of its windows active until it is told which one is.
      if (active) await studio.pinActiveStudio(active)
      return active
    },

    /** Adds a note to the result of a check when nothing has changed since the same check ran last. */
    withFreshness(tool: string, result: CallToolResult): CallToolResult {
      if (!context.unchangedSinceLastRun?.(tool)) return result
      const text = `Note: nothing in the place has changed since the last ${tool} in this chat (your edits only; changes the user made by hand are not tracked), so re-running unchanged code gives the same answer. Change something or check something new first.`
      return { ...result, content: [...result.content, { type: 'text', text }] }
    },
  }
}

export type Toolbox = ReturnType<typeof createToolbox>
