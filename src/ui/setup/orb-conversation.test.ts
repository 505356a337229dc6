import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createOrbConversation, progressOf, type SetupFacts } from './orb-conversation.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const NOBODY: SetupFacts = { remote: false, signedIn: false, placeReady: false }

/** Up to the Studio step. */
async function converse(facts: SetupFacts) {
  const conversation = createOrbConversation(facts, { reducedMotion: false })
  const close = conversation.start()
  for (const reply of ['Blue, Dark', 'Autopilot']) {
    await vi.runAllTimersAsync()
    void conversation.advance({ reply })
  }
  const said = () => conversation.state.get().entries.map(({ text }) => text)
  return { ...conversation, close, saidSince: () => said().slice(said().indexOf('Autopilot') + 1) }
}

test('a place that is connected already is named once, and without a backend nobody signs in', async () => {
  const { saidSince } = await converse({ ...NOBODY, placeReady: true, projectName: 'Obby' })
  await vi.runAllTimersAsync()
  expect(saidSince()).toEqual(['I can see Obby in Studio.', "You're all set.", expect.any(String)])
  expect(progressOf('studio', NOBODY)).toEqual({ step: 3, total: 3 })
})

test('Studio and the browser answer their steps, but a short connection does not count', async () => {
  const facts = { ...NOBODY, remote: true, projectName: 'A place that was closed' }
  const { update, state, saidSince } = await converse(facts)
  await vi.runAllTimersAsync()
  update({ ...facts, placeReady: true })
  await vi.advanceTimersByTimeAsync(699)
  update(facts)
  await vi.runAllTimersAsync()
  expect(state.get().awaited).toBe('studio')

  update({ ...facts, placeReady: true, projectName: 'Obby' })
  await vi.runAllTimersAsync()
  update({ ...facts, signedIn: true, firstName: 'Ada' })
  await vi.runAllTimersAsync()
  expect(saidSince().slice(0, -1)).toEqual([
    'Open a place in Roblox Studio and I will connect to it.',
    'Connected to Obby.',
    'Sign in with Roblox so your chats are saved.',
    'Welcome, Ada.',
    "You're all set, Ada.",
  ])
})

test('a conversation that is closed says no more', async () => {
  const { close, saidSince } = await converse(NOBODY)
  close()
  await vi.runAllTimersAsync()
  expect(saidSince()).toEqual([])
})
