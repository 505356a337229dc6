/** The colours of a list of channels such as "255 50 100, 40 140 255". */
export const rgbList = (list: string): string[] =>
  list.split(',').map((channels) => `rgb(${channels.trim().replaceAll(' ', ', ')})`)

export const greys = (...levels: number[]): string[] => levels.map((level) => `rgb(${level}, ${level}, ${level})`)

const isRgb = (color: string) => color.startsWith('rgb(')
const toRgba = (rgb: string, alpha: number | string) => `rgba(${rgb.slice(4, -1)}, ${alpha})`

export const mix = (color: string, share: string, other = 'transparent'): string =>
  `color-mix(in srgb, ${color} ${share}, ${other})`

/** A colour that has an alpha of its own keeps it. */
export function withColorAlpha(color: string, alpha: number): string {
  if (color.startsWith('rgba(')) return color
  return isRgb(color) ? toRgba(color, alpha) : mix(color, `${Math.round(alpha * 100)}%`)
}

export type Quad = 'tl' | 'tr' | 'bl' | 'br'

/** The colour at the animated opacity of one corner of a glow. */
export function withAlphaVar(color: string, quad: Quad, id: string): string {
  const alpha = `var(--bop-${quad}-${id})`
  return isRgb(color) ? toRgba(color, alpha) : mix(color, `calc(${alpha} * 100%)`)
}

/** The deeper form of an "rgb(…)" colour, for the light theme. */
export const darken = (rgb: string): string => rgb.replace(/\d+/g, (channel) => `${Math.round(Number(channel) * 0.72)}`)

/** Round and round the list, so that every index has an item. */
export const cyclic = <Item>(list: readonly Item[], index: number): Item => list.at(index % list.length) as Item

/** One colour for each alpha. */
export const withAlphas = (colors: string[], alphas: number[]): string[] =>
  alphas.map((alpha, i) => withColorAlpha(cyclic(colors, i), alpha))

export const mapValues = <Key extends string, From, To>(
  record: Record<Key, From>,
  map: (value: From, key: Key) => To,
) =>
  Object.fromEntries(Object.entries<From>(record).map(([key, value]) => [key, map(value, key as Key)])) as Record<
    Key,
    To
  >
