import type { OrbFrame } from './frame.ts'

const SIZING = { rsPow: 0.6, rMin: 0.3 }
const BAND = { lanes: 5, segs: 88, rBase: 1.1, rDepth: 1.7, ...SIZING }
const GRID = { rBase: 0.6, rDepth: 1.7, ...SIZING }
const GRID_INK = { inkFar: 0.62, inkSpan: 0.54 }

/** What each painter reads, before it is fitted to a size. */
export const BASE_PROFILES = {
  globe: { latRings: 17, lonDensity: 44, rBoost: 1, ...GRID, ...GRID_INK },
  orbits: { orbitN: 12, ghostN: 40, ghostR: 0.9, ghostA: 0.5, particles: 3, partR: 1.2, partRDepth: 1.6, ...SIZING },
  rubik: { latRings: 15, lonDensity: 40, moveCount: 14, rActive: 0.3, ...GRID, ...GRID_INK },
  wave: { rings: 15, lonDensity: 40, ...GRID },
  web: { nodeN: 30, thr: 0.72, signals: 5, nodeR: 1.4, nodeRDepth: 1.8, lineW: 0.8, ...SIZING },
  braid: { strandN: 52, turns: 3, ghostN: 150, rBase: 1.2, rDepth: 1.8, ...SIZING },
  ribbon: { ghostN: 150, ...BAND },
  ring: { ghostN: 0, faceOn: 1, ...BAND },
  morph: { rDot: 0.021, iconD: 1, rMin: 0.25 },
}

export type OrbMode = keyof typeof BASE_PROFILES

type BaseKey = { [Mode in OrbMode]: keyof (typeof BASE_PROFILES)[Mode] }[OrbMode]
/** Factors that count as 1 when absent. */
type ExtraKey = 'scanMul' | 'dimBase' | 'spin' | 'bandMul' | 'wobMul' | 'spread' | 'rSizeMul'
type ProfileKey = BaseKey | ExtraKey | 'shape'

export type OrbProfile = Partial<Record<ProfileKey, number>>

/** Pure: the same canvas size, orb time and profile give the same frame. */
export type Painter = (size: number, t: number, opts: OrbProfile) => OrbFrame

const RADIUS_KEYS: ProfileKey[] = [
  'rBase',
  'rDepth',
  'rActive',
  'rDot',
  'ghostR',
  'partR',
  'partRDepth',
  'nodeR',
  'nodeRDepth',
]
/** Each pair spans one grid of dots. */
const COUNT_PAIRS: ProfileKey[][] = [
  ['latRings', 'lonDensity'],
  ['rings', 'lonDensity'],
  ['lanes', 'segs'],
]
const COUNT_KEYS: ProfileKey[] = ['orbitN', 'ghostN', 'nodeN', 'strandN', 'signals']
const ICON_DENSITY_KEYS: ProfileKey[] = ['iconD']

/** Those of the keys that the profile has, each with its changed value. */
const changed = (opts: OrbProfile, keys: ProfileKey[], change: (value: number) => number): OrbProfile =>
  Object.fromEntries(keys.flatMap((key) => (opts[key] === undefined ? [] : [[key, change(opts[key])]])))

export const scaleRadii = (opts: OrbProfile, scale: number): OrbProfile => ({
  ...opts,
  ...changed(opts, RADIUS_KEYS, (radius) => radius * scale),
  rSizeMul: (opts.rSizeMul ?? 1) * scale,
})

/** A copy with about `scale` times as many dots. A count stays a whole number of at least 1, unless it is 0. */
export function scaleCounts(opts: OrbProfile, scale: number): OrbProfile {
  const by = (factor: number) => (count: number) => count && Math.max(1, Math.round(count * factor))
  return {
    ...opts,
    ...changed(opts, COUNT_PAIRS.flat(), by(Math.sqrt(scale))),
    ...changed(opts, COUNT_KEYS, by(scale)),
    ...changed(opts, ICON_DENSITY_KEYS, (density) => density * scale),
  }
}
