import { STUDIO_TOOL_NAMES } from '../../../shared/tool-names.ts'
import type { Stage } from './stage.ts'

/** Names things of every kind that the transcript makes into chips. */
export async function playtestDoor({ runId, at, begin, say, call, result, end }: Stage) {
  const playtest = `${runId}-pt`
  await at(300)
  begin()
  await at(700)
  say(
    "I'll check `ServerScriptService.MazeGen` and `StarterPlayer.StarterPlayerScripts.InputController`, then **playtest** `rbxassetid://9112854440` on `Workspace.Map.ExitDoor`, opened by `Spawner.server.lua` when each new round of zombies starts.",
  )
  await at(1500)
  call(playtest, STUDIO_TOOL_NAMES.playtest, {
    timeout_seconds: 18,
    server_code: 'print("server up")\nprint("PLAYTEST_DONE")',
    client_code: 'print("client ready")',
  })
  await at(4200)
  result(playtest, 'playtest (18s, state reverted):\n\nServerScriptService.MazeGen:721: attempt to index nil')
  await at(4600)
  say('The playtest found one error, in `MazeGen` at line 721.')
  await at(5000)
  end({ input: 1, output: 1, dollars: 0, turns: 2 })
}
