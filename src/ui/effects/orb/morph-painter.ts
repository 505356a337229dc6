import { clamp } from '../../../shared/numbers.ts'
import { lerp, smoothE, TAU, times } from '../numbers.ts'
import { finalizeFrame } from './frame.ts'
import { BASE_PROFILES, type Painter } from './profiles.ts'

/** In fractions of the canvas size, from its centre. */
type Vertex = readonly [x: number, y: number]
/** The point at a fraction of an outline's length. Outlines start at the top and run clockwise. */
type Outline = (f: number) => Vertex

const between = (from: Vertex, to: Vertex, f: number): Vertex => [lerp(from[0], to[0], f), lerp(from[1], to[1], f)]

function polyPath(vertices: Vertex[]): Outline {
  let perimeter = 0
  const edges = vertices.map((from, i) => {
    const to = vertices[(i + 1) % vertices.length] ?? from
    const edge = { from, to, start: perimeter, length: Math.hypot(to[0] - from[0], to[1] - from[1]) }
    perimeter += edge.length
    return edge
  })
  return (f) => {
    const along = f * perimeter
    const edge = edges.findLast(({ start }) => start <= along)
    return edge ? between(edge.from, edge.to, (along - edge.start) / edge.length) : [0, 0]
  }
}

const CIRCLE: Outline = (f) => [0.24 * Math.sin(TAU * f), -0.24 * Math.cos(TAU * f)]
const TRIANGLE = polyPath([
  [0, -0.26],
  [0.24, 0.16],
  [-0.24, 0.16],
])
const SQUARE = polyPath([
  [0, -0.2],
  [0.2, -0.2],
  [0.2, 0.2],
  [-0.2, 0.2],
  [-0.2, -0.2],
])

const CYCLE = [CIRCLE, TRIANGLE, SQUARE]
const HOLD = 1.4
const MORPH = 0.9
const SEG = HOLD + MORPH
const SAMPLES = 160

const morphN = (density: number) => Math.max(6, Math.round(34 * density))
const outlineAt = (index: number) => CYCLE[Math.floor(index) % CYCLE.length] ?? CIRCLE

/** A dotted outline that rests as a circle, a triangle and a square in turn. The profile's `shape` holds one. */
export const frameMorph: Painter = (size, t, opts) => {
  const p = { spread: 1, ...BASE_PROFILES.morph, ...opts }
  const index = p.shape ?? t / SEG
  const [from, to] = [outlineAt(index), outlineAt(index + 1)]
  const weight = p.shape === undefined ? smoothE(clamp(((t % SEG) - HOLD) / MORPH)) : 0
  // Measured anew, so that the dots keep equal distances on the blended outline.
  const outline = polyPath(times(SAMPLES, (i) => between(from(i / SAMPLES), to(i / SAMPLES), weight)))

  const count = morphN(p.iconD)
  const r = Math.max(0.35, p.rDot * 1.35 * p.spread * size)
  const dots = times(count, (i) => {
    const [x, y] = outline(i / count)
    return { x: size * (0.5 + x * p.spread), y: size * (0.5 + y * p.spread), z: 0, r, white: 0.1 }
  })
  return finalizeFrame(dots, [], p.rMin)
}
