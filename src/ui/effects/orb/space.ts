import { frac, lerp, smoothE } from '../numbers.ts'

export type Point = readonly [x: number, y: number, z: number]

/** A repeatable pseudo-random number from 0 up to 1: the painters' only source of scatter. */
export const hashD = (a: number, b: number): number => frac(Math.sin(12.9898 * a + 78.233 * b) * 43758.5453)

/** Smooth value noise from 0 up to 1. */
export function vnoise(x: number, y: number): number {
  const [x0, y0] = [Math.floor(x), Math.floor(y)]
  const along = (row: number) => lerp(hashD(x0, row), hashD(x0 + 1, row), smoothE(x - x0))
  return lerp(along(y0), along(y0 + 1), smoothE(y - y0))
}

const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))

/** Point `i` of `n` that cover the unit sphere evenly, from the top down. */
export function fibDir(i: number, n: number): Point {
  const y = 1 - (2 * (i + 0.5)) / n
  const radius = Math.sqrt(1 - y * y)
  return [radius * Math.cos(i * GOLDEN_ANGLE), y, radius * Math.sin(i * GOLDEN_ANGLE)]
}

/** The signed smallest angle from `b` to `a`. */
export const angleDelta = (a: number, b: number): number => Math.atan2(Math.sin(a - b), Math.cos(a - b))

export const scale = ([x, y, z]: Point, factor: number): Point => [x * factor, y * factor, z * factor]

export const add = (a: Point, b: Point): Point => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]

export const distance = (a: Point, b: Point): number => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2])

export const normalize = (point: Point): Point => scale(point, 1 / Math.max(1e-6, Math.hypot(...point)))

export const cross = ([ux, uy, uz]: Point, [vx, vy, vz]: Point): Point => [
  uy * vz - uz * vy,
  uz * vx - ux * vz,
  ux * vy - uy * vx,
]

/** The point at this angle on the unit circle through the perpendicular directions `u` and `v`. */
export const onCircle = (u: Point, v: Point, angle: number): Point =>
  add(scale(u, Math.cos(angle)), scale(v, Math.sin(angle)))

/** Turns a point by yaw, then by tilt, and puts it on the canvas. Its `z` is not scaled and grows toward the viewer. */
export function makeProj(yaw: number, tilt: number, cx: number, cy: number, pixels: number) {
  const [cosYaw, sinYaw, cosTilt, sinTilt] = [Math.cos(yaw), Math.sin(yaw), Math.cos(tilt), Math.sin(tilt)]
  return ([x, y, z]: Point) => {
    const turnedZ = x * sinYaw + z * cosYaw
    return {
      x: cx + (x * cosYaw - z * sinYaw) * pixels,
      y: cy - (y * cosTilt - turnedZ * sinTilt) * pixels,
      z: y * sinTilt + turnedZ * cosTilt,
    }
  }
}

/** Looks at the unit sphere, drawn `fill` of the canvas wide. `depth` runs from 0 at its back to 1 at its front. */
export function camera(size: number, fill: number, yaw: number, tilt: number) {
  const project = makeProj(yaw, tilt, size / 2, size / 2, (fill * size) / 2)
  return (point: Point) => {
    const { x, y, z } = project(point)
    return { x, y, z, depth: (z + 1) / 2 }
  }
}

export type Camera = ReturnType<typeof camera>
