/*
 * Mounts real orbs in a browser and judges them by their pixels, their pending frames and the
 * labels of their canvases. Frames and timeouts are held by the tests, so that a loop or a
 * cross-fade moves on only when told to. Theme and intersection changes arrive later than the
 * action that causes them, and are therefore polled for.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { holdFrames, preferReducedMotion } from '../frames-fixture.ts'
import { AgentWorkingOrb } from './agent-working-orb.tsx'
import { ORB_SWAP_MS } from './states.ts'
import { ThinkingOrb } from './thinking-orb.tsx'

const canvas = () => document.querySelector('canvas') as HTMLCanvasElement

/** The grey level of the most opaque pixel; undefined while nothing is drawn. */
function ink(): number | undefined {
  const { width, height } = canvas()
  const pixels = canvas().getContext('2d')?.getImageData(0, 0, width, height).data ?? []
  // Pixels are four bytes with alpha last, so the byte before the match is blue, which equals red
  // and green in untinted ink. The search stops at the first alpha above 240. Without a match it
  // gives -1, and the read at -2 is undefined.
  const opaque = pixels.findIndex((value, at) => at % 4 === 3 && value > 240)
  return pixels[opaque - 1]
}

test('the ink follows the nearest theme, also when that changes', async () => {
  const orbIn = (className: string) => (
    <div data-theme="light">
      <div className={className}>
        <ThinkingOrb state="shaping" dotSize={3} />
      </div>
    </div>
  )
  const { rerender } = await render(orbIn(''))
  await expect.poll(ink).toBeLessThan(50)
  await rerender(orbIn('dark'))
  await expect.poll(ink).toBeGreaterThan(200)
})

test('an orb asks for frames only while it can be seen, and stands still under reduced motion', async () => {
  const frames = holdFrames()
  const draws = vi.spyOn(CanvasRenderingContext2D.prototype, 'clearRect')
  onTestFinished(() => draws.mockRestore())
  await render(<ThinkingOrb state="shaping" dotSize={3} />)
  await expect.poll(frames.pending).toBe(1)
  // Forgets the draws made during setup. Each draw clears the canvas once, so 60 frames with 30
  // calls mean that every other frame is drawn.
  draws.mockClear()
  frames.run(60)
  expect(draws).toHaveBeenCalledTimes(30)

  const hidePage = (hidden: boolean) => {
    // Faking the property fires no event, so the event is sent by hand.
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  hidePage(true)
  expect(frames.pending()).toBe(0)
  hidePage(false)
  expect(frames.pending()).toBe(1)

  canvas().style.marginTop = '300vh'
  await expect.poll(frames.pending).toBe(0)
  // A visible page must not restart an orb that is scrolled out of view, as both conditions have
  // to hold.
  hidePage(false)
  expect(frames.pending()).toBe(0)
  canvas().style.marginTop = ''
  await expect.poll(frames.pending).toBe(1)

  await preferReducedMotion()
  await expect.poll(frames.pending).toBe(0)
  expect(ink()).toBeDefined()
})

test('of the states asked for during a fade, only the last is shown next', async () => {
  // Just the timeouts are faked, so that other waiting still runs in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const shown = () => [...document.querySelectorAll('canvas')].map((one) => `${one.dataset.phase} ${one.ariaLabel}`)
  async function endFade() {
    vi.advanceTimersByTime(ORB_SWAP_MS)
    await rerender(<AgentWorkingOrb state="weaving" />)
  }

  const { rerender } = await render(<AgentWorkingOrb state="working" />)
  // "searching" starts a fade at once. "solving" comes during that fade and is replaced by
  // "weaving" before the fade ends, so it is never shown.
  for (const state of ['searching', 'solving', 'weaving'] as const) await rerender(<AgentWorkingOrb state={state} />)
  expect(shown()).toEqual(['outgoing Working…', 'incoming Searching…'])
  await endFade()
  expect(shown()).toEqual(['outgoing Searching…', 'incoming Weaving…'])
  await endFade()
  expect(shown()).toEqual(['current Weaving…'])
})
