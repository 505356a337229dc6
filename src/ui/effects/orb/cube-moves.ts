import { times } from '../numbers.ts'
import { hashD, type Point } from './space.ts'

/** A quarter turn of the slab whose coordinate on `axis` (x, y, z) lies from `lo` up to `hi`. */
interface CubeMove {
  axis: number
  lo: number
  hi: number
  ang: number
}

interface SolveState {
  /** How far each move has turned, from 0 to 1. */
  amount: number[]
  /** The move in progress, or -1. */
  active: number
}

export const makeMoves = (count: number): CubeMove[] =>
  times(count, (i) => {
    const lo = -1 + 0.5 * Math.floor(4 * hashD(i, 5.9))
    const ang = hashD(i, 7.7) < 0.5 ? Math.PI / 2 : -Math.PI / 2
    return { axis: Math.floor(3 * hashD(i, 2.3)), lo, hi: lo + 0.5, ang }
  })

/** The cube is scrambled, then solved by the same moves in reverse order, and then rests. */
export function solveCycle(time: number, count: number, slotDur: number, rest: number): SolveState {
  const slots = (time % (2 * count * slotDur + rest)) / slotDur
  if (slots >= 2 * count) return { amount: times(count, () => 0), active: -1 }

  const slot = Math.floor(slots)
  const eased = 1 - (1 - Math.min(1, (slots - slot) / 0.7)) ** 3
  const [active, turned] = slot < count ? [slot, eased] : [2 * count - 1 - slot, 1 - eased]
  return { amount: times(count, (i) => (i === active ? turned : Number(i < active))), active }
}

function turn([x, y, z]: Point, axis: number, angle: number): Point {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  if (axis === 0) return [x, y * cos - z * sin, y * sin + z * cos]
  if (axis === 1) return [x * cos + z * sin, y, -x * sin + z * cos]
  return [x * cos - y * sin, x * sin + y * cos, z]
}

/** Where the moves have taken a point, and whether the move in progress is turning it. */
export function applyMoves(start: Point, moves: CubeMove[], { amount, active }: SolveState) {
  let point = start
  let inActive = false
  for (const [i, { axis, lo, hi, ang }] of moves.entries()) {
    const turned = amount[i] ?? 0
    const coordinate = point[axis] ?? 0
    if (turned <= 0 || coordinate < lo || coordinate >= hi) continue
    point = turn(point, axis, ang * turned)
    inActive ||= i === active
  }
  return { point, inActive }
}
