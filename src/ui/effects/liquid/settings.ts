import { clamp } from '../../../shared/numbers.ts'

/** How a blob chases its target. Stiffness is per second squared, damping per second. */
export const MOVE_DEFAULTS = {
  stiffness: 380,
  damping: 18,
  /** The largest stretch along the motion, as a fraction. */
  stretch: 0.18,
  /** The trail's radius, relative to half the blob's extent across its motion. */
  tail: 0.46,
  /** How far the trail may lag. */
  force: 0.5,
  bend: 0,
  bendX: 0,
}

export type MoveSettings = typeof MOVE_DEFAULTS

/** Each from 0 to 1. */
export interface MoveTuning {
  springiness?: number
  wobble?: number
  stretch?: number
  trail?: number
}

const zeta = (wobble: number) => Math.max(0.12, 1 - 1.1 * clamp(wobble))

/** Springiness changes only the spring's frequency, and wobble only its damping ratio. */
export function mapMove({ springiness = 0.5, wobble = 0.5, stretch = 0.36, trail = 0.575 }: MoveTuning = {}) {
  const gain = 10 ** (clamp(springiness) - 0.5)
  return {
    stiffness: MOVE_DEFAULTS.stiffness * gain,
    damping: (MOVE_DEFAULTS.damping * Math.sqrt(gain) * zeta(wobble)) / zeta(0.5),
    stretch: 0.5 * clamp(stretch),
    tail: 0.8 * clamp(trail),
  }
}

// The engine has no "evolve" and "melt" items so far. Their tunings below are only listed in the gallery.

/** For a silhouette that follows its item's size and corners. Times are in milliseconds, lengths in pixels. */
export const EVOLVE_DEFAULTS = {
  massStiffness: 320,
  massDamping: 17,
  sizeStiffness: 170,
  sizeDamping: 11.5,
  radiusStiffness: 900,
  radiusDamping: 60,
  contentBlur: 7,
  roundness: 1,
  cornerDuration: 460,
  cornerDelay: 0,
  cornerEase: 'cubic-bezier(0.3, 1.05, 0.4, 1)',
  anticipation: 90,
  travel: 32,
}

/** How long the corners swell when the size changes, in milliseconds. */
export const cornerTotalOf = ({ cornerDelay, cornerDuration }: { cornerDelay: number; cornerDuration: number }) =>
  Math.max(0, cornerDelay) + Math.max(1, cornerDuration)

/** For two images that melt into each other as they come close. */
export const IMAGE_MELT_DEFAULTS = {
  blur: 7,
  contrast: 40,
  reach: 0.8,
  fade: 17,
  warp: 0,
  mix: 1,
  mixBlur: 8,
  gravity: 1.9,
  waviness: 12,
}

export const MELT_LAYERS = 3
