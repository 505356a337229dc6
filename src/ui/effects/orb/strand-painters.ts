// The figures whose dots run along curves around the sphere.
import { frac, TAU, times } from '../numbers.ts'
import { finalizeFrame, type OrbDot, radiusScale } from './frame.ts'
import { BASE_PROFILES, type Painter } from './profiles.ts'
import { add, type Camera, camera, cross, fibDir, hashD, normalize, onCircle, type Point, scale } from './space.ts'

/** The faint sphere behind a figure. */
const ghostSphere = (count: number, see: Camera, rs: number): OrbDot[] =>
  times(count, (i) => {
    const { x, y, z, depth } = see(fibDir(i, count))
    return { x, y, z, r: 0.8 * rs, white: 0.78, a: 0.1 + 0.22 * depth }
  })

/** Three helical strands that flow from pole to pole. */
export const frameBraid: Painter = (size, t, opts) => {
  const p = { ...BASE_PROFILES.braid, ...opts }
  const rs = radiusScale(size, p.rsPow)
  const see = camera(size, 0.76, 0.4 * t, 0.3)

  const strand = (phase: number) =>
    times(p.strandN, (i) => {
      const height = (2 * frac(i / p.strandN + 0.045 * t) - 1) * 0.96
      const radius = Math.sqrt(1 - height * height)
      const angle = Math.PI * p.turns * height + phase
      const weave = 1 + 0.075 * Math.sin(2 * angle + 0.8 * t)
      const { x, y, z, depth } = see(scale([Math.cos(angle) * radius, height, Math.sin(angle) * radius], weave))
      const endFade = Math.min(1, (1 - Math.abs(height)) / 0.1)
      const r = (p.rBase + p.rDepth * depth) * rs
      return { x, y, z, r, white: 0.55 - 0.45 * depth, a: endFade * (0.45 + 0.55 * depth) }
    })
  const strands = times(3, (index) => strand((TAU * index) / 3))
  return finalizeFrame([...ghostSphere(p.ghostN, see, rs), ...strands.flat()], [], p.rMin)
}

const BAND_CAMERA_TILT = 0.3

/** A band of lanes that ripple sideways. With `faceOn` it is a ring that faces the viewer and ripples in and out. */
export const frameRibbon: Painter = (size, t, opts) => {
  const p = { spin: 1, bandMul: 1, wobMul: 1, ...BASE_PROFILES.ribbon, ...opts }
  const rs = radiusScale(size, p.rsPow)
  const see = camera(size, 0.78, 0.1 * p.spin * t, BAND_CAMERA_TILT)

  const yaw = 0.24 * p.spin * t
  const tilt = p.faceOn ? -BAND_CAMERA_TILT : 0.55 + 0.3 * p.spin * Math.sin(0.18 * t)
  const u: Point = [Math.cos(yaw), 0, Math.sin(yaw)]
  const v: Point = [-Math.sin(yaw) * Math.sin(tilt), Math.cos(tilt), Math.cos(yaw) * Math.sin(tilt)]
  const axis = cross(u, v)
  const onBand = (angle: number, offset: number) => normalize(add(onCircle(u, v, angle), scale(axis, offset)))
  // Leaves the ring room for its ripples.
  const ringRadius = 1 / (1 + 0.85 * 0.23 * p.wobMul)

  const laneCount = Math.max(1, Math.round(p.lanes * p.bandMul))
  const middle = (laneCount - 1) / 2
  const lanes = times(laneCount, (lane) => {
    const offset = 0.075 * (lane - middle)
    const edge = Math.abs(lane - middle) / Math.max(1, middle)
    return times(p.segs, (k) => {
      const angle = (TAU * k) / p.segs
      const ripple =
        (0.16 * Math.sin(3 * angle - 1.7 * t + 0.22 * lane) + 0.07 * Math.sin(5 * angle + 1.1 * t)) * p.wobMul
      const point = p.faceOn ? scale(onBand(angle, offset), ringRadius * (1 + ripple)) : onBand(angle, offset + ripple)
      const { x, y, z, depth } = see(point)
      const r = (p.rBase + p.rDepth * depth) * (1 - 0.25 * edge) * rs
      return { x, y, z, r, white: 0.52 - 0.44 * depth + 0.18 * edge, a: 0.4 + 0.6 * depth }
    })
  })
  return finalizeFrame([...ghostSphere(p.ghostN, see, rs), ...lanes.flat()], [], p.rMin)
}

/** Particles with tails on tilted orbits, every other orbit running backward. */
export const frameOrbits: Painter = (size, t, opts) => {
  const p = { ...BASE_PROFILES.orbits, ...opts }
  const rs = radiusScale(size, p.rsPow)
  const see = camera(size, 0.82, 0.14 * t, 0.35)

  const orbits = times(p.orbitN, (i) => {
    // Axes from the upper half of the sphere only: opposite axes would give the same orbit.
    const axis = fibDir(i, 2 * p.orbitN)
    const u = normalize(cross(axis, [0, 1, 0]))
    const v = cross(axis, u)
    const direction = i % 2 ? -1 : 1
    const travelled = hashD(i, 4.1) + t * (0.06 + 0.03 * hashD(i, 8.3))
    const at = (turns: number) => see(onCircle(u, v, direction * TAU * (travelled + turns)))

    // The faint dots are shared out among the particles, as tails that fade behind them.
    const tailN = Math.ceil(p.ghostN / p.particles)
    return times(p.particles, (k) => {
      const lead = k / p.particles
      const tail = times(tailN, (j) => {
        const behind = (j + 1) / (tailN + 1)
        const { x, y, z, depth } = at(lead - (0.8 * behind) / p.particles)
        const a = Math.min(1, 2 * p.ghostA * (1 - 0.7 * behind)) * (0.35 + 0.65 * depth)
        return { x, y, z, r: p.ghostR * rs, white: 0.5 - 0.3 * depth, a }
      })
      const { x, y, z, depth } = at(lead)
      return [...tail, { x, y, z, r: (p.partR + p.partRDepth * depth) * rs * 0.85, white: 0.6 - 0.55 * depth }]
    }).flat()
  })
  return finalizeFrame(orbits.flat(), [], p.rMin)
}
