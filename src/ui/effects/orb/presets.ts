/*
 * Turns a state and a canvas size into the speed and painter options that an orb is drawn with.
 * The state picks a mode, the mode and size pick a row of factors, and those factors are applied
 * to the mode's base profile. Results stay in a module-wide map, so the arithmetic runs once for
 * each pair that is asked for.
 */
import { BASE_PROFILES, type OrbMode, type OrbProfile, scaleCounts, scaleRadii } from './profiles.ts'
import type { OrbState } from './states.ts'

export type OrbSize = 64 | 32 | 20

/**
 * The `Record` type makes a state without a mode a compile error, so the lookup below needs no
 * fallback.
 */
const STATE_TO_MODE: Record<OrbState, OrbMode> = {
  working: 'orbits',
  searching: 'globe',
  solving: 'rubik',
  listening: 'wave',
  connecting: 'web',
  weaving: 'braid',
  composing: 'ribbon',
  breathing: 'ring',
  shaping: 'morph',
}

interface OrbPreset {
  /** Orb seconds per second. */
  speed: number
  /** Factor of the dot counts. */
  count: number
  /** Factor of the dot radii. */
  size: number
  /**
   * Laid over the scaled profile last, so these values are final: neither `count` nor `size`
   * multiplies them.
   */
  extra?: OrbProfile
}

/** A smaller orb has fewer and relatively larger dots. */
const PRESETS: Record<OrbMode, Record<OrbSize, OrbPreset>> = {
  orbits: {
    64: { speed: 1.885, count: 1, size: 1 },
    32: { speed: 2.9072, count: 0.4251, size: 1.6849 },
    20: { speed: 3.9, count: 0.238, size: 2.4 },
  },
  globe: {
    64: { speed: 2.015, count: 0.42, size: 1.15, extra: { scanMul: 4.08, dimBase: 0.45 } },
    32: { speed: 2.3803, count: 0.1839, size: 1.4769, extra: { scanMul: 4.2301, dimBase: 0.45 } },
    20: { speed: 2.665, count: 0.105, size: 1.75, extra: { scanMul: 4.335, dimBase: 0.45 } },
  },
  rubik: {
    64: { speed: 1.82, count: 0.35, size: 1.05 },
    32: { speed: 1.8964, count: 0.1537, size: 1.4951 },
    20: { speed: 1.95, count: 0.088, size: 1.9 },
  },
  wave: {
    64: { speed: 4.388, count: 0.341, size: 1 },
    32: { speed: 4.1512, count: 0.169, size: 1.3232 },
    20: { speed: 3.998, count: 0.105, size: 1.6 },
  },
  web: {
    64: { speed: 3.315, count: 1.35, size: 0.95 },
    32: { speed: 5.0104, count: 0.4942, size: 1.2571 },
    20: { speed: 6.63, count: 0.25, size: 1.52 },
  },
  braid: {
    64: { speed: 1.625, count: 0.5, size: 1 },
    32: { speed: 2.2234, count: 0.2056, size: 1.2011 },
    20: { speed: 2.75, count: 0.1125, size: 1.36 },
  },
  ribbon: {
    64: { speed: 2.34, count: 0.25, size: 0.85, extra: { spin: 0, bandMul: 3.9, wobMul: 1 } },
    32: { speed: 2.7776, count: 0.0969, size: 0.9766, extra: { spin: 0, bandMul: 4.49, wobMul: 1 } },
    20: { speed: 3.12, count: 0.051, size: 1.073, extra: { spin: 0, bandMul: 4.94, wobMul: 1 } },
  },
  ring: {
    64: { speed: 3.24, count: 0.25, size: 0.956, extra: { spin: 0, bandMul: 3.627, wobMul: 0.368 } },
    32: { speed: 3.5517, count: 0.0678, size: 1.31, extra: { spin: 0, bandMul: 3.8265, wobMul: 0.4751 } },
    20: { speed: 3.78, count: 0.028, size: 1.622, extra: { spin: 0, bandMul: 3.968, wobMul: 0.565 } },
  },
  morph: {
    64: { speed: 2.405, count: 0.702, size: 0.395, extra: { spread: 1.45 } },
    32: { speed: 2.2057, count: 0.5937, size: 0.6916, extra: { spread: 1.45 } },
    20: { speed: 2.08, count: 0.53, size: 1.011, extra: { spread: 1.45 } },
  },
}

interface ResolvedPreset {
  mode: OrbMode
  speed: number
  /**
   * Read-only because callers with the same state and size hold one object, and a write would
   * reach the other orbs.
   */
  opts: Readonly<OrbProfile>
}

const cache = new Map<string, ResolvedPreset>()

/** The result is shared by all orbs of this state and size. */
export function resolvePreset(state: OrbState, size: OrbSize): ResolvedPreset {
  const key = `${state}-${size}`
  const cached = cache.get(key)
  if (cached) return cached

  const mode = STATE_TO_MODE[state]
  const preset = PRESETS[mode][size]
  // For orbits at 32, `orbitN` becomes round(12 × 0.4251) = 5 and `partR` grows from 1.2 to about
  // 2.02. Paired grid counts take the square root of the factor instead: globe at 20 gets round(17
  // × √0.105) = 6 `latRings`.
  const scaled = scaleRadii(scaleCounts(BASE_PROFILES[mode], preset.count), preset.size)
  const resolved = { mode, speed: preset.speed, opts: { ...scaled, ...preset.extra } }
  cache.set(key, resolved)
  return resolved
}
