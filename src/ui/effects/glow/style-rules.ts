// What the style sheets of all looks have in common. Every rule and name carries the id of its one glow.
import type { Theme } from '../../base/appearance.ts'
import type { ColorVariant } from './palettes.ts'
import { type BeamSize, sizePresets, sizeThemePresets } from './presets.ts'

export interface BeamStyleOptions {
  id: string
  size: BeamSize
  theme: Theme
  colorVariant: ColorVariant
  /** Whether the hue stays as it is. */
  staticColors: boolean
  borderRadius: number
  /** In seconds. */
  duration: number
  brightness: number
  saturation: number
  /** How far the hue of a travelling light swings, in degrees. */
  hueRange: number
  /** Factor of the blur radii. */
  glowSize: number
}

export const scaleBlur = (base: number, glowSize: number): string => `${base * glowSize}px`

/** Typed, so that it can be animated; inherited, so that the host's value reaches its layers. */
export const registration = (prop: string, syntax: 'number' | 'length' | 'angle', initial: string): string =>
  `@property ${prop} { syntax: "<${syntax}>"; initial-value: ${initial}; inherits: true; }`

export function colorFilter({ id, staticColors, brightness, saturation }: BeamStyleOptions, isTunable = false): string {
  const factor = (name: string, value: number) =>
    isTunable ? `var(--beam-glow-${name}, ${value.toFixed(2)})` : value.toFixed(2)
  const hue = staticColors ? '' : `hue-rotate(calc(var(--beam-hue-base, 0deg) + var(--beam-hue-${id}))) `
  return `${hue}brightness(${factor('brightness', brightness)}) saturate(${factor('saturate', saturation)})`
}

/** Leaves only a ring on the border of the layer, and of that only what `window` lets through. */
export const ringMask = ({ size }: BeamStyleOptions, window = 'linear-gradient(#000 0 0)'): string => `
  padding: ${sizePresets[size].borderWidth}px;
  mask: ${window} intersect, linear-gradient(#000 0 0) content-box exclude, linear-gradient(#000 0 0);`

/** The selectors of the host and its three layers. */
const withLayers = (host: string) =>
  [host, `${host}::after`, `${host}::before`, `${host} > [data-beam-bloom]`].join(',\n')

const pausedAnimationsRule = (id: string) => `
${withLayers(`[data-beam="${id}"][data-paused]`)} {
  animation-play-state: paused !important;
}`

const pulseWrapperAnimation = (id: string, name: string, seconds: number) => `${name}-${id} ${seconds}s ease forwards`

export interface BeamLook {
  /** Property registrations and keyframes. */
  definitions: string[]
  /** What runs on the host beside its fade. */
  animations?: string[]
  /** The declarations of each layer. Without others, a layer covers the host and has its corners. */
  stroke: string
  inner: string
  bloom: string
}

/** The ring is the host's `::after`, the inner glow its `::before`, and the bloom an element of its own. */
export function beamSheet(options: BeamStyleOptions, look: BeamLook): string {
  const { id, size, theme, colorVariant, staticColors, borderRadius } = options
  const host = `[data-beam="${id}"]`
  const shown = `${host}:is([data-active], [data-fading])`
  const fade = `--beam-opacity-${id}`

  const layer = (selector: string, name: 'stroke' | 'inner' | 'bloom') => {
    const factor = sizeThemePresets[size][theme][`${name}Opacity`] * (colorVariant === 'mono' ? 0.5 : 1)
    return `${shown}${selector} {
  content: "";
  display: block;
  position: absolute;
  inset: 0;
  border-radius: inherit;
  pointer-events: none;
  opacity: calc(var(${fade}) * ${factor.toFixed(2)} * var(--beam-${name}-opacity, 1) * var(--beam-strength, 1));${look[name]}
}`
  }
  const entrance = [pulseWrapperAnimation(id, 'beam-fade-in', 0.6), ...(look.animations ?? [])]

  // Under reduced motion the fade never leaves 0, so nothing of the glow is drawn.
  return `${registration(fade, 'number', '0')}
${staticColors ? '' : registration(`--beam-hue-${id}`, 'angle', '0deg')}
${look.definitions.join('\n')}
${host} { border-radius: ${borderRadius}px; }
${host}[data-active] { animation: ${entrance.join(', ')}; }
${host}[data-fading] { animation: ${pulseWrapperAnimation(id, 'beam-fade-out', 0.5)}; }
${layer('::after', 'stroke')}
${layer('::before', 'inner')}
${layer(' > [data-beam-bloom]', 'bloom')}
@keyframes beam-fade-in-${id} { to { ${fade}: 1; } }
@keyframes beam-fade-out-${id} { from { ${fade}: 1; } }
${pausedAnimationsRule(id)}
@media (prefers-reduced-motion: reduce) {
${withLayers(shown)} { animation: none !important; }
}`
}
