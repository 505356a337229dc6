/** What a motion capture puts into the place, so that the game's client can say when to film. */

import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { StudioLink } from '../studio/client.ts'
import { luauString, returnedString } from '../studio/luau.ts'
import {
  clientScriptsName,
  createTemporaryScript,
  inEdit,
  removeScripts,
  removeScriptsCode,
} from './temporary-scripts.ts'

const SIGNAL = '__PlaytestCaptureSignal__'
const LISTENER = 'Tesselyn_PlaytestCapture_Listener'
const CLIENT_SCRIPT = 'Tesselyn_PlaytestCapture_Client'
const COMMAND = luauString('__OrvaneCaptureCmd')

const SIGNAL_CLEANUP_CODE = removeScriptsCode('ReplicatedStorage', SIGNAL, [LISTENER, CLIENT_SCRIPT])

const SIGNAL_INSTALL_CODE = `${SIGNAL_CLEANUP_CODE}
local signal = Instance.new("BindableEvent")
signal.Name = ${luauString(SIGNAL)}
signal.Parent = game:GetService("ReplicatedStorage")`

/** A chunk cannot listen to an event, but it can read an attribute. */
const LISTENER_SOURCE = `local signal = game:GetService("ReplicatedStorage"):WaitForChild(${luauString(SIGNAL)}, 30)
local player = game:GetService("Players").LocalPlayer
player:SetAttribute(${COMMAND}, "idle")
if signal then
	signal.Event:Connect(function(command)
		player:SetAttribute(${COMMAND}, tostring(command))
	end)
end
`

const READ_CMD_CODE = `
local player = game:GetService("Players").LocalPlayer
return tostring(player and player:GetAttribute(${COMMAND}) or "idle")`

export async function installCaptureScripts(studio: StudioLink, clientCode: string): Promise<Outcome> {
  const signal = await inEdit(studio, SIGNAL_INSTALL_CODE)
  if (!signal.ok) return refuse(signal.error)
  const container = await clientScriptsName(studio)
  if (!container.ok) return container
  for (const [name, source] of Object.entries({ [LISTENER]: LISTENER_SOURCE, [CLIENT_SCRIPT]: clientCode })) {
    if (!source.trim()) continue
    const created = await createTemporaryScript(
      studio,
      `StarterPlayer.${container.name}.${name}`,
      'LocalScript',
      source,
    )
    if (!created.ok) return refuse(created.error)
  }
  return { ok: true }
}

/** Returns a warning when the scripts stay in the place, where they would be saved and published. */
export async function removeCaptureScripts(studio: StudioLink): Promise<string | undefined> {
  if ((await removeScripts(studio, SIGNAL_CLEANUP_CODE)).ok) return undefined
  const again = await removeScripts(studio, SIGNAL_CLEANUP_CODE)
  if (again.ok) return undefined
  return `Capture scripts could not be removed: ${again.error.replace(/\.$/, '')}. Delete Tesselyn_PlaytestCapture_* and ${SIGNAL} in the place.`
}

/** The last value that the game fired on the signal, or "idle". */
export async function readCaptureCmd(studio: StudioLink): Promise<string> {
  const reply = await studio.call('execute_luau', { code: READ_CMD_CODE, datamodel_type: 'Client' })
  return (reply.ok && returnedString(reply.text).trim()) || 'idle'
}
