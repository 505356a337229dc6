/*
 * Plays pointer moves, pauses and zooming on a fresh hold and compares the whole sequence of
 * values it told. Fake timers make the idle time pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createPickHold } from './pick-hold.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

type Hold = ReturnType<typeof createPickHold>
/**
 * The first position is just remembered, since there is nothing yet to compare it with.
 */
const enter = (hold: Hold) => hold.move(10, 10)
/**
 * Four pixels to the right of `enter`, which is past the threshold of 2.
 */
const look = (hold: Hold) => hold.move(14, 10)

// In "one move after another", 3000 ms pass in all but just 1500 since the last move, so the idle
// timer, set anew, never fires.
test.each<[string, (hold: Hold) => void, boolean[]]>([
  ['a card that comes up under the pointer', enter, []],
  ['a resting hand', (hold) => [enter(hold), hold.move(11, 11)], []],
  ['a real move', (hold) => [enter(hold), look(hold)], [true]],
  ['2 s without a move', (hold) => [enter(hold), look(hold), vi.advanceTimersByTime(2000)], [true, false]],
  [
    'one move after another',
    (hold) => [enter(hold), look(hold), vi.advanceTimersByTime(1500), hold.move(20, 20), vi.advanceTimersByTime(1500)],
    [true],
  ],
  ['leaving the card', (hold) => [enter(hold), look(hold), hold.leave()], [true, false]],
  [
    'an asset shown large',
    (hold) => [enter(hold), look(hold), hold.zoom(true), hold.leave(), vi.advanceTimersByTime(9000)],
    [true],
  ],
  ['an asset that is closed again', (hold) => [hold.zoom(true), hold.zoom(false)], [true, false]],
])('%s', (_, act, told) => {
  const tell = vi.fn()
  act(createPickHold(tell))
  expect(tell.mock.calls.flat()).toEqual(told)
})
