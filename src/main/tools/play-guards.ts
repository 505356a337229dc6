import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { RUN_STOPPED_NO_PLAY } from '../capture/viewport.ts'
import { errorResult } from './tool-result.ts'
import type { Toolbox } from './toolbox.ts'

type Work = (studioId: string) => Promise<CallToolResult>

/** Does the work in the Studio window of the run, if it has one. */
export async function withWindow({ resolveStudioId }: Toolbox, purpose: string, work: Work): Promise<CallToolResult> {
  const studioId = await resolveStudioId()
  if (studioId) return work(studioId)
  return errorResult(`No active Studio place — open a place and reconnect before ${purpose}.`)
}

/** The same for work that starts Play, which nobody would end for a run that is over. */
export const withPlay = (toolbox: Toolbox, purpose: string, work: Work): Promise<CallToolResult> =>
  withWindow(toolbox, purpose, (studioId) =>
    toolbox.studio.nextPlayUse(async () =>
      toolbox.context.signal.aborted ? errorResult(RUN_STOPPED_NO_PLAY) : work(studioId),
    ),
  )
