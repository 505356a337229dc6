/*
 * Checks the glows in a real browser, since the assertions read computed styles of
 * pseudo-elements. The first test covers each size, palette and theme, the second follows the
 * composer's glow through theme, scrolling, focus and reduced motion, and the third works on the
 * pulse loop without React. The last two hold animation frames back, so they decide when time
 * passes and can count the frames requested.
 */
import '../../base/tokens.css'
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { holdFrames, preferReducedMotion } from '../frames-fixture.ts'
import { ComposerBorderBeam } from './beams.tsx'
import { BorderBeam } from './border-beam.tsx'
import { type ColorVariant, colorPalettes } from './palettes.ts'
import { type BeamSize, sizePresets } from './presets.ts'
import { registerPulseInstance } from './pulse-loop.ts'

const host = () => document.querySelector('[data-beam]') as HTMLElement
const layer = (pseudo: '::before' | '::after') => getComputedStyle(host(), pseudo)
const child = <textarea aria-label="Message" style={{ display: 'block', width: 880, height: 110 }} />

// The pulse loop rests in a window without focus, and the frame of a test may have none.
beforeEach(() => void window.dispatchEvent(new Event('focus')))

/**
 * Jumps fades to their end, so opacity can be read without waiting.
 */
function finishFade() {
  for (const animation of host().getAnimations()) {
    if ((animation as CSSAnimation).animationName.includes('fade')) animation.finish()
  }
}

// The browser drops a whole declaration for one malformed colour or unknown property in it.
test.each(Object.keys(sizePresets) as BeamSize[])('%s draws its three layers in every palette', async (size) => {
  const { rerender } = await render(<BorderBeam size={size}>{child}</BorderBeam>)
  await expect.poll(() => host().dataset.active).toBeDefined()
  for (const colorVariant of Object.keys(colorPalettes) as ColorVariant[]) {
    for (const theme of ['dark', 'light'] as const) {
      await rerender(<BorderBeam {...{ size, colorVariant, theme }}>{child}</BorderBeam>)
      finishFade()
      // The third layer is a real element, the last child of the host; the other two are its
      // pseudo-elements.
      const layers = [layer('::after'), layer('::before'), getComputedStyle(host().lastElementChild as Element)]
      for (const { backgroundImage, filter, opacity, display } of layers) {
        expect([backgroundImage, filter, display, Number(opacity) > 0], `${colorVariant}, ${theme}`).toEqual([
          expect.stringContaining('radial-gradient'),
          expect.stringContaining('saturate'),
          'block',
          true,
        ])
      }
      expect(layer('::after').maskComposite).toContain('exclude')
    }
  }
})

test("the composer's glow grows with it, and costs no frame where it is not seen", async () => {
  // Comes before the render, so no frame can be requested from the real browser function.
  const frames = holdFrames()
  const { rerender } = await render(<ComposerBorderBeam theme="light">{child}</ComposerBorderBeam>)
  // Compared at the end with the field then on the page: switching the glow must not mount the
  // child anew, or typed text and focus would be lost.
  const field = document.querySelector('textarea')

  await rerender(<ComposerBorderBeam theme="dark">{child}</ComposerBorderBeam>)
  await expect.poll(() => layer('::before').filter).toMatch(/^blur\(48\.8\d*px\) brightness\(1\.9\)/)
  finishFade()
  expect(layer('::after').opacity).toBe('0.94')
  const before = layer('::after').backgroundImage
  // Two frames make 33.3 ms, enough for one draw at thirty a second.
  frames.run(2)
  expect(layer('::after').backgroundImage).not.toBe(before)

  // Three viewport heights put the host beyond the observer's 256 px margin. The observer reports
  // later, hence the polling; the focus and blur checks below need none.
  host().style.marginTop = '300vh'
  await expect.poll(frames.pending).toBe(0)
  host().style.marginTop = ''
  await expect.poll(frames.pending).toBe(1)

  window.dispatchEvent(new Event('blur'))
  expect(frames.pending()).toBe(0)
  window.dispatchEvent(new Event('focus'))
  expect(frames.pending()).toBe(1)

  await rerender(<ComposerBorderBeam theme="light">{child}</ComposerBorderBeam>)
  expect(layer('::after').display).toBe('none')
  // The loop runs on during the fade, and leaves only once the `animationend` event has been
  // handled.
  finishFade()
  await expect.poll(frames.pending).toBe(0)

  await rerender(<ComposerBorderBeam theme="dark">{child}</ComposerBorderBeam>)
  await preferReducedMotion()
  await expect.poll(frames.pending).toBe(0)
  expect([layer('::before').opacity, layer('::after').opacity]).toEqual(['0', '0'])
  expect(document.querySelector('textarea')).toBe(field)
})

test('one loop writes the waves of all glows, thirty times a second, until the last has left', () => {
  const frames = holdFrames()
  const [one, other] = [document.createElement('div'), document.createElement('div')]
  const config = {
    oscillators: [
      { prop: '--size', a: 1, b: 2, period: 2, delay: 0, unit: '' as const },
      { prop: '--drift', a: -14, b: 12.6, period: 2, delay: 1.5, unit: 'px' as const },
    ],
    hue: { prop: '--hue', range: 360, period: 2, continuous: true },
  }
  const leaveOne = registerPulseInstance(one, config)
  const leaveOther = registerPulseInstance(other, { ...config, hue: { ...config.hue, range: 30, continuous: false } })
  // Two glows, yet a single request: the loop is shared.
  expect(frames.pending()).toBe(1)

  frames.run(1, 500)
  // At 531 ms only 31 ms have passed since the last draw, too few for thirty a second, so the
  // values below are still those of 500 ms.
  frames.run(1, 31)
  // A quarter of the 2 s period: `--size` is halfway from 1 to 2, and the continuous hue has
  // turned 360 / 4 = 90 degrees. The delay of 1.5 s puts `--drift` half a period away, at its far
  // end, 12.6.
  expect(one.style.cssText).toBe('--size: 1.5000; --drift: 12.60px; --hue: 90.00deg;')

  leaveOne()
  // Leaving twice must not count as two departures, or the loop would stop under the other glow.
  leaveOne()
  // 500 + 31 + 469 brings the clock to 1000 ms, half a period. The glow that left keeps its old
  // values, while the other reaches size 2, a drift halfway between -14 and 12.6, and the full 30
  // degrees of its swinging hue.
  frames.run(1, 469)
  expect(one.style.getPropertyValue('--size')).toBe('1.5000')
  expect(other.style.cssText).toBe('--size: 2.0000; --drift: -0.70px; --hue: 30.00deg;')
  leaveOther()
  expect(frames.pending()).toBe(0)
})
