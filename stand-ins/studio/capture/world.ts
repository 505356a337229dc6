/** Draws the parts of the world: plain faces in their colours, the near ones in front of the far ones. */

import type { Rgb, Scene, ScenePart } from './scene.ts'

type Vector = [number, number, number]

const NEAR = 0.1
const SUN: Vector = [0.4, 0.8, 0.45]

const dot = (a: Vector, b: Vector) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const minus = (a: Vector, b: Vector): Vector => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]

/** Corners between -1 and 1, and the faces that join them, each seen counter-clockwise from outside. */
interface Solid {
  corners: Vector[]
  faces: number[][]
}

const BLOCK: Solid = {
  corners: [0, 1, 2, 3, 4, 5, 6, 7].map((n) => [n & 1 ? 1 : -1, n & 2 ? 1 : -1, n & 4 ? 1 : -1]),
  faces: [
    [1, 3, 7, 5],
    [0, 4, 6, 2],
    [2, 6, 7, 3],
    [0, 1, 5, 4],
    [4, 5, 7, 6],
    [0, 2, 3, 1],
  ],
}

const WEDGE: Solid = {
  corners: BLOCK.corners,
  faces: [
    [0, 1, 5, 4],
    [4, 5, 7, 6],
    [0, 6, 7, 1],
    [1, 7, 5],
    [0, 4, 6],
  ],
}

/** A ring of corners around the X axis on each of these levels, closed at both ends. */
function turned(levels: { x: number; radius: number }[], sides: number): Solid {
  const corners = levels.flatMap(({ x, radius }) =>
    Array.from({ length: sides }, (_, side): Vector => {
      const angle = (side / sides) * 2 * Math.PI
      return [x, Math.cos(angle) * radius, Math.sin(angle) * radius]
    }),
  )
  const ring = (level: number) => Array.from({ length: sides }, (_, side) => level * sides + side)
  const bands = levels.slice(1).flatMap((_, level) =>
    ring(level).map((corner, side) => {
      const next = level * sides + ((side + 1) % sides)
      return [corner, corner + sides, next + sides, next]
    }),
  )
  return { corners, faces: [ring(0), ...bands, ring(levels.length - 1).reverse()] }
}

const SOLIDS: Record<string, Solid> = {
  Wedge: WEDGE,
  Cylinder: turned(
    [
      { x: -1, radius: 1 },
      { x: 1, radius: 1 },
    ],
    20,
  ),
  Ball: turned(
    Array.from({ length: 11 }, (_, level) => {
      const angle = (level / 10) * Math.PI
      return { x: -Math.cos(angle), radius: Math.sin(angle) }
    }),
    18,
  ),
}

const mix = (from: Rgb, to: Rgb, share: number) =>
  from.map((channel, index) => channel + ((to[index] ?? 0) - channel) * share) as Rgb

/** The sky above and at the horizon for this hour. */
function skyAt(hour: number): { top: Rgb; horizon: Rgb; light: number } {
  const light = Math.min(Math.max(Math.sin(((hour - 5.5) / 13) * Math.PI) * 2.5, 0), 1)
  return {
    top: mix([8, 12, 28], [86, 146, 214], light),
    horizon: mix([24, 30, 52], [202, 222, 238], light),
    light,
  }
}

export function drawWorld({ width, height, camera, slope, hour, brightness, ambient, parts }: Scene): Uint8Array {
  const pixels = new Uint8Array(width * height * 4)
  const depths = new Float32Array(width * height)
  const sky = skyAt(hour)
  // One number a pixel, so that a row takes the colour of its first.
  const rows = new Uint32Array(pixels.buffer)
  for (let y = 0; y < height; y++) {
    pixels.set([...mix(sky.top, sky.horizon, Math.min(y / height / 0.6, 1)), 255], y * width * 4)
    rows.fill(rows[y * width] ?? 0, y * width, (y + 1) * width)
  }

  const [cx = 0, cy = 0, cz = 0, ...turn] = camera
  const eye: Vector = [cx, cy, cz]
  const axis = (column: number): Vector => [turn[column] ?? 0, turn[column + 3] ?? 0, turn[column + 6] ?? 0]
  const [right, up, back] = [axis(0), axis(1), axis(2)]
  const scale = height / 2 / slope
  const daylight = 0.25 + 0.75 * sky.light * Math.min(brightness / 2, 1.2)
  const shade = dot(ambient, [0.3, 0.6, 0.1]) / 255

  /** Fills one triangle, nearer pixels over farther ones. `inverse` depths run evenly over the screen. */
  function fill(corners: Vector[], color: Rgb, alpha: number) {
    const [a, b, c] = corners as [Vector, Vector, Vector]
    const area = (b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1])
    if (Math.abs(area) < 1e-9) return
    const least = (index: 0 | 1) => Math.max(Math.floor(Math.min(a[index], b[index], c[index])), 0)
    const most = (index: 0 | 1, limit: number) => Math.min(Math.ceil(Math.max(a[index], b[index], c[index])), limit - 1)
    const [fromX, toX, fromY, toY] = [least(0), most(0, width), least(1), most(1, height)]
    for (let y = fromY; y <= toY; y++) {
      for (let x = fromX; x <= toX; x++) {
        const [px, py] = [x + 0.5, y + 0.5]
        const shareB = ((px - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (py - a[1])) / area
        const shareC = ((b[0] - a[0]) * (py - a[1]) - (px - a[0]) * (b[1] - a[1])) / area
        if (shareB < 0 || shareC < 0 || shareB + shareC > 1) continue
        const depth = a[2] + (b[2] - a[2]) * shareB + (c[2] - a[2]) * shareC
        const at = y * width + x
        if (depth <= (depths[at] ?? 0)) continue
        if (alpha === 1) depths[at] = depth
        for (let channel = 0; channel < 3; channel++) {
          const old = pixels[at * 4 + channel] ?? 0
          pixels[at * 4 + channel] = old + ((color[channel] ?? 0) - old) * alpha
        }
      }
    }
  }

  function drawPart({ at, size, color, alpha, shape, glows }: ScenePart) {
    const [px = 0, py = 0, pz = 0, ...r] = at
    const solid = SOLIDS[shape] ?? BLOCK
    const corners = solid.corners.map((corner): Vector => {
      const [x, y, z] = [0, 1, 2].map((index) => ((corner[index] ?? 0) * (size[index] ?? 0)) / 2) as Vector
      const row = (index: number) => (r[index] ?? 0) * x + (r[index + 1] ?? 0) * y + (r[index + 2] ?? 0) * z
      return [px + row(0), py + row(3), pz + row(6)]
    })
    const center: Vector = [px, py, pz]
    for (const face of solid.faces) {
      const points = face.map((index) => corners[index] as Vector)
      const normal = normalOf(points, center)
      if (!normal || dot(normal, minus(eye, points[0] as Vector)) <= 0) continue
      const light = glows ? 1.1 : Math.min(shade + daylight * (0.35 + 0.65 * Math.max(dot(normal, SUN), 0)), 1.15)
      const lit = color.map((channel) => Math.min(channel * light, 255)) as Rgb
      const seen = points.map((point): Vector => {
        const offset = minus(point, eye)
        return [dot(offset, right), dot(offset, up), -dot(offset, back)]
      })
      const shown = beforeCamera(seen).map(
        ([x, y, depth]): Vector => [width / 2 + (x * scale) / depth, height / 2 - (y * scale) / depth, 1 / depth],
      )
      for (let index = 2; index < shown.length; index++) {
        fill([shown[0] as Vector, shown[index - 1] as Vector, shown[index] as Vector], lit, alpha)
      }
    }
  }

  const distance = ({ at: [x = 0, y = 0, z = 0] }: ScenePart) => Math.hypot(x - cx, y - cy, z - cz)
  for (const part of parts.filter(({ alpha }) => alpha === 1)) drawPart(part)
  const glass = parts.filter(({ alpha }) => alpha < 1).sort((a, b) => distance(b) - distance(a))
  for (const part of glass) drawPart(part)
  return pixels
}

/** The direction in which a face looks, away from the middle of its solid. Some of its corners may coincide. */
function normalOf(points: Vector[], center: Vector): Vector | undefined {
  const sum: Vector = [0, 0, 0]
  for (const [index, a] of points.entries()) {
    const b = points[(index + 1) % points.length] as Vector
    sum[0] += (a[1] - b[1]) * (a[2] + b[2])
    sum[1] += (a[2] - b[2]) * (a[0] + b[0])
    sum[2] += (a[0] - b[0]) * (a[1] + b[1])
  }
  const length = Math.hypot(...sum)
  if (length < 1e-9) return undefined
  const outward = dot(sum, minus(points[0] as Vector, center)) < 0 ? -length : length
  return [sum[0] / outward, sum[1] / outward, sum[2] / outward]
}

/** Cuts off what lies behind the camera. */
function beforeCamera(points: Vector[]): Vector[] {
  return points.flatMap((point, index) => {
    const next = points[(index + 1) % points.length] as Vector
    const kept = point[2] > NEAR ? [point] : []
    if (point[2] > NEAR === next[2] > NEAR) return kept
    const share = (NEAR - point[2]) / (next[2] - point[2])
    return [...kept, point.map((value, axis) => value + ((next[axis] ?? 0) - value) * share) as Vector]
  })
}
