// The blobs and spikes of the look "line", which stand on the element's bottom edge.
import { cyclic, darken, greys, mapValues, rgbList, withAlphas, withColorAlpha } from './colors.ts'
import { borderColors, type ColorVariant, DERIVED_COLORS } from './palettes.ts'

/**
 * "accent" has no entry in the tables below. They derive light colours with `darken`, which
 * multiplies every number in a string and would also change the percentages of a `color-mix`.
 */
type StockVariant = Exclude<ColorVariant, 'accent'>

export const stockColorVariant = (variant: ColorVariant): StockVariant => (variant === 'accent' ? 'colorful' : variant)

/** Radii, and the distance from the travelling light, in pixels. A positive `offsetY` lies below the edge. */
type Geometry = [sizeW: number, sizeH: number, offsetX: number, offsetY: number][]

/**
 * Row `i` takes colour `i`, and a shorter colour list starts again from its beginning. Reordering
 * the rows of a geometry therefore moves the colours too.
 */
const blobs = (geometry: Geometry, colors: string[]) =>
  geometry.map(([sizeW, sizeH, offsetX, offsetY], i) => ({ color: cyclic(colors, i), sizeW, sizeH, offsetX, offsetY }))

export type LineBlob = ReturnType<typeof blobs>[number]

/**
 * The first blob sits right at the light and, being first, is painted on top. The others reach
 * 66px to either side.
 */
const DARK: Geometry = [
  [36, 36, 0, 2],
  [30, 32, 39, 0],
  [33, 28, -36, 2],
  [29, 34, -54, 0],
  [27, 30, 51, -1],
  [36, 24, 21, 1],
  [30, 22, -21, 0],
  [25, 28, 66, 1],
  [23, 30, -66, -1],
]
/**
 * Wider than the dark geometry, reaching 110px to either side. The rows differ in order too, so
 * the same colour index lands at another offset.
 */
const LIGHT: Geometry = [
  [45, 36, 0, 2],
  [35, 32, 65, 0],
  [40, 28, -60, 2],
  [35, 34, -90, 0],
  [38, 30, 85, -1],
  [50, 24, 35, 1],
  [40, 22, -35, 0],
  [35, 28, 110, 1],
  [30, 30, -110, -1],
]
/**
 * No `offsetY` is positive, so these centres lie on the edge or up to 3px above it.
 */
const INNER: Geometry = [
  [33, 30, 0, 0],
  [24, 26, 39, -3],
  [27, 24, -36, 0],
  [23, 28, -54, -2],
  [24, 24, 51, -1],
  [30, 20, 21, 0],
  [25, 18, -21, -2],
  [21, 24, 66, 0],
  [18, 26, -66, -1],
]
/**
 * One alpha for each row of `INNER`. `withAlphas` returns as many colours as there are alphas, so
 * a row added there needs an alpha here, or it would repeat the first colour.
 */
const INNER_ALPHAS = [0.48, 0.42, 0.48, 0.42, 0.5, 0.45, 0.4, 0.45, 0.52]

interface ThemedColors {
  dark: string[]
  light: string[]
}

/**
 * Keeps the order, so a colour index means the same hue in both themes.
 */
const themed = (dark: string[]): ThemedColors => ({ dark, light: dark.map(darken) })

const COLORS: Record<StockVariant, ThemedColors> = {
  colorful: {
    dark: rgbList(
      '255 50 100, 40 180 220, 50 200 80, 180 40 240, 255 160 30, 100 70 255, 40 140 255, 240 50 180, 30 185 170',
    ),
    light: rgbList(
      '255 50 100, 40 140 255, 50 200 80, 180 40 240, 30 185 170, 100 70 255, 40 140 255, 255 120 40, 240 50 180',
    ),
  },
  mono: {
    dark: greys(200, 170, 190, 175, 185, 180, 160, 175, 155),
    light: greys(100, 80, 90, 70, 85, 95, 75, 105, 65),
  },
  ocean: themed(borderColors('ocean')),
  sunset: themed(borderColors('sunset')),
  ...mapValues(DERIVED_COLORS, themed),
}

export const lineColorPalettes = mapValues(COLORS, ({ dark, light }) => ({
  dark: blobs(DARK, dark),
  light: blobs(LIGHT, light),
}))

/**
 * Built from the dark colours alone, which is why `getLineInnerGradients` takes no theme.
 */
export const lineInnerGradientData = mapValues(COLORS, ({ dark }) => blobs(INNER, withAlphas(dark, INNER_ALPHAS)))

/** The alphas of each spike's centre and middle stop. */
const SPIKE_ALPHAS: Record<keyof ThemedColors, [number, number][]> = {
  dark: [
    [1, 1],
    [0.59, 0.29],
    [1, 1],
    [0.91, 0.45],
    [1, 1],
  ],
  light: [
    [1, 0.8],
    [0.7, 0.46],
    [1, 0.82],
    [1, 0.7],
    [1, 0.78],
  ],
}

/**
 * One colour for each of the five spikes. They replace the nine blob colours of "colorful" for the
 * bloom only.
 */
const COLORFUL_SPIKES: ThemedColors = {
  dark: rgbList('100 70 255, 255 170 40, 50 200 100, 200 50 240, 40 140 255'),
  light: rgbList('80 50 200, 210 130 0, 30 160 70, 160 30 190, 30 100 200'),
}

/**
 * A full alpha leaves the string as it is, so an opaque spike stays "rgb(…)" instead of becoming
 * "rgba(…, 1)".
 */
const atAlpha = (color: string, alpha: number) => (alpha === 1 ? color : withColorAlpha(color, alpha))

/** A spike of a derived variant runs from one of its colours to the next; any other has one colour. */
export const lineBloomColors = mapValues({ ...COLORS, colorful: COLORFUL_SPIKES }, (themes, variant) =>
  mapValues(themes, (colors, theme) => ({
    spikes: SPIKE_ALPHAS[theme].map(([alpha1, alpha2], k) => {
      // For `k` = 4 a derived variant asks for colours 8 and 9. Nine colours wrap round, so that
      // last spike runs from the ninth colour back to the first.
      const [first, second] = variant in DERIVED_COLORS ? [2 * k, 2 * k + 1] : [k, k]
      return { color1: atAlpha(cyclic(colors, first), alpha1), color2: atAlpha(cyclic(colors, second), alpha2) }
    }),
  })),
)
