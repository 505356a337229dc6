// The steps at a pace slow enough for a recorder that captures the page frame by frame.
import type { DemoHarness } from './harness.ts'
import { creationOf, type NewScript, type ReviewedChange, type ScriptChange } from './sources.ts'
import { applyChange, reviewChange, scaled, streamBlock, tool } from './steps.ts'

/**
 * Multiplies waits: the default pause of 480 ms becomes 2,400 ms, or 1,200 ms on a harness already
 * scaled by 0.5.
 */
const CONTENT_PACE = 5
const WORDS_PER_CHUNK = 4
const PAUSE_MS = 480

/**
 * The helpers below apply this themselves, so hand them a harness that is not yet paced; pacing
 * twice would stretch waits 25 times.
 */
export const paced = (harness: DemoHarness) => scaled(harness, CONTENT_PACE)

export const pacedSleep = (harness: DemoHarness, ms: number) => paced(harness).sleep(ms)

export const streamThinking = (harness: DemoHarness, text: string) =>
  streamBlock(paced(harness), 'thinking', text, 100, WORDS_PER_CHUNK)

export const streamText = (harness: DemoHarness, text: string) =>
  streamBlock(paced(harness), 'text', text, 85, WORDS_PER_CHUNK)

export const toolStep = (
  harness: DemoHarness,
  name: string,
  input: object,
  resultMs: number,
  preview: string,
  pauseAfterMs = PAUSE_MS,
) => tool(paced(harness), name, input, resultMs, preview, pauseAfterMs)

export const createScriptStep = (harness: DemoHarness, script: NewScript) =>
  applyChange(paced(harness), creationOf(script), 850, PAUSE_MS)

export const autoEditStep = (harness: DemoHarness, change: ScriptChange, resultMs = 800) =>
  applyChange(paced(harness), change, resultMs, PAUSE_MS)

export async function reviewedEditStep(harness: DemoHarness, change: ReviewedChange) {
  // The review runs on the harness as given, and only the pause after it is stretched, from 450 to
  // 2,250 ms.
  await reviewChange(harness, change)
  await pacedSleep(harness, 450)
}
