import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import type { StudioClient } from './client.ts'
import { readableModel } from './data-model.ts'
import { returnedString } from './luau.ts'
import { selectScriptInStudioLuau } from './script-luau.ts'
import { linkToWindow } from './studio-windows.ts'

/** Shows the user a script in the Explorer of their own Studio window, also while a chat works in another one. */
export async function selectScriptInStudio(
  { studio, snapshot }: { studio?: StudioClient; snapshot?: Pick<AgentSnapshot, 'placeId'> },
  targetFile: string,
): Promise<Outcome> {
  if (!targetFile.trim()) return refuse('No script path.')
  if (!studio) return refuse('Studio is not connected.')
  const link = linkToWindow(studio, snapshot?.placeId)
  const reply = await link.call('execute_luau', {
    code: selectScriptInStudioLuau(targetFile),
    datamodel_type: await readableModel(link),
  })
  if (!reply.ok) return refuse(reply.error)
  const isMissing = returnedString(reply.text).trim().startsWith('not found')
  return isMissing ? refuse('Script not found in the open place.') : { ok: true }
}
