// The figures that are a globe of latitude rings.
import { TAU, times } from '../numbers.ts'
import { applyMoves, makeMoves, solveCycle } from './cube-moves.ts'
import { finalizeFrame, radiusScale } from './frame.ts'
import { BASE_PROFILES, type Painter } from './profiles.ts'
import { angleDelta, camera, type Point, scale } from './space.ts'

/** From the south pole to the north pole, each of which has one dot. */
const latitudeGrid = (steps: number, lonDensity: number) =>
  times(steps + 1, (ring) => {
    const lat = Math.PI * (ring / steps - 0.5)
    const count = Math.max(1, Math.round(Math.abs(Math.cos(lat)) * lonDensity))
    return times(count, (j) => {
      const lon = (TAU * j) / count
      const point: Point = [Math.cos(lat) * Math.cos(lon), Math.sin(lat), Math.cos(lat) * Math.sin(lon)]
      return { ring, lon, point }
    })
  }).flat()

/** Dimmed dots, swept by a meridian of larger and brighter ones. */
export const frameGlobe: Painter = (size, t, opts) => {
  const p = { scanMul: 1, dimBase: 1, ...BASE_PROFILES.globe, ...opts }
  const rs = radiusScale(size, p.rsPow)
  const yaw = 0.5 * t
  const see = camera(size, 0.82, yaw, 0.4 + 0.06 * Math.sin(0.35 * t))
  const scan = t * (0.5 + 1.2 * p.scanMul)

  const dots = latitudeGrid(p.latRings, p.lonDensity).map(({ lon, point }) => {
    const { x, y, z, depth } = see(point)
    const boost = Math.exp(-(angleDelta(lon + yaw, scan) ** 2) / 0.18) * Math.max(0, z)
    const r = (p.rBase + p.rDepth * depth + p.rBoost * boost) * rs
    return { x, y, z, r, white: p.inkFar - p.inkSpan * depth, a: p.dimBase + (1 - p.dimBase) * Math.min(1, boost) }
  })
  return finalizeFrame(dots, [], p.rMin)
}

/** Four slabs on each axis, which turn one after another and then back. */
export const frameRubik: Painter = (size, t, opts) => {
  const p = { ...BASE_PROFILES.rubik, ...opts }
  const rs = radiusScale(size, p.rsPow)
  const see = camera(size, 0.82, 0.55 * t, 0.35 + 0.1 * Math.sin(0.9 * t))
  const moves = makeMoves(p.moveCount)
  const state = solveCycle(t, p.moveCount, 0.42, 1.2)

  const dots = latitudeGrid(p.latRings, p.lonDensity).map((dot) => {
    const { point, inActive } = applyMoves(dot.point, moves, state)
    const { x, y, z, depth } = see(point)
    const r = (p.rBase + p.rDepth * depth + (inActive ? p.rActive : 0)) * rs
    return { x, y, z, r, white: p.inkFar - p.inkSpan * depth - (inActive ? 0.14 : 0) }
  })
  return finalizeFrame(dots, [], p.rMin)
}

/** Rings that swell and shrink in two waves, which run in opposite directions. */
export const frameWave: Painter = (size, t, opts) => {
  const p = { ...BASE_PROFILES.wave, ...opts }
  const rs = radiusScale(size, p.rsPow)
  const see = camera(size, 0.874, 0.18 * t, 0.38)

  const dots = latitudeGrid(p.rings, p.lonDensity).map(({ ring, point }) => {
    const wave = 0.62 * Math.sin(2.1 * t - 0.52 * ring) + 0.38 * Math.sin(1.27 * t + 0.83 * ring)
    const crest = Math.max(0, wave)
    const { x, y, z, depth } = see(scale(point, 0.88 + 0.105 * wave))
    const r = (p.rBase + p.rDepth * depth) * (1 + 0.4 * crest) * rs
    return { x, y, z, r, white: 0.66 - 0.56 * depth - 0.1 * crest }
  })
  return finalizeFrame(dots, [], p.rMin)
}
