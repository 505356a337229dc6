import { readPref, writePref } from './prefs.ts'

export type Appearance = 'system' | 'light' | 'dark'
export type Theme = 'light' | 'dark'

/** Accent palettes, with the accent as it looks on the dark and on the light theme. */
export const PALETTES = [
  { id: 'ink', label: 'Ink', swatch: '#ececf0', swatchLight: '#16161a' },
  { id: 'blue', label: 'Blue', swatch: '#335fff', swatchLight: '#1446ff' },
  { id: 'purple', label: 'Purple', swatch: '#a855f7', swatchLight: '#7c3aed' },
  { id: 'pink', label: 'Pink', swatch: '#ec4899', swatchLight: '#db2777' },
  { id: 'red', label: 'Red', swatch: '#ef4444', swatchLight: '#dc2626' },
  { id: 'orange', label: 'Orange', swatch: '#f97316', swatchLight: '#ea580c' },
  { id: 'graphite', label: 'Graphite', swatch: '#9ca3af', swatchLight: '#6b7280' },
] as const

export type PaletteId = (typeof PALETTES)[number]['id']

/** The look of the window, and how a view changes it. */
export interface AppearanceChoice {
  appearance: Appearance
  onSelectAppearance: (appearance: Appearance) => void
  resolvedTheme: Theme
  palette: PaletteId
  onSelectPalette: (palette: PaletteId) => void
}

/** The palettes to choose from, each with the accent that it would give the page now. */
export const paletteOptions = (theme: Theme) =>
  PALETTES.map(({ id, label, swatch, swatchLight }) => ({
    value: id,
    label,
    color: theme === 'light' ? swatchLight : swatch,
  }))

/** Puts the colours on the page. */
export function showColors(theme: Theme, palette: PaletteId): void {
  const { dataset } = document.documentElement
  dataset.theme = theme
  if (palette === 'ink') delete dataset.palette
  else dataset.palette = palette
}

/** Ids under which earlier versions stored a palette. */
const LEGACY_PALETTE = new Map<unknown, PaletteId>([
  ['default', 'ink'],
  ['yellow', 'ink'],
  ['green', 'ink'],
  ['slate', 'graphite'],
  ['ocean', 'blue'],
])

const isAppearance = (value: unknown): value is Appearance =>
  value === 'system' || value === 'light' || value === 'dark'

/** Moves a profile of an earlier version over at its first call. */
export function readAppearancePref(): Appearance {
  if (readPref<unknown>('appearanceMigrated', false) === true) {
    const appearance = readPref<unknown>('appearance', 'system')
    return isAppearance(appearance) ? appearance : 'system'
  }
  writePref('appearanceMigrated', true)
  const earlier = readPref<unknown>('theme', undefined)
  const appearance = isAppearance(earlier) ? earlier : 'system'
  writePref('appearance', appearance)
  if (!isAppearance(earlier) && readPref<unknown>('themeDefaultIsSystem', false) !== true) {
    writePref('themeDefaultIsSystem', true)
    writePref('theme', 'system')
  }
  return appearance
}

/** Moves a profile from the earlier default palette to ink at its first call. */
export function readPalettePref(): PaletteId {
  const stored = readPref<unknown>('palette', undefined)
  if (readPref<unknown>('paletteDefaultIsInk', false) !== true) {
    writePref('paletteDefaultIsInk', true)
    if (stored === undefined || stored === 'blue' || stored === 'default' || stored === 'ocean') {
      writePref('palette', 'ink')
      return 'ink'
    }
  }
  return PALETTES.find(({ id }) => id === stored)?.id ?? LEGACY_PALETTE.get(stored) ?? 'ink'
}

export const systemTheme = (): Theme => (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light')

export const resolveTheme = (appearance: Appearance): Theme => (appearance === 'system' ? systemTheme() : appearance)

const hexDigits = (channel: number) => channel.toString(16).padStart(2, '0')

/** "#rrggbb" of a hex or rgb colour, or null for any other notation. */
export function cssColorToHex(text: string): string | null {
  const color = text.trim().toLowerCase()
  if (/^#[0-9a-f]{6}$/.test(color)) return color
  if (/^#[0-9a-f]{3}$/.test(color)) return color.replace(/[0-9a-f]/g, '$&$&')
  const channels = /^rgba?\(\s*([\d.]+)\s*[\s,/]\s*([\d.]+)\s*[\s,/]\s*([\d.]+)/.exec(color)?.slice(1).map(Number)
  if (!channels || channels.some(Number.isNaN)) return null
  return `#${channels.map((channel) => hexDigits(Math.min(255, Math.round(channel)))).join('')}`
}

/** The window's ground, in which the title bar is painted outside macOS. */
export const readResolvedBgHex = (): string | null =>
  cssColorToHex(getComputedStyle(document.documentElement).getPropertyValue('--bg'))
