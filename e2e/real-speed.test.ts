import { expect, test, vi } from 'vitest'
import { sleep, waitForCondition } from '../src/shared/timing.ts'
import { starterPlace } from '../stand-ins/studio/starter-place.ts'
import { launchForTest, say } from './test-steps.ts'

// Read when the stand-in Studio is imported. The times that it takes are what this file is about.
vi.hoisted(() => {
  process.env.STAND_IN_STUDIO_SPEED = '1'
})

const POLL_INTERVAL_MS = 4000

test('the user plays, stops and opens another place while he writes, and each message arrives', async () => {
  const orvane = await launchForTest({ studio: { places: [{ ...starterPlace(), name: 'Corner Shop', placeId: 11 }] } })
  const { page, studio, model } = orvane
  const titleShows = (name: string, timeout: number) =>
    page.getByRole('banner').getByText(name).first().waitFor({ timeout })
  await titleShows('Corner Shop', 60_000)
  const [shop] = studio.windows

  const pollsSoFar = () => studio.requests.filter(({ tool }) => tool === 'list_roblox_studios').length

  for (const press of ['start', 'stop'] as const) {
    const polls = pollsSoFar()
    await waitForCondition(() => pollsSoFar() > polls, { timeoutMs: 60_000, intervalMs: 20 })
    // The next poll falls into the moment in which Studio takes no calls.
    await sleep(POLL_INTERVAL_MS - 1500)
    const pressed = shop?.place[press]()
    await sleep(2200)
    model.script([{ text: 'Noted.' }])
    await say(orvane, `I have pressed ${press}`)
    await pressed
  }

  if (shop) studio.closeWindow(shop.id)
  await studio.openPlace({ ...starterPlace(), name: 'Lobby', placeId: 22 })
  await titleShows('Lobby', 12_000)
  model.script([{ calls: [{ name: 'mcp__orvane__game_tree', input: {} }] }, { text: 'This is the lobby.' }])
  await say(orvane, 'What is here?')
  const read = orvane.events.findLast(({ type }) => type === 'tool-result')
  expect(read).toMatchObject({ isError: false })
})
