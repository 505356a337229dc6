// An outside screen recorder films the demonstrations. It meets the page only in these window properties, and the
// page never waits for it.
import type { DemoHarness } from './harness.ts'

/** Created and owned by the recorder. */
export interface FilmRecorder {
  /** Set when a stretch on camera starts. The page never clears it. */
  ready?: boolean
  /** Set when a stretch on camera ends. The page never clears it. */
  endFlag?: boolean
  marks?: string[]
  /** Factor on every wait off camera. */
  offScale?: number | null
}

declare global {
  /** The length of the latest long pause, written when it starts. */
  var __demoBigPauseMs: number | undefined
  /** The length of a stretch that the "arena" film leaves out, written when it starts. */
  var __arenaCut: number | undefined
  var __film: FilmRecorder | undefined
}

const UNRECORDED_WAIT_MS = 200

export function bigPause(harness: DemoHarness, ms: number) {
  globalThis.__demoBigPauseMs = ms
  return harness.sleep(ms)
}

export function announceCut(ms: number) {
  globalThis.__arenaCut = ms
}

/** Reads `__film` at every call: the recorder may come or go while the film plays. */
export const film = {
  start() {
    if (globalThis.__film) globalThis.__film.ready = true
  },
  end() {
    if (globalThis.__film) globalThis.__film.endFlag = true
  },
  mark(name: string) {
    globalThis.__film?.marks?.push(name)
  },
}

/** A wait off camera. Without a recorder it is cut short. */
export function off(harness: DemoHarness, ms: number) {
  const recorder = globalThis.__film
  return harness.sleep(recorder ? ms * (recorder.offScale ?? 1) : Math.min(ms, UNRECORDED_WAIT_MS))
}
