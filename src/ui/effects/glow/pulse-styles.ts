// The style sheets of the looks that breathe.
import type { PulseSize } from './presets.ts'
import {
  PULSE_INNER_BLOOM,
  PULSE_OUTER_BLOOM,
  PULSE_OUTER_CORE,
  pulseInnerGradients,
  pulseRingGradients,
  pulseTableGradients,
  pulseTableGradientsStatic,
} from './pulse-gradients.ts'
import { pulseOscillatorDefs, pulseParams } from './pulse-motion.ts'
import { type BeamStyleOptions, beamSheet, colorFilter, registration, ringMask, scaleBlur } from './style-rules.ts'

/**
 * Registers the very properties that the loop writes, because both take their names from
 * `pulseOscillatorDefs`. The initial values are neutral: 0px of drift and a factor of 1. The mean
 * alpha follows from a swing between 1 - `op` and 1, so an `op` of 0.46 gives 0.77.
 */
function pulseBasics(size: PulseSize, { id, theme, duration }: BeamStyleOptions) {
  const params = pulseParams(size, theme, duration)
  return {
    definitions: pulseOscillatorDefs(id, params).map(({ prop, unit }) =>
      unit ? registration(prop, 'length', '0px') : registration(prop, 'number', '1'),
    ),
    // The bloom is too large to repaint at every tick: it stands still, at the corners' mean opacity.
    bloomAlpha: 1 - params.op / 2,
  }
}

/**
 * These declarations come after those of `ringMask`, so they win wherever both set the same
 * property.
 */
const ring = (options: BeamStyleOptions, background: string) => `${ringMask(options)}
  z-index: 2;
  background: ${background};
  filter: ${colorFilter(options)};
  will-change: opacity, filter;`

export function generatePulseOuterVariantCSS(options: BeamStyleOptions): string {
  const { id, theme, colorVariant, borderRadius, glowSize } = options
  const { definitions, bloomAlpha } = pulseBasics('pulse-outside', options)
  const spots = pulseTableGradients(PULSE_OUTER_CORE, colorVariant, id)
  const blurs = theme === 'dark' ? { core: 3, bloom: 22.5 } : { core: 6, bloom: 15 }

  // A layer that sticks out by `reach` on each side. The corner radius grows by the same amount to
  // stay concentric: a radius of 16 and a reach of 10 give 26px. The page can replace the blur
  // through `--beam-core-blur` or `--beam-bloom-blur`.
  const behind = (name: keyof typeof blurs, reach: number, background: string) => `
  inset: -${reach}px;
  z-index: -1;
  border-radius: ${borderRadius + reach}px;
  background: ${background};
  transform: scale(0.95, 0.9);
  filter: blur(var(--beam-${name}-blur, ${scaleBlur(blurs[name], glowSize)})) ${colorFilter(options, true)};`

  // The same moving spots are used twice, as the ring and, blurred, behind the element, so the two
  // breathe in step. The bloom has its own still spots, and its `will-change` names `transform`
  // alone.
  return beamSheet(options, {
    definitions,
    stroke: ring(options, spots),
    inner: `${behind('core', 10, spots)}
  will-change: opacity, filter;`,
    bloom: `${behind('bloom', 30, pulseTableGradientsStatic(PULSE_OUTER_BLOOM, colorVariant, bloomAlpha))}
  will-change: transform;`,
  })
}

/**
 * Unlike the outer look, all layers stay within the element's box. CSS applies `clip-path` after
 * `filter`, so the bloom's blur is cut off at the rounded border instead of spilling over it. The
 * ring takes its radii from the palette, while the inner layer has its own table.
 */
export function generatePulseInnerVariantCSS(options: BeamStyleOptions): string {
  const { id, theme, colorVariant, borderRadius, glowSize } = options
  const { definitions, bloomAlpha } = pulseBasics('pulse-inner', options)
  return beamSheet(options, {
    definitions,
    stroke: ring(options, pulseRingGradients(colorVariant, id)),
    inner: `
  z-index: 1;
  background: ${pulseInnerGradients(colorVariant, id, theme)};
  filter: ${colorFilter(options)};`,
    bloom: `
  z-index: 1;
  background: ${pulseTableGradientsStatic(PULSE_INNER_BLOOM, colorVariant, bloomAlpha)};
  filter: blur(${scaleBlur(8, glowSize)}) ${colorFilter(options, true)};
  clip-path: inset(0 round ${borderRadius}px);`,
  })
}
