// The coloured ellipses that glows are made of. In every list the first one is painted on top.
import { cyclic, darken, greys, mapValues, mix, rgbList, withAlphas, withColorAlpha } from './colors.ts'

/** All other colours of these variants follow from their nine border colours. */
export const DERIVED_COLORS = {
  forest: rgbList(
    '46 160 90, 30 190 120, 70 180 70, 20 150 130, 90 200 80, 40 170 110, 120 210 70, 35 145 100, 60 195 140',
  ),
  candy: rgbList(
    '240 70 170, 255 90 140, 215 60 200, 255 110 180, 200 80 240, 250 60 150, 230 120 220, 245 85 165, 210 70 230',
  ),
  ice: rgbList(
    '90 200 240, 60 175 230, 130 220 250, 70 190 215, 110 210 255, 50 165 220, 150 230 250, 85 195 235, 65 180 245',
  ),
  gold: rgbList(
    '240 190 60, 255 210 90, 225 165 40, 250 200 70, 255 225 120, 230 175 50, 245 205 85, 215 155 35, 255 215 100',
  ),
}

/** "accent" is painted with the page's own variables, and so follows its theme and palette. */
export type ColorVariant = 'colorful' | 'accent' | 'mono' | 'ocean' | 'sunset' | keyof typeof DERIVED_COLORS

/**
 * A CSS variable and not an "rgb(…)" string, so the alpha helpers turn it into a `color-mix` and
 * the browser resolves it when painting.
 */
const ACCENT = 'var(--accent)'
const lifted = (percent: number) => mix(ACCENT, `${percent}%`, 'var(--hover-toward)')
const shaded = (percent: number) => mix(ACCENT, `${percent}%`, 'var(--shadow-ink)')

/**
 * Its strings go unchanged into a `radial-gradient`, so any valid CSS will do. `color` may even
 * hold several stops, as it does for the spikes of the line bloom.
 */
export interface Ellipse {
  color: string
  /** The centre, in percent of the element's box. */
  pos: string
  /** The two radii. */
  size: string
}

type Geometry = [pos: string, size: string][]

/**
 * Row `i` takes colour `i`. The number of rows decides how many ellipses there are: surplus
 * colours are left out, and a short list repeats.
 */
const ellipses = (geometry: Geometry, colors: string[]): Ellipse[] =>
  geometry.map(([pos, size], i) => ({ color: cyclic(colors, i), pos, size }))

/**
 * The pulse looks refer to these rows by index, as `ci`, and give each a corner and a region by
 * its place, so a new order here means new tables there. Each string must hold two values with one
 * space between them, because those looks split them. A percentage below 0 or above 100 puts the
 * centre outside the box.
 */
const BORDER: Geometry = [
  ['33% -7.4%', '70px 40px'],
  ['12% -5%', '60px 35px'],
  ['2.1% 68.3%', '40px 70px'],
  ['2.1% 68.3%', '20px 35px'],
  ['74.4% 100%', '180px 32px'],
  ['55% 100%', '85px 26px'],
  ['93.9% 0%', '74px 32px'],
  ['100% 27.1%', '26px 42px'],
  ['100% 27.1%', '52px 48px'],
]

/**
 * Reads only the first two colours, so a longer list may be passed. Without `secondaryAlpha` the
 * second colour stays as it is; with 0.98, "rgb(30, 190, 120)" becomes "rgba(30, 190, 120, 0.98)".
 */
const spikePair = (colors: string[], secondaryAlpha?: number) => ({
  primary: cyclic(colors, 0),
  secondary: secondaryAlpha ? withColorAlpha(cyclic(colors, 1), secondaryAlpha) : cyclic(colors, 1),
})

const palette = (border: string[], darkSpikes: string[], lightSpikes: string[]) => ({
  border: ellipses(BORDER, border),
  spike: spikePair(darkSpikes, 0.98),
  spikeLt: spikePair(lightSpikes),
})

/**
 * A derived variant passes its nine colours as border and dark spikes alike, and their darkened
 * form as light spikes. "mono" is spelled out because `palette` would give its dark secondary
 * spike an alpha.
 */
export const colorPalettes: Record<ColorVariant, ReturnType<typeof palette>> = {
  colorful: palette(
    rgbList(
      '255 50 100, 40 140 255, 50 200 80, 30 185 170, 100 70 255, 40 140 255, 255 120 40, 240 50 180, 180 40 240',
    ),
    rgbList('255 60 80, 40 190 180'),
    rgbList('200 30 60, 20 150 140'),
  ),
  accent: palette(
    [lifted(85), ACCENT, shaded(90), ACCENT, lifted(80), ACCENT, lifted(75), ACCENT, lifted(85)],
    [ACCENT, ACCENT],
    [shaded(85), ACCENT],
  ),
  mono: {
    border: ellipses(BORDER, greys(180, 140, 160, 130, 170, 150, 190, 145, 165)),
    spike: spikePair(greys(200, 170)),
    spikeLt: spikePair(greys(80, 120)),
  },
  ocean: palette(
    rgbList(
      '100 80 220, 60 120 255, 80 100 200, 50 140 220, 120 80 255, 70 130 255, 140 100 240, 90 110 230, 130 70 255',
    ),
    rgbList('100 120 255, 130 100 220'),
    rgbList('60 60 180, 80 100 200'),
  ),
  sunset: palette(
    rgbList('255 80 50, 255 160 40, 255 120 60, 255 200 50, 255 100 80, 255 180 60, 255 60 60, 255 140 50, 255 90 70'),
    rgbList('255 140 80, 255 100 60'),
    rgbList('200 80 40, 220 120 30'),
  ),
  ...mapValues(DERIVED_COLORS, (colors) => palette(colors, colors, colors.map(darken))),
}

/**
 * Reads `colorPalettes`, so it can be called only once that table has been built. The small
 * palettes below and the line palettes both call it while their modules load.
 */
export const borderColors = (variant: ColorVariant): string[] => colorPalettes[variant].border.map(({ color }) => color)

/**
 * Eight rows, so the ninth colour of a border list goes unused in these ellipses.
 */
const SMALL: Geometry = [
  ['2% 68%', '9px 18px'],
  ['2% 68%', '4px 8px'],
  ['72% -3%', '59px 9px'],
  ['74% 100%', '42px 7px'],
  ['100% 27%', '10px 17px'],
  ['100% 27%', '10px 18px'],
  ['100% 27%', '5px 10px'],
  ['100% 27%', '11px 12px'],
]
const SMALL_INNER_ALPHAS = [0.5, 0.45, 0.35, 0.35, 0.3, 0.4, 0.3, 0.3]

/**
 * `inner` falls back to the border's colours. The inner list gets one colour for each alpha, so a
 * single colour is enough: "accent" passes one, which is repeated at eight alphas, starting with
 * `color-mix(in srgb, var(--accent) 50%, transparent)`.
 */
const smallPalette = (border: string[], { inner = border, alphas = SMALL_INNER_ALPHAS } = {}) => ({
  border: ellipses(SMALL, border),
  inner: ellipses(SMALL, withAlphas(inner, alphas)),
})

/**
 * Derived variants put their last colour in front of the inner list. That shifts the inner colours
 * one place against the border, so an inner ellipse differs in colour from the border ellipse at
 * the same spot. For "ice" the border starts with 90 200 240 and the inner list with 65 180 245.
 */
export const smallColorPalettes: Record<ColorVariant, ReturnType<typeof smallPalette>> = {
  colorful: smallPalette(
    rgbList('50 200 80, 30 185 170, 255 120 40, 100 70 255, 240 50 180, 180 40 240, 40 140 255, 255 50 100'),
  ),
  accent: smallPalette([ACCENT, shaded(85), lifted(80), ACCENT, lifted(75), ACCENT, shaded(90), lifted(85)], {
    inner: [ACCENT],
  }),
  mono: smallPalette(greys(160, 140, 180, 150, 170, 155, 145, 165), {
    alphas: [0.25, 0.22, 0.17, 0.17, 0.15, 0.2, 0.15, 0.15],
  }),
  ocean: smallPalette(borderColors('ocean')),
  sunset: smallPalette(borderColors('sunset')),
  ...mapValues(DERIVED_COLORS, (colors) => smallPalette(colors, { inner: [cyclic(colors, -1), ...colors] })),
}
