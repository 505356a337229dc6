// The style sheets of the looks in which a light travels. All of their motion is CSS animation.
import {
  getColorGradients,
  getInnerGradients,
  getLineBloomGradients,
  getLineColorGradients,
  getLineInnerGradients,
  getSmallColorGradients,
  getSmallInnerGradients,
} from './gradients.ts'
import { sizeThemePresets } from './presets.ts'
import {
  type BeamLook,
  type BeamStyleOptions,
  beamSheet,
  colorFilter,
  registration,
  ringMask,
  scaleBlur,
} from './style-rules.ts'

/** Animates a custom property from one value to another, for ever. */
interface Motion {
  /**
   * Becomes part of both the custom property and the keyframes name, so it must differ between the
   * motions of one sheet.
   */
  name: string
  syntax: 'number' | 'angle'
  /**
   * Serves twice, as the first keyframe and as the initial value of the registered property. It
   * must therefore fit the syntax: an angle needs its unit, a number has none.
   */
  from: string
  to: string
  /** Duration, easing and direction. */
  timing: string
}

/**
 * The seconds are those of one leg. Because of the alternation, a full swing there and back takes
 * twice as long.
 */
const swing = (seconds: number) => `${seconds.toFixed(2)}s ease-in-out alternate`

/**
 * Registers a property for each motion, writes its keyframes and lists its animation for the host.
 * The three agree only through the name and the id. The hue gets no registration here, since
 * beamSheet already writes one.
 */
function animated(
  { id, staticColors, hueRange }: BeamStyleOptions,
  motions: Motion[],
): Pick<BeamLook, 'definitions' | 'animations'> {
  const hue: Motion = { name: 'hue', syntax: 'angle', from: `${-hueRange}deg`, to: `${hueRange}deg`, timing: swing(6) }
  // With static colours the filter has no hue rotation and beamSheet registers no hue property, so
  // hue keyframes would have nothing to drive.
  const all = staticColors ? motions : [...motions, hue]
  return {
    definitions: [
      ...motions.map(({ name, syntax, from }) => registration(`--beam-${name}-${id}`, syntax, from)),
      ...all.map(({ name, from, to }) => {
        // The keyframes change this property smoothly only because it is registered with a type.
        // Unregistered, it would jump from one value to the other halfway through.
        const prop = `--beam-${name}-${id}`
        return `@keyframes beam-${name}-${id} { from { ${prop}: ${from}; } to { ${prop}: ${to}; } }`
      }),
    ],
    animations: all.map(({ name, timing }) => `beam-${name}-${id} ${timing} infinite`),
  }
}

const innerGlow = (options: BeamStyleOptions, background: string, window: string) => `
  z-index: 1;
  background: ${background};
  box-shadow: inset 0 0 6px ${sizeThemePresets[options.size][options.theme].innerShadow};
  mask: ${window};
  filter: ${colorFilter(options)};`

/** The colours lie still around the border, and a window with a long tail circles over them. */
function circlingLight(options: BeamStyleOptions, colors: string, innerColors: string): string {
  const { id, duration, glowSize } = options
  // The rest of the ring stays at alpha 0.2 (#0003), the light is full from 70% to 88%, and both
  // ends of the gradient match, so no seam shows. The angle grows clockwise, which puts the slow
  // rise behind the light and the short fall in front of it.
  const window = `conic-gradient(from var(--beam-angle-${id}), #0003, #0003 20%, #000 70%, #000 88%, #0003)`
  return beamSheet(options, {
    ...animated(options, [
      { name: 'angle', syntax: 'angle', from: '0deg', to: '360deg', timing: `${duration}s linear` },
    ]),
    stroke: `${ringMask(options, window)}
  z-index: 2;
  background: ${colors};
  filter: ${colorFilter(options)};`,
    inner: innerGlow(options, innerColors, window),
    bloom: `
  z-index: -1;
  background: ${colors};
  filter: blur(${scaleBlur(6, glowSize)}) ${colorFilter(options)};`,
  })
}

/**
 * Only the gradients are chosen here. Border width, opacities and inner shadow still follow the
 * size in the options.
 */
export const generateSmallVariantCSS = (options: BeamStyleOptions): string =>
  circlingLight(options, getSmallColorGradients(options.colorVariant), getSmallInnerGradients(options.colorVariant))

export const generateBorderVariantCSS = (options: BeamStyleOptions): string =>
  circlingLight(options, getColorGradients(options.colorVariant), getInnerGradients(options.colorVariant))

/**
 * In degrees to either side: a range of 30 becomes 13, while 10 stays 10.
 */
const MAX_LINE_HUE_RANGE = 13

/** The light enters at one end of the bottom edge and leaves at the other. Spikes show where it passes. */
export function generateLineVariantCSS(options: BeamStyleOptions): string {
  const { id, theme, colorVariant, duration, hueRange, glowSize } = options
  // The ellipse sits on the bottom edge, and x is a share of the layer's width. At 300px, x from
  // -0.4 to 1.4 moves the centre from -120px to 420px. With its radius of 110px the ellipse is
  // then outside at both ends, which hides the restart of the loop.
  const window = `radial-gradient(ellipse 110px 70px at calc(var(--beam-x-${id}) * 100%) 100%, #000 30%, transparent)`
  const number = (name: string, from: number, to: number, timing: string): Motion => ({
    name,
    syntax: 'number',
    from: `${from}`,
    to: `${to}`,
    timing,
  })
  // With a duration of 2 seconds, the legs of w, h, spike and spike2 last 1.00, 0.74, 0.42 and
  // 0.58 seconds. So w peaks in the middle of each pass, while the others drift against it. The
  // hue range is capped in a copy of the options that only the keyframes see; the filters read the
  // animated property.
  return beamSheet(options, {
    ...animated({ ...options, hueRange: Math.min(hueRange, MAX_LINE_HUE_RANGE) }, [
      number('x', -0.4, 1.4, `${duration}s linear`),
      number('w', 0.7, 1.4, swing(duration / 2)),
      number('h', 0.8, 1.2, swing(duration * 0.37)),
      number('spike', 0.7, 1.2, swing(duration * 0.21)),
      number('spike2', 1.2, 0.7, swing(duration * 0.29)),
    ]),
    stroke: `${ringMask(options)}
  z-index: 2;
  background: ${getLineColorGradients(colorVariant, theme, id)};
  filter: ${colorFilter(options)};`,
    inner: innerGlow(options, getLineInnerGradients(colorVariant, id), window),
    bloom: `
  z-index: 1;
  background: ${getLineBloomGradients(colorVariant, theme, id)};
  mask: ${window};
  filter: blur(${scaleBlur(2, glowSize)}) ${colorFilter(options)};`,
  })
}
