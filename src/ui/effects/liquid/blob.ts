import { clamp } from '../../../shared/numbers.ts'
import { roundTo } from '../numbers.ts'
import { type Box, pillRadius } from './geometry.ts'
import type { MoveSettings } from './settings.ts'
import { springSteps } from './springs.ts'

/** A point on a spring, in pixels and pixels per second. */
interface Body {
  x: number
  y: number
  vx: number
  vy: number
}

function pull(body: Body, to: { x: number; y: number }, stiffness: number, damping: number, dt: number) {
  ;[body.x, body.vx] = springSteps(body.x, body.vx, to.x, stiffness, damping, dt)
  ;[body.y, body.vy] = springSteps(body.y, body.vy, to.y, stiffness, damping, dt)
}

/** Writes only what differs, since every write makes the browser run the goo filter again. */
function write(element: Element, attributes: Record<string, number>) {
  for (const [name, value] of Object.entries(attributes)) {
    if (element.getAttribute(name) !== String(value)) element.setAttribute(name, String(value))
  }
}

function svg(name: string, attributes: Record<string, number>): SVGElement {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name)
  write(element, attributes)
  return element
}

const MIN_TRAIL_RADIUS = 0.3

/** Three circles behind the blob, which the goo filter fuses with it: the trail's end and two droplets. */
function createTrail(blob: SVGRectElement, { tail, force }: MoveSettings) {
  const circle = () => svg('circle', { cx: 0, cy: 0, r: 0 })
  const circles = [circle(), circle(), circle()] as const
  blob.before(...circles)
  let end: Body | undefined
  let radius = 0
  let phase = 0

  return {
    /** Returns whether the trail shows. */
    follow(centre: Body, { w, h }: Box, dt: number): boolean {
      end ??= { ...centre, vx: 0, vy: 0 }
      pull(end, centre, 170, 22, dt)

      const speed = Math.hypot(centre.vx, centre.vy)
      const [ux, uy] = speed > 0.001 ? [centre.vx / speed, centre.vy / speed] : [1, 0]
      const halfAcross = Math.max(4, Math.abs(ux) * h + Math.abs(uy) * w) / 2
      const halfAlong = (Math.abs(ux) * w + Math.abs(uy) * h) / 2
      const [lagX, lagY] = [end.x - centre.x, end.y - centre.y]
      const allowed = (halfAlong + halfAcross * (0.2 + 1.6 * force)) / Math.hypot(lagX, lagY)
      if (allowed < 1) Object.assign(end, { x: centre.x + lagX * allowed, y: centre.y + lagY * allowed })

      radius += (halfAcross * tail * clamp((speed - 20) / 120) - radius) * Math.min(1, 10 * dt)
      if (radius < MIN_TRAIL_RADIUS) {
        for (const one of circles) write(one, { r: 0 })
        return false
      }

      phase += speed * dt * 0.045
      const place = (one: SVGElement, x: number, y: number, size: number) =>
        write(one, { cx: roundTo(x, 1), cy: roundTo(y, 1), r: roundTo(size * radius, 1) })
      const placeDroplet = (one: SVGElement, along: number, wobble: number, size: number) => {
        const aside = wobble * 0.16 * radius
        place(one, centre.x + along * lagX - uy * aside, centre.y + along * lagY + ux * aside, size)
      }
      place(circles[0], end.x, end.y, 1)
      placeDroplet(circles[1], 0.45, Math.sin(phase), 0.62)
      placeDroplet(circles[2], 0.75, -Math.sin(phase + 2.4), 0.4)
      return true
    },
    remove() {
      for (const one of circles) one.remove()
    },
  }
}

/** The transform that lengthens a moving blob along its motion and narrows it across. */
function stretchOf({ vx, vy }: Body, maxStretch: number): string {
  const speed = Math.hypot(vx, vy)
  if (speed <= 2) return ''
  const stretch = Math.min(maxStretch, speed * 0.0006)
  const angle = roundTo(Math.atan2(vy, vx), 2)
  const [along, across] = [(1 + stretch).toFixed(3), (1 / (1 + 0.65 * stretch)).toFixed(3)]
  return ` rotate(${angle}rad) scale(${along}, ${across}) rotate(${-angle}rad)`
}

/** Moves a blob after its target. It starts at rest on the first box that it is given. */
export function createBlobMotion(blob: SVGRectElement, settings: MoveSettings) {
  const trail = createTrail(blob, settings)
  let centre: Body | undefined
  let lastTransform = ''

  return {
    /** Advances by `dt` seconds. Returns whether the blob is still moving. */
    writeBlob(box: Box, radius: number, dt: number): boolean {
      const { w, h } = box
      const target = { x: box.x + w / 2, y: box.y + h / 2 }
      centre ??= { ...target, vx: 0, vy: 0 }
      pull(centre, target, settings.stiffness, settings.damping, dt)
      const hasTrail = trail.follow(centre, box, dt)
      const isAway = Math.max(Math.abs(centre.x - target.x), Math.abs(centre.y - target.y)) >= 0.05
      const isMoving = isAway || Math.hypot(centre.vx, centre.vy) >= 1 || hasTrail
      // The spring never quite arrives: each look at the blob would write, and so draw, a tiny step more.
      if (!isMoving) centre = { ...target, vx: 0, vy: 0 }

      const transform = `translate(${centre.x - w / 2}px, ${centre.y - h / 2}px)${stretchOf(centre, settings.stretch)}`
      if (transform !== lastTransform) blob.style.transform = transform
      lastTransform = transform
      write(blob, { width: w, height: h, rx: pillRadius(radius, w, h) })

      return isMoving
    },
    remove: trail.remove,
  }
}
