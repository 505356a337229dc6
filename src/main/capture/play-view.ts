import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { StudioLink } from '../studio/client.ts'
import type { StudioCallOptions } from '../studio/connection.ts'
import { luauString, num, returnedString } from '../studio/luau.ts'

/** Where to look from, and the point to face. */
export interface PlayView {
  camera_position: number[]
  look_at_position: number[]
}

/** What to say of a picture for which the camera did not stand where it should. */
export const SHOWS_PLAYERS_VIEW =
  "shows the player's own view, not the one you asked for: Studio's window is covered, or the game holds its camera."

const SHOW_VIEW = readFileSync(join(import.meta.dirname, 'luau/play-view.luau'), 'utf8')

const vector = (coordinates: number[]) =>
  `Vector3.new(${[0, 1, 2].map((axis) => num(Number.isFinite(coordinates[axis]) ? Number(coordinates[axis]) : 0)).join(', ')})`

/** A new place streams: the client has only what lies near its character. */
const STREAM = `
local player = game:GetService("Players"):GetPlayers()[1]
if player and workspace.StreamingEnabled then
	task.spawn(player.RequestStreamAroundAsync, player, FROM, 4)
	player:RequestStreamAroundAsync(TO, 4)
end`

const END_VIEW = `
local camera = workspace.CurrentCamera
local isThere = camera and (camera.CFrame.Position - FROM).Magnitude < 0.1
local isShown = isThere and camera.CFrame.LookVector:Dot((TO - FROM).Unit) > 0.999
workspace:SetAttribute("__OrvaneView", nil)
-- The next picture already shows the player's view.
task.wait(0.1)
return if isShown then "shown" else "player's"`

/**
 * Shows the running game from a point of the world while the work takes pictures, and then its player's view again.
 * `isShown` tells whether the camera stood there to the end.
 */
export async function inPlayView<Result>(
  studio: StudioLink,
  { camera_position, look_at_position }: PlayView,
  work: () => Promise<Result>,
): Promise<Outcome<{ result: Result; isShown: boolean }>> {
  const points = `local VIEW = ${luauString(`Orvane view ${randomUUID()}`)}
local FROM, TO = ${vector(camera_position)}, ${vector(look_at_position)}
`
  const run = (code: string, datamodel_type: 'Server' | 'Client', options?: StudioCallOptions) =>
    studio.call('execute_luau', { code: points + code, datamodel_type }, options)
  const end = () => run(END_VIEW, 'Client', { isRepeatable: true })
  return studio.nextView(async () => {
    await run(STREAM, 'Server')
    const begun = await run(SHOW_VIEW, 'Client')
    if (!begun.ok) {
      // It may have begun all the same.
      await end()
      return refuse(begun.error)
    }
    const result = await work()
    const ended = await end()
    return { ok: true, result, isShown: ended.ok && returnedString(ended.text).trim() === 'shown' }
  })
}
