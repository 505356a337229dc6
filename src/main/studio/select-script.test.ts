import { expect, test } from 'vitest'
import { startStudio } from '../../../stand-ins/studio/start-studio.ts'
import { createStudioClient } from './client.ts'
import { selectScriptInStudio } from './select-script.ts'

test("a script is shown in the user's Studio window by its path, whatever its name holds", async () => {
  const studio = await startStudio()
  const client = createStudioClient({ command: studio.program })
  await client.connect()
  const selected = () => studio.run('local first = game:GetService("Selection"):Get()[1] return first.Name')
  const state = { studio: client, snapshot: { placeId: studio.windows[0]?.id ?? null } }
  try {
    // A chat that works in another place has made that window the active one.
    const other = await studio.openPlace()
    await client.forWindow(other.id).getStudioState()
    expect(await selectScriptInStudio(state, 'Workspace.Shop.Door.OpenDoor')).toEqual({ ok: true })
    expect(await selected()).toBe('OpenDoor')
    await studio.run(`Instance.new("Script", workspace).Name = 'The "\\\\" door v1.2'`)
    expect(await selectScriptInStudio(state, 'game.Workspace.The "\\" door v1.2')).toEqual({ ok: true })
    expect(await selected()).toBe('The "\\" door v1.2')
    expect(await selectScriptInStudio(state, 'game.Workspace.Nowhere')).toEqual({
      ok: false,
      error: 'Script not found in the open place.',
    })
  } finally {
    await client.close()
    await studio.close()
  }
})
