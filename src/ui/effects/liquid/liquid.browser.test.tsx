/*
 * Runs the liquid group in a real browser, with animation frames advanced by hand so that a blob
 * can be examined in the middle of its motion. The helpers read the drawn SVG back from the page
 * instead of asking the engine. The last test covers the named transitions and needs the browser
 * only to judge their easing.
 */
import { StrictMode } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { holdFrames } from '../frames-fixture.ts'
import { offsetTo } from './geometry.ts'
import { Liquid } from './liquid.tsx'
import { resolveTransition } from './transitions.ts'

/**
 * Strict mode runs the effects of a mount twice, so the engine is also disposed and set up again.
 * The outer scale imitates a menu that is opening.
 */
const Slider = ({ left, scale = 1 }: { left: number; scale?: number }) => (
  <StrictMode>
    <div style={{ scale: `${scale}` }}>
      <Liquid style={{ width: 300, height: 24 }} shadow="0 0 0 1px black">
        <Liquid.Item move={{ stretch: 0.6, trail: 0.35 }}>
          <div id="thumb" style={{ position: 'absolute', left, width: 24, height: 24, borderRadius: '50%' }} />
        </Liquid.Item>
      </Liquid>
    </div>
  </StrictMode>
)

const thumb = () => document.getElementById('thumb') as HTMLElement
const blob = () => document.querySelector('rect') as SVGRectElement
const trail = () => [...document.querySelectorAll('circle')].map(({ r }) => r.baseVal.value)
/**
 * Positive while the blob is to the left of its target; both are measured on screen, after
 * transforms.
 */
const lag = () => thumb().getBoundingClientRect().left - blob().getBoundingClientRect().left

test('a blob follows its target with a stretch and a trail, and then the engine sleeps', async () => {
  const frames = holdFrames()
  const { rerender, unmount } = await render(<Slider left={10} />)
  // Half of the 24px thumb. It has to be polled for, as the goo layer loads lazily and the blob is
  // first drawn without a radius.
  await expect.poll(() => blob()?.getAttribute('rx')).toBe('12')
  expect(lag()).toBeCloseTo(0)

  await rerender(<Slider left={250} />)
  frames.run(5)
  // The tuning 0.6 maps to a largest stretch of 0.3, reached at 500 pixels per second. Across,
  // that gives 1 / (1 + 0.65 × 0.3) = 0.837.
  expect(blob().style.transform).toContain('scale(1.3, 0.837)')
  expect(trail().filter((radius) => radius > 0)).toHaveLength(3)

  // A new tuning record with the same values must not put the blob to rest.
  await rerender(<Slider left={250} />)
  expect(lag()).toBeGreaterThan(20)

  // Each batch leaves the mutation observer time to report the engine's own writes.
  const runFrames = () => {
    frames.run(20)
    return frames.pending()
  }
  await expect.poll(runFrames).toBe(0)
  // Lets waiting mutation callbacks run first, so that a frame they ask for would be counted
  // below.
  await Promise.resolve()
  expect([frames.pending(), lag(), trail()]).toEqual([0, expect.closeTo(0, 1), [0, 0, 0]])

  // At rest a look at the blob writes nothing, so that the browser has nothing to draw.
  const writes = new MutationObserver(() => {})
  // The records are taken below without an await in between; otherwise they would go to the empty
  // callback and the list would be empty regardless.
  writes.observe(blob(), { attributes: true })
  window.dispatchEvent(new Event('scroll'))
  frames.run(3)
  expect(writes.takeRecords()).toEqual([])
  await expect.poll(runFrames).toBe(0)

  await rerender(<Slider left={10} />)
  // Unmounting in the middle of a motion must also cancel the frame that is already requested.
  await expect.poll(frames.pending).toBe(1)
  await unmount()
  expect(frames.pending()).toBe(0)
})

// Layout offsets ignore the scale, so the offset stays 250 although the thumb appears only 200px
// from the edge.
test('in a menu that is still growing, the blob starts on its target', async () => {
  holdFrames()
  await render(<Slider left={250} scale={0.8} />)
  await expect.poll(() => blob()?.getAttribute('rx')).not.toBeFalsy()
  expect(lag()).toBeCloseTo(0, 1)
  expect(offsetTo(thumb(), document.querySelector('svg')?.parentElement as Element)).toEqual({ x: 250, y: 0 })
})

test.each([
  ['smooth', false],
  ['bouncy', true],
] as const)('the spring "%s" becomes an easing that the browser takes', (name, overshoots) => {
  const { duration, easing } = resolveTransition(name)
  expect(CSS.supports('transition-timing-function', easing)).toBe(true)
  // Looks for a listed value from 1.1 up to below 2, which means that the easing runs past its
  // end.
  expect(/ 1\.[1-9]/.test(easing)).toBe(overshoots)
  expect(duration).toSatisfy((ms) => ms > 300 && ms < 1000)
  expect(resolveTransition(name, true).duration).toBe(0)
})
