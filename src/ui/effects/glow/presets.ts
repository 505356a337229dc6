import type { Theme } from '../../base/appearance.ts'

/**
 * The looks of a glow. A light travels around the border of a small control ("sm") or a card ("md"), or along the
 * bottom edge ("line"); or the glow breathes, outside or inside the border.
 */
export type BeamSize = 'sm' | 'md' | 'line' | PulseSize
export type PulseSize = 'pulse-outside' | 'pulse-inner'

interface ThemePreset {
  /** Opacity factors of the three layers: the ring on the border, the glow beside it, and the wide bloom. */
  strokeOpacity: number
  innerOpacity: number
  bloomOpacity: number
  innerShadow: string
  saturation: number
  brightness?: number
}

const preset = (
  [strokeOpacity, innerOpacity, bloomOpacity]: [number, number, number],
  innerShadow: string,
  saturation: number,
  brightness?: number,
): ThemePreset => ({ strokeOpacity, innerOpacity, bloomOpacity, innerShadow, saturation, brightness })

export const sizeThemePresets: Record<BeamSize, Record<Theme, ThemePreset>> = {
  sm: {
    dark: preset([0.46, 0.24, 0.38], 'rgba(255, 255, 255, 0.3)', 1.2),
    light: preset([0.12, 0.3, 0.16], 'rgba(0, 0, 0, 0.14)', 1.8),
  },
  md: {
    dark: preset([0.26, 0.42, 0.24], 'rgba(255, 255, 255, 0.27)', 1.2),
    light: preset([0.12, 0.26, 0.34], 'rgba(0, 0, 0, 0.14)', 1.5),
  },
  line: {
    dark: preset([1.14, 0.7, 0.8], 'rgba(255, 255, 255, 0.1)', 1.2),
    light: preset([0.16, 0.32, 0.3], 'rgba(0, 0, 0, 0.14)', 1.95),
  },
  'pulse-outside': {
    dark: preset([0.94, 0.34, 0.3], 'transparent', 1.2, 1.9),
    light: preset([1.96, 1.04, 0.42], 'transparent', 0.6, 1.7),
  },
  'pulse-inner': {
    dark: preset([1.54, 0.44, 0.66], 'transparent', 1.2, 0.75),
    light: preset([0.32, 0.4, 0.8], 'transparent', 0.75, 1.3),
  },
}

/** In pixels, and the duration in seconds. */
export const sizePresets: Record<BeamSize, { borderRadius: number; borderWidth: number; duration: number }> = {
  sm: { borderRadius: 32, borderWidth: 1, duration: 1.96 },
  md: { borderRadius: 16, borderWidth: 1, duration: 1.96 },
  line: { borderRadius: 16, borderWidth: 1, duration: 3.1 },
  'pulse-outside': { borderRadius: 16, borderWidth: 1, duration: 2.3 },
  'pulse-inner': { borderRadius: 16, borderWidth: 1, duration: 2.3 },
}
