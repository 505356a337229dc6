/*
 * Plain arithmetic on rectangles: it checks that outside data is one, picks the area that covers
 * most of it, and centres a size within an area.
 */
import { isRecord } from '../shared/outside-data.ts'
import type { Bounds, Size } from './shell.ts'

/**
 * Spans that only touch or lie apart give 0: 0 to 100 and 80 to 130 share 20.
 */
const overlap = (from: number, length: number, otherFrom: number, otherLength: number) =>
  Math.max(0, Math.min(from + length, otherFrom + otherLength) - Math.max(from, otherFrom))

export const isBounds = (value: unknown): value is Bounds =>
  isRecord(value) && [value.x, value.y, value.width, value.height].every(Number.isFinite)

/** The area that shares the most with these bounds; the first one when none does. */
export function bestWorkArea(areas: readonly [Bounds, ...Bounds[]], bounds: Bounds): Bounds {
  const shared = (area: Bounds) =>
    overlap(area.x, area.width, bounds.x, bounds.width) * overlap(area.y, area.height, bounds.y, bounds.height)
  // The strict comparison keeps the earlier area on a tie.
  return areas.reduce((best, area) => (shared(area) > shared(best) ? area : best))
}

/**
 * A size larger than the area sticks out on both sides: 120 in 100 starts at -10.
 */
export const centredIn = (area: Bounds, { width, height }: Size): Bounds => ({
  x: area.x + Math.round((area.width - width) / 2),
  y: area.y + Math.round((area.height - height) / 2),
  width,
  height,
})
