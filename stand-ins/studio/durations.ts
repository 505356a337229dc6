/**
 * How long the real Studio takes for what it does by itself. Tests play it 20 times as fast; with
 * STAND_IN_STUDIO_SPEED=1 everything takes as long as there.
 */
const SPEED = Number(process.env.STAND_IN_STUDIO_SPEED ?? 20)

const seconds = (real: number) => (real * 1000) / SPEED

export const DURATIONS_MS = {
  /** From a start or stop until Studio reports another mode. */
  modeChange: seconds(1),
  /** The window is missing from the list for this long after a start. */
  absence: seconds(2.5),
  /** From the game's server to its client, and from there to the first character with its screens. */
  client: seconds(2),
  character: seconds(1.5),
  /** Each start and stop is refused for this long after a start. */
  start: seconds(5),
  /** No call is taken for this long after the game or another program's connection has ended. */
  gap: seconds(1.5),
  /** script_read gives the former text for this long after an edit. */
  staleText: seconds(0.7),
}
