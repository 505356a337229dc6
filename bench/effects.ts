// What the glows and the orb cost in the built application. Without a graphics card the blur runs on the processor.
import { launchOrvane } from '../e2e/launch.ts'
import { median } from './compare.ts'

const SMOOTH_MS = 50
const IDLE_MS = 2000
/**
 * Has inline code, bold text and lists, so that the page has Markdown to format while it streams.
 */
const ANSWER = 'The door waits for `Touched` and opens at **once**. Then:\n\n- it closes\n\n'.repeat(70)

const { page, model, quit } = await launchOrvane()
const stop = page.getByRole('button', { name: 'Stop', exact: true })

/** The time between the frames of three seconds in which an answer streams. */
async function streamingFrames(): Promise<number[]> {
  // The run must still be going when the three seconds are over, because the Stop button is what
  // ends it below.
  model.script([{ text: ANSWER, pieceMs: 5, fault: 'stalls' }])
  await page.locator('textarea:visible').fill('Go on')
  await page.keyboard.press('Enter')
  // The clock waits for the first row of the chat and for the canvas, so the start of the run is
  // not among the frames.
  await page.locator('[role=log] li:visible').first().waitFor()
  await page.locator('canvas:visible').waitFor()
  // The code is a string because it runs in the page. Each step adds the frame's length to the
  // last time, which avoids a second look at the clock: from 1,000 a frame of 16 ms leads to
  // 1,016. The frame that crosses the three seconds is still counted.
  const frames = await page.evaluate<number[]>(`(async () => {
    const frames = []
    for (let last = performance.now(), end = last + 3000; last < end; last += frames.at(-1)) {
      await new Promise(requestAnimationFrame)
      frames.push(performance.now() - last)
    }
    return frames
  })()`)
  await stop.click()
  // The next measurement needs a page without a run, so this waits until the button is gone.
  await stop.waitFor({ state: 'hidden' })
  return frames
}

/**
 * Puts a counting function in place of the page's requestAnimationFrame for two seconds, then puts
 * the real one back. Callbacks still run, so a loop that asks again from its own callback counts
 * each time: about 120 on a screen of 60 frames a second. Animations that run in CSS alone do not
 * count.
 */
const framesAskedFor = () =>
  page.evaluate<number>(`(async () => {
    const request = requestAnimationFrame
    let asked = 0
    window.requestAnimationFrame = (callback) => (asked++, request(callback))
    await new Promise((done) => setTimeout(done, ${IDLE_MS}))
    window.requestAnimationFrame = request
    return asked
  })()`)

/**
 * Whatever is not a name or an aim goes to emulateMedia as it stands, so a new case may add other
 * media settings.
 */
const CASES = [
  { name: 'Dark theme', colorScheme: 'dark', reducedMotion: 'no-preference', idleAim: "the composer's glow breathes" },
  { name: 'Light theme', colorScheme: 'light', reducedMotion: 'no-preference', idleAim: 'aim: 0' },
  { name: 'Dark theme, reduced motion', colorScheme: 'dark', reducedMotion: 'reduce', idleAim: 'aim: 0' },
] as const

for (const { name, idleAim, ...media } of CASES) {
  await page.emulateMedia(media)
  // Loads the page afresh under the new settings, without the chat of the previous case on screen.
  await page.reload()
  const frames = await streamingFrames()
  const [longest, usual] = [Math.max(...frames).toFixed(0), median(frames).toFixed(0)]
  console.log(`${name}, streaming: the longest frame takes ${longest} ms (aim: at most ${SMOOTH_MS}), most ${usual} ms`)
  // Gives effects that fade out after the answer time to end, so that they are not taken for idle
  // work.
  await page.waitForTimeout(1500)
  console.log(`${name}, idle: ${await framesAskedFor()} frames asked for in ${IDLE_MS} ms (${idleAim})`)
}
await quit()
