import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { StudioLink } from '../studio/client.ts'
import { USER_IS_PLAYING } from '../studio/play-change.ts'
import { clientScriptsName, createTemporaryScript, removeScripts, removeScriptsCode } from './temporary-scripts.ts'

const SERVER_HARNESS = 'Tesselyn_PlaytestHarness_Server'
const CLIENT_HARNESS = 'Tesselyn_PlaytestHarness_Client'

/** A game that locks the mouse would take it from the user while the test runs. */
export const FREE_MOUSE_CODE = `do
	local input, steps = game:GetService("UserInputService"), game:GetService("RunService")
	steps:BindToRenderStep("OrvaneFreeMouse", Enum.RenderPriority.Last.Value + 1, function()
		if not script.Parent then return steps:UnbindFromRenderStep("OrvaneFreeMouse") end
		if input.MouseBehavior ~= Enum.MouseBehavior.Default then input.MouseBehavior = Enum.MouseBehavior.Default end
	end)
end`

export const removeHarness = (studio: StudioLink) =>
  removeScripts(studio, removeScriptsCode('ServerScriptService', SERVER_HARNESS, [CLIENT_HARNESS]))

/** Puts the scripts of a test into the place, so that Play starts with them. A blank source installs none. */
export async function installHarness(studio: StudioLink, serverCode: string, clientCode: string): Promise<Outcome> {
  const cleared = await removeHarness(studio)
  if (!cleared.ok) return cleared
  if (cleared.isUserPlaying) return refuse(USER_IS_PLAYING)

  const scripts = []
  if (serverCode.trim()) {
    scripts.push({ path: `ServerScriptService.${SERVER_HARNESS}`, className: 'Script', source: serverCode })
  }
  if (clientCode.trim()) {
    const container = await clientScriptsName(studio)
    if (!container.ok) return container
    const path = `StarterPlayer.${container.name}.${CLIENT_HARNESS}`
    scripts.push({ path, className: 'LocalScript', source: clientCode })
  }
  for (const { path, className, source } of scripts) {
    const created = await createTemporaryScript(studio, path, className, source)
    if (!created.ok) {
      await removeHarness(studio)
      return refuse(created.error)
    }
  }
  return { ok: true }
}
