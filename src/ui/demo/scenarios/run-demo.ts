/*
 * Turns any message into a scripted run. The run starts first, then a harness is built over it
 * that numbers tool calls, scales waits and asks for reviews, and the chosen scenario sends its
 * events through that harness. Playing is not awaited, so the caller has the run id before the
 * scenario begins.
 */
import type { RunRequest } from '../../../shared/agent-events.ts'
import type { DemoSettings } from '../address.ts'
import type { Runs } from '../runs.ts'
import { createStage } from '../scripts/stage.ts'
import type { DemoHarness } from './harness.ts'

const START_DELAY_MS = 300

/** Each demonstration loads when it is first played. */
async function runDemoScenario({ demoScenarioName, LAUNCH_LIVE }: DemoSettings, harness: DemoHarness): Promise<void> {
  switch (demoScenarioName) {
    case 'tycoon':
      return (await import('./built-in/tycoon.ts')).runTycoon(harness)
    case 'fix':
      return (await import('./built-in/repairs.ts')).runFix(harness)
    case 'review':
      return (await import('./built-in/repairs.ts')).runReview(harness)
    case 'subagents':
      return (await import('./built-in/subagents.ts')).runSubagents(harness)
    case 'launch':
      return (await import('./launch/launch.ts')).runLaunch(harness, { LAUNCH_LIVE })
    case 'shopbug':
      return (await import('./shopbug/shopbug.ts')).runShopbug(harness)
    case 'arena':
      return (await import('./arena/arena.ts')).runArena(harness)
    case 'launch6':
      return (await import('./launch6/launch6.ts')).runLaunch6(harness)
  }
}

/** Answers any message with the demonstration that the page's address names. */
export function runDemo(settings: DemoSettings, runs: Runs, { chatId, runId = `run-${Date.now()}` }: RunRequest) {
  const run = runs.start(runId, chatId, { isDemonstration: true })
  const { begin, end } = createStage(run, { slow: 1, sessionId: `mock-session-${runId}` })
  let counter = 0

  const harness: DemoHarness = {
    emit: run.send,
    nextToolUseId: () => `mock-call-${runId}-${++counter}`,
    // Even a wait of no length yields to the event loop.
    sleep: (ms) => run.wait(Math.max(1, ms * settings.demoPace)),
    async requestEditReview(review, toolUseId) {
      // A review uses up a number too, so ids stay unique but not consecutive: when call 3 asks
      // for a review, the next call is 5.
      counter++
      return (await run.ask(toolUseId, review)).isApproved
    },
    setPlanMode: run.setPlanMode,
  }

  async function play() {
    // Waits on the run itself, so `demoPace` does not stretch this delay.
    await run.wait(START_DELAY_MS)
    begin()
    await runDemoScenario(settings, harness)
    // A scenario that returns early, as after a rejected edit, still gets here, so its run closes
    // as done.
    end({ input: 5200, output: 240, dollars: 0.0026, turns: 6, durationMs: 12_000 })
  }
  // A failed import lands here as well. `end` is then skipped, and this error closes the run.
  play().catch((cause) => {
    console.warn('[demo] demonstration failed', { demo: settings.demoScenarioName, cause })
    run.send({ type: 'error', message: 'This demonstration could not be played. Reload the page and try again.' })
  })
  return { runId }
}
