/*
 * Runs the sweep against a test place, with a `poll` helper that reads Studio's state and hands
 * the sweep a snapshot of it. The sweep remembers which windows it has cleared and forgets one
 * when a poll finds it out of Edit, so the order of polls and games decides what is removed. It
 * returns before the removal is done, which is why the results are waited for.
 */
import { expect, test, vi } from 'vitest'
import type { AgentSnapshot, StudioWindow } from '../../../shared/studio.ts'
import { runOneShotPlaytest } from '../../capture/playtest.ts'
import { openTestPlace } from '../../studio/studio-fixture.ts'
import { openWindows } from '../../studio/studio-windows.ts'
import { createLeftoverSweep } from './leftover-sweep.ts'

test("a game that the user starts during a playtest goes on, and the test's scripts leave the place after it", async () => {
  const place = await openTestPlace({ isClockStopped: true })
  const { studio, client, studioId, clock } = place
  const game = studio.windows[0]?.place
  const sweep = createLeftoverSweep(() => true)
  const poll = async () => {
    const { state } = await client.getStudioState()
    sweep(client, { connected: true, placeId: studioId, state, studios: [] as StudioWindow[] } as AgentSnapshot)
  }
  const harness = () =>
    studio.run('return game.ServerScriptService:FindFirstChild("Tesselyn_PlaytestHarness_Server") ~= nil')

  // Marks the window as swept before the playtest has put its scripts there.
  await poll()
  let isTakenOver = false
  async function sleep(ms: number) {
    // The first wait of the playtest swaps its game for one of the user's; the flag keeps later
    // waits from doing so again.
    if (!isTakenOver) {
      isTakenOver = true
      await game?.stop()
      await game?.start()
    }
    await clock.sleep(ms)
  }
  const tested = await runOneShotPlaytest(client, studioId, {
    ...clock,
    sleep,
    lint: false,
    server_code: 'task.wait(60)',
    timeout_seconds: 3,
  })
  expect(await game?.ask('sides')).toContain('Server')
  expect(tested).toMatchObject({
    verification: { status: 'incomplete' },
    text: expect.stringMatching(/Leave it running/),
  })
  // That call would end the user's game.
  expect(tested).not.toMatchObject({ text: expect.stringContaining('start_stop_play') })

  // Polling while the game runs makes the sweep forget the window. Without it, the poll after the
  // stop would skip the window as already cleared.
  await poll()
  await game?.stop()
  expect(await harness()).toBe('true')
  await poll()
  await vi.waitFor(async () => expect(await harness()).toBe('false'))
  await place.close()
})

test('a place in which the user does not work now is cleared, too', async () => {
  const place = await openTestPlace()
  const { studio, client } = place
  const { id, place: other } = await studio.openPlace({ build: 'workspace:SetAttribute("OrvaneTest", true)' })
  const sweep = createLeftoverSweep(() => true)
  // Read once, as this window stays in Edit; the other window is judged by its `isPlaying` in the
  // list.
  const { state } = await client.forWindow(place.studioId).getStudioState()
  const poll = async () => {
    const studios = await openWindows(client)
    sweep(client, { connected: true, placeId: place.studioId, state, studios } as AgentSnapshot)
  }
  const mark = () => other.run('return tostring(workspace:GetAttribute("OrvaneTest"))')
  await poll()
  await expect.poll(mark).toMatchObject({ text: 'nil' })

  // The user ends a game of Orvane's there.
  await client.forWindow(id).call('start_stop_play', { is_start: true })
  await poll()
  await other.stop()
  // The mark is back after the game, and stopping alone does not remove it: that takes the next
  // poll.
  expect(await mark()).toMatchObject({ text: 'true' })
  await poll()
  await expect.poll(mark).toMatchObject({ text: 'nil' })
  await place.close()
})
