import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { StudioLink } from '../studio/client.ts'
import { luauString, returnedString } from '../studio/luau.ts'

const SERVER_HARNESS = 'Tesselyn_PlaytestHarness_Server'
const CLIENT_HARNESS = 'Tesselyn_PlaytestHarness_Client'

/** A game that locks the mouse would take it from the user while the test runs. */
export const FREE_MOUSE_CODE = `do
	local input = game:GetService("UserInputService")
	game:GetService("RunService"):BindToRenderStep("OrvaneFreeMouse", Enum.RenderPriority.Last.Value + 1, function()
		if input.MouseBehavior ~= Enum.MouseBehavior.Default then input.MouseBehavior = Enum.MouseBehavior.Default end
	end)
end`

/** Its name differs in places that were built by hand. */
const FIND_CLIENT_SCRIPTS_CODE = `
local container = game:GetService("StarterPlayer"):FindFirstChildOfClass("StarterPlayerScripts")
return if container then container.Name else "StarterPlayerScripts"`

/** Removes the scripts wherever a test may have left them. */
export const harnessCleanupCode = () => `
local function clear(parent, name)
	for _, child in parent:GetChildren() do
		if child.Name == name then child:Destroy() end
	end
end
clear(game:GetService("ServerScriptService"), ${luauString(SERVER_HARNESS)})
for _, container in game:GetService("StarterPlayer"):GetChildren() do
	if container.ClassName == "StarterPlayerScripts" or container.Name == "StarterPlayerScripts" then
		clear(container, ${luauString(CLIENT_HARNESS)})
	end
end`

const inEdit = (studio: StudioLink, code: string) => studio.call('execute_luau', { code, datamodel_type: 'Edit' })

export const removeHarness = (studio: StudioLink) => inEdit(studio, harnessCleanupCode())

async function clientScriptsName(studio: StudioLink): Promise<Outcome<{ name: string }>> {
  const found = await inEdit(studio, FIND_CLIENT_SCRIPTS_CODE)
  const name = found.ok ? (returnedString(found.text).trim().split('\n').at(-1)?.trim() ?? '') : 'StarterPlayerScripts'
  if (/^\w{1,60}$/.test(name)) return { ok: true, name }
  return refuse(
    `The StarterPlayerScripts container has a name the playtest cannot address ("${name}"). Rename it to plain letters and digits.`,
  )
}

/** Puts the scripts of a test into the place, so that Play starts with them. A blank source installs none. */
export async function installHarness(studio: StudioLink, serverCode: string, clientCode: string): Promise<Outcome> {
  const cleared = await removeHarness(studio)
  if (!cleared.ok) return refuse(cleared.error)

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
    const created = await studio.call('multi_edit', {
      file_path: `game.${path}`,
      className,
      edits: [{ old_string: '', new_string: source }],
      datamodel_type: 'Edit',
    })
    if (!created.ok) {
      await removeHarness(studio)
      return refuse(created.error)
    }
  }
  return { ok: true }
}
