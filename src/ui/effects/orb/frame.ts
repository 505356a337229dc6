import { clamp } from '../../../shared/numbers.ts'
import { TAU } from '../numbers.ts'

interface Ink {
  /** 0 is full contrast with the page, 1 fades into it. */
  white: number
  /** Opacity; 1 when absent. */
  a?: number
}

/** In CSS pixels from the canvas's top left corner. A greater `z` is nearer. */
export interface OrbDot extends Ink {
  x: number
  y: number
  z: number
  r: number
}

export interface OrbLine extends Ink {
  x1: number
  y1: number
  x2: number
  y2: number
  w: number
}

export interface OrbFrame {
  dots: OrbDot[]
  lines: OrbLine[]
}

export interface Tint {
  r: number
  g: number
  b: number
}

/** Radii are designed for an orb of 300 px, and shrink more slowly than the orb. */
export const radiusScale = (size: number, pow: number): number => (size / 300) ** pow

export function inkColor(w: number, alpha: number, dark: boolean, tint?: Tint): string {
  const ink = dark ? 255 : 0
  const { r, g, b } = tint ?? { r: ink, g: ink, b: ink }
  const faded = (channel: number) => Math.round(dark ? channel * (1 - w) : channel + (255 - channel) * w)
  return `rgba(${faded(r)},${faded(g)},${faded(b)},${alpha})`
}

const isVisible = ({ a = 1 }: Ink) => a >= 0.02

/** Drops what is too faint to see and sorts the dots from far to near. Changes the dots that it is given. */
export function finalizeFrame(dots: OrbDot[], lines: OrbLine[], rMin = 0.3): OrbFrame {
  const kept = dots.filter(isVisible)
  for (const dot of kept) dot.r = Math.max(rMin, dot.r)
  return { dots: kept.sort((one, other) => one.z - other.z), lines: lines.filter(isVisible) }
}

function paintLines(ctx: CanvasRenderingContext2D, lines: OrbLine[], dark: boolean, tint?: Tint) {
  for (const { x1, y1, x2, y2, w, white, a = 1 } of lines) {
    ctx.strokeStyle = inkColor(clamp(white), a, dark, tint)
    ctx.lineWidth = w
    ctx.beginPath()
    ctx.moveTo(x1, y1)
    ctx.lineTo(x2, y2)
    ctx.stroke()
  }
}

function paint(ctx: CanvasRenderingContext2D, dots: OrbDot[], dark: boolean, tint?: Tint) {
  for (const { x, y, r, white, a = 1 } of dots) {
    ctx.fillStyle = inkColor(clamp(white), a, dark, tint)
    ctx.beginPath()
    ctx.arc(x, y, r, 0, TAU)
    ctx.fill()
  }
}

export function paintFrame(ctx: CanvasRenderingContext2D, { dots, lines }: OrbFrame, dark: boolean, tint?: Tint) {
  paintLines(ctx, lines, dark, tint)
  paint(ctx, dots, dark, tint)
}
