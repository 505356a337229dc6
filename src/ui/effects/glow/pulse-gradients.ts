// The gradient layers of the looks that breathe. They refer to custom properties that the pulse loop writes.
import type { Theme } from '../../base/appearance.ts'
import { cyclic, type Quad, withAlphaVar, withColorAlpha } from './colors.ts'
import { ellipseLayers } from './gradients.ts'
import { type ColorVariant, colorPalettes, type Ellipse } from './palettes.ts'

/** The palette's ellipse number `ci` with other radii in pixels, and with another centre where one is given. */
interface Spot {
  /**
   * An index into the nine border ellipses, which supplies the colour and any centre that is not
   * given.
   */
  ci: number
  w: number
  h: number
  x?: string
  y?: string
}

/** Spots of one region move together, and spots of one corner dim together. */
interface MovingSpot extends Spot {
  /**
   * From 1 to 3. It becomes part of the property names, as in `--bw1`, so each region needs its
   * own set of oscillators in `pulseOscillatorDefs`.
   */
  region: number
  quad: Quad
}

/** Clockwise from the top edge. */
export const PULSE_OUTER_CORE: MovingSpot[] = [
  { ci: 0, region: 1, quad: 'tl', w: 80, h: 19, x: '27%', y: '0%' },
  { ci: 6, region: 2, quad: 'tr', w: 74, h: 11, x: '73%', y: '-1%' },
  { ci: 7, region: 3, quad: 'tr', w: 15, h: 44, x: '100%', y: '33%' },
  { ci: 8, region: 1, quad: 'br', w: 19, h: 38, x: '101%', y: '72%' },
  { ci: 4, region: 2, quad: 'br', w: 84, h: 13, x: '67%', y: '100%' },
  { ci: 1, region: 3, quad: 'bl', w: 60, h: 21, x: '24%', y: '101%' },
  { ci: 2, region: 1, quad: 'bl', w: 17, h: 40, x: '0%', y: '60%' },
  { ci: 3, region: 2, quad: 'tl', w: 13, h: 32, x: '-1%', y: '28%' },
]

/**
 * These carry no region or corner because they are painted without motion. They lie close to the
 * core's spots but have larger radii.
 */
export const PULSE_OUTER_BLOOM: Spot[] = [
  { ci: 0, w: 110, h: 30, x: '27%', y: '3%' },
  { ci: 6, w: 100, h: 20, x: '73%', y: '1%' },
  { ci: 7, w: 26, h: 62, x: '100%', y: '33%' },
  { ci: 8, w: 30, h: 56, x: '101%', y: '72%' },
  { ci: 4, w: 120, h: 22, x: '67%', y: '99%' },
  { ci: 1, w: 88, h: 32, x: '24%', y: '99%' },
  { ci: 2, w: 28, h: 58, x: '0%', y: '60%' },
]

export const PULSE_INNER_BLOOM: Spot[] = [
  { ci: 0, w: 84, h: 48 },
  { ci: 1, w: 72, h: 42 },
  { ci: 2, w: 48, h: 84 },
  { ci: 4, w: 216, h: 38 },
  { ci: 5, w: 102, h: 31 },
  { ci: 6, w: 89, h: 38 },
  { ci: 8, w: 62, h: 58 },
]

/** For each ellipse of a palette: its region, and the corner nearest to it. */
const PULSE_RING_MAP = (['tl', 'tl', 'bl', 'bl', 'br', 'br', 'tr', 'tr', 'tr'] as const).map((quad, ci) => ({
  ci,
  region: (ci % 3) + 1,
  quad,
}))

/**
 * Width and height for each border ellipse, in the order of the palette, since `ringLayers` looks
 * them up by `ci`.
 */
const PULSE_INNER_SIZES = [
  [65, 35],
  [55, 30],
  [35, 65],
  [15, 30],
  [173, 28],
  [80, 22],
  [69, 28],
  [22, 38],
  [47, 44],
]

/**
 * Each coordinate falls back on its own. The palette's first centre is "33% -7.4%", so a spot that
 * gave only `x: '27%'` would end up at 27% and -7.4%.
 */
function resolveSpot(spot: Spot, variant: ColorVariant) {
  const { color, pos } = cyclic(colorPalettes[variant].border, spot.ci)
  const [x, y] = pos.split(' ')
  return { color, x: spot.x ?? x, y: spot.y ?? y }
}

/** A glow grows with the element that it surrounds, and the page can boost it. */
const hostScale = (axis: 'x' | 'y') => `var(--pulse-glow-s${axis}, 1) * var(--pulse-glow-boost, 1)`

/**
 * Combines four motions: the region swings the size and shifts the centre, `--bgh` stretches the
 * height of all spots at once, and the corner sets the alpha. The names must match those in
 * `pulseOscillatorDefs`, so rename them in both places.
 */
function pulseGrad(spot: MovingSpot, variant: ColorVariant, id: string): Ellipse {
  const { color, x, y } = resolveSpot(spot, variant)
  const moving = (name: string) => `var(--${name}${spot.region}-${id})`
  const width = `calc(${spot.w}px * ${moving('bw')} * ${hostScale('x')})`
  const height = `calc(${spot.h}px * ${moving('bh')} * var(--bgh-${id}) * ${hostScale('y')})`
  return {
    color: withAlphaVar(color, spot.quad, id),
    pos: `calc(${x} + ${moving('bx')}) calc(${y} + ${moving('by')})`,
    size: `${width} ${height}`,
  }
}

export const pulseTableGradients = (table: MovingSpot[], variant: ColorVariant, id: string): string =>
  ellipseLayers(table.map((spot) => pulseGrad(spot, variant, id)))

/**
 * Refers to no property that the pulse loop writes, so the layers need no repaint at a tick. They
 * still follow the page's scale and boost.
 */
export const pulseTableGradientsStatic = (table: Spot[], variant: ColorVariant, frozenAlpha: number): string =>
  ellipseLayers(
    table.map((spot) => {
      const { color, x, y } = resolveSpot(spot, variant)
      const size = `calc(${spot.w}px * ${hostScale('x')}) calc(${spot.h}px * ${hostScale('y')})`
      // Rounding to three decimals keeps floating-point noise out of the CSS, and `Number` drops
      // the trailing zeros: "0.770" becomes 0.77.
      return { color: withColorAlpha(color, Number(frozenAlpha.toFixed(3))), pos: `${x} ${y}`, size }
    }),
  )

/**
 * Draws all nine palette ellipses at their own centres, since the ring's spots give no `x` or `y`.
 * Only the radii differ between the callers.
 */
function ringLayers(radii: number[][], variant: ColorVariant, id: string): string {
  const table = PULSE_RING_MAP.map((spot) => {
    const [w = 0, h = 0] = cyclic(radii, spot.ci)
    return { ...spot, w, h }
  })
  return pulseTableGradients(table, variant, id)
}

export function pulseRingGradients(variant: ColorVariant, id: string): string {
  // "70px 40px" becomes [70, 40]. `map` also passes an index, which `parseFloat` ignores;
  // `parseInt` would take it for the radix.
  const radii = colorPalettes[variant].border.map(({ size }) => size.split(' ').map(Number.parseFloat))
  return ringLayers(radii, variant, id)
}

const CORNERS = { tl: '0% 0%', tr: '100% 0%', bl: '0% 100%', br: '100% 100%' }

export function pulseInnerGradients(variant: ColorVariant, id: string, theme: Theme): string {
  // Dark adds a white sheen to the corners and light a black one. The alpha is the peak: with an
  // `op` of 0.48, the dark one swings between about 0.094 and 0.18.
  const [ink, alpha] = theme === 'dark' ? ['255, 255, 255', 0.18] : ['0, 0, 0', 0.08]
  const corners = Object.entries(CORNERS).map(
    ([quad, pos]) =>
      `radial-gradient(ellipse 60px 60px at ${pos}, rgba(${ink}, calc(${alpha} * var(--bop-${quad}-${id}))), transparent 70%)`,
  )
  // The ring's layers come first and so are painted over the corners.
  return [ringLayers(PULSE_INNER_SIZES, variant, id), ...corners].join(',\n    ')
}
