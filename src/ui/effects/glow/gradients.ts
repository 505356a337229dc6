// The gradient layers of the looks in which a light travels.
import type { Theme } from '../../base/appearance.ts'
import { mix, withColorAlpha } from './colors.ts'
import {
  type LineBlob,
  lineBloomColors,
  lineColorPalettes,
  lineInnerGradientData,
  stockColorVariant,
} from './line-palettes.ts'
import { type ColorVariant, colorPalettes, type Ellipse, smallColorPalettes } from './palettes.ts'

/** One `background` of ellipses that fade out toward their edges. */
export const ellipseLayers = (ellipses: Ellipse[]): string =>
  ellipses
    .map(({ color, pos, size }) => `radial-gradient(ellipse ${size} at ${pos}, ${color}, transparent)`)
    .join(',\n    ')

/**
 * The variant's strings hold no instance id, so the result is the same for each glow of that
 * variant. The layers keep the palette's order, which decides what is painted on top.
 */
export const getColorGradients = (variant: ColorVariant) => ellipseLayers(colorPalettes[variant].border)
export const getSmallColorGradients = (variant: ColorVariant) => ellipseLayers(smallColorPalettes[variant].border)
export const getSmallInnerGradients = (variant: ColorVariant) => ellipseLayers(smallColorPalettes[variant].inner)

/**
 * Reuses the border's ellipses at the same centres, fainter and with radii cut to 90%, so "70px
 * 40px" becomes "63px 36px". The pattern replaces each run of digits, so the palette's radii must
 * stay whole numbers: "22.5px" would be read as two numbers.
 */
export const getInnerGradients = (variant: ColorVariant) =>
  ellipseLayers(
    colorPalettes[variant].border.map(({ color, pos, size }) => ({
      color: withColorAlpha(color, variant === 'mono' ? 0.225 : 0.45),
      pos,
      size: size.replace(/\d+/g, (radius) => `${Math.round(Number(radius) * 0.9)}`),
    })),
  )

/**
 * Places blobs relative to the travelling light. `--beam-x` is a plain fraction of the width, so
 * 0.5 with an `offsetX` of 39 puts the centre 39px right of the middle. `--beam-w` and `--beam-h`
 * scale the radii but not the offsets.
 */
const lineLayers = (blobs: LineBlob[], id: string) =>
  ellipseLayers(
    blobs.map(({ color, sizeW, sizeH, offsetX, offsetY }) => ({
      color,
      pos: `calc(var(--beam-x-${id}) * 100% + ${offsetX}px) calc(100% + ${offsetY}px)`,
      size: `calc(${sizeW}px * var(--beam-w-${id})) calc(${sizeH}px * var(--beam-h-${id}))`,
    })),
  )

export const getLineColorGradients = (variant: ColorVariant, theme: Theme, id: string) =>
  lineLayers(lineColorPalettes[stockColorVariant(variant)][theme], id)

export const getLineInnerGradients = (variant: ColorVariant, id: string) =>
  lineLayers(lineInnerGradientData[stockColorVariant(variant)], id)

/**
 * The two spike sets have the same keys, `primary` and `secondary`, in that order, which the line
 * bloom relies on for its first two spikes.
 */
export const getSpikeColors = (variant: ColorVariant, theme: Theme) =>
  colorPalettes[variant][theme === 'dark' ? 'spike' : 'spikeLt']

/** Seven spikes that rise from the bottom edge. Neighbours flicker against each other. */
export function getLineBloomGradients(variant: ColorVariant, theme: Theme, id: string): string {
  // These two spikes come from the variant itself, so "accent" keeps its page variables here,
  // while the five that follow fall back to the colours of "colorful".
  const leading = Object.values(getSpikeColors(variant, theme)).map((color) => ({ color1: color, color2: color }))
  const faded = (color: string) => (variant === 'mono' ? mix(color, '50%') : color)
  return ellipseLayers(
    [...leading, ...lineBloomColors[stockColorVariant(variant)][theme].spikes].map(({ color1, color2 }, k) => {
      // Even spikes are thin and tall and read `--beam-spike`; odd ones are wide and short and
      // read `--beam-spike2`. With seven spikes, `k` runs from 0 to 6 and the positions from 8% to
      // 92%. The `color` below holds two stops, to which `ellipseLayers` appends the transparent
      // one.
      const flicker = `var(--beam-spike${k % 2 ? 2 : ''}-${id}) * var(--beam-spike-mul, 1)`
      return {
        color: `${faded(color1)}, ${faded(color2)} 35%`,
        pos: `${8 + 14 * k}% 100%`,
        size: `${k % 2 ? 7 : 3}px calc(${k % 2 ? 30 : 52}px * ${flicker} * var(--beam-h-${id}))`,
      }
    }),
  )
}
