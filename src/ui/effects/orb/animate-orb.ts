/*
 * Resolves a state and a size to a painter with its profile, and repaints the whole canvas for a
 * given time. A draw hands the painter just the size, the time and the profile, so nothing is
 * carried over from the frame before. One loop repeats the draws, and the intersection observer
 * and the page's visibility switch it through the same check.
 */
import { createFrameLoop } from '../frame-loop.ts'
import { paintFrame, type Tint } from './frame.ts'
import { frameGlobe, frameRubik, frameWave } from './grid-painters.ts'
import { frameMorph } from './morph-painter.ts'
import { type OrbSize, resolvePreset } from './presets.ts'
import { type OrbMode, type Painter, scaleCounts, scaleRadii } from './profiles.ts'
import type { OrbState } from './states.ts'
import { frameBraid, frameOrbits, frameRibbon } from './strand-painters.ts'
import { frameWeb } from './web-painter.ts'

export const MODE_FRAMES: Record<OrbMode, Painter> = {
  orbits: frameOrbits,
  globe: frameGlobe,
  rubik: frameRubik,
  wave: frameWave,
  web: frameWeb,
  braid: frameBraid,
  ribbon: frameRibbon,
  ring: frameRibbon,
  morph: frameMorph,
}

const FRAME_MS = 32
const STILL_ORB_TIME = 0.6

interface OrbLook {
  state: OrbState
  size: OrbSize
  dark: boolean
  isStill: boolean
  dots: number
  dotSize: number
  tint?: Tint
}

/** Draws an orb on the canvas, and keeps it moving while it can be seen. Returns the function that stops it. */
export function animateOrb(canvas: HTMLCanvasElement, { state, size, dark, isStill, dots, dotSize, tint }: OrbLook) {
  // Above a ratio of 2 the canvas gains no more pixels: at 3, an orb of 64 px is still drawn at
  // 128.
  const ratio = Math.min(2, devicePixelRatio || 1)
  canvas.width = canvas.height = Math.round(size * ratio)
  const ctx = canvas.getContext('2d')
  if (!ctx) return undefined

  const { mode, speed, opts } = resolvePreset(state, size)
  const profile = scaleRadii(scaleCounts(opts, Math.max(0.1, dots)), Math.max(0.1, dotSize))
  const draw = (t: number) => {
    // Replaces the transform instead of multiplying it, so that repeated draws do not scale up.
    // Painters can then work in CSS pixels.
    ctx.setTransform(ratio, 0, 0, ratio, 0, 0)
    ctx.clearRect(0, 0, size, size)
    paintFrame(ctx, MODE_FRAMES[mode](size, t, profile), dark, tint)
  }
  // Returns before any loop, observer or listener exists, so there is nothing to stop.
  if (isStill) return void draw(STILL_ORB_TIME)

  // By the page's clock, so that an orb which is set up again goes on without a jump.
  const drawNow = () => draw((performance.now() / 1000) * speed)
  drawNow()

  const loop = createFrameLoop(FRAME_MS, drawNow)
  let isOnScreen = true
  const startOrStop = () => (isOnScreen && !document.hidden ? loop.start() : loop.stop())
  const observer = new IntersectionObserver((entries) => {
    // One callback can bring several changes, of which the last is the newest.
    isOnScreen = entries.at(-1)?.isIntersecting ?? isOnScreen
    startOrStop()
  })
  observer.observe(canvas)
  document.addEventListener('visibilitychange', startOrStop)

  return () => {
    loop.stop()
    observer.disconnect()
    document.removeEventListener('visibilitychange', startOrStop)
  }
}
