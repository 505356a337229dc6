export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** Top left, top right, bottom right, bottom left. */
type Radii = [number, number, number, number]

/** The largest corner radius up to `r` that fits the box. */
export const pillRadius = (r: number, w: number, h: number): number => Math.max(0, Math.min(r, w / 2, h / 2))

export const normalizeRadius = (radius: number | Radii): Radii =>
  typeof radius === 'number' ? [radius, radius, radius, radius] : radius

/** The element's computed corner radii in pixels; a percentage counts of the shorter side. */
export function measureRadius(element: Element, w: number, h: number): Radii {
  const style = getComputedStyle(element)
  const pixels = (radius: string) => {
    const [horizontal = ''] = radius.split(' ')
    const value = Number.parseFloat(horizontal) || 0
    return horizontal.endsWith('%') ? (value / 100) * Math.min(w, h) : value
  }
  return [
    pixels(style.borderTopLeftRadius),
    pixels(style.borderTopRightRadius),
    pixels(style.borderBottomRightRadius),
    pixels(style.borderBottomLeftRadius),
  ]
}

/** The nearest multiple of the step. */
export const q = (value: number, step: number): number => Math.round(value / step) * step

/** Equal for boxes that differ by less than half a pixel in place and a pixel in size. */
export const geomKey = ({ x, y, w, h, r }: Box & { r: number }): string =>
  [2 * x, 2 * y, w, h, r].map(Math.round).join(',')

/** Where layout puts the element within the ancestor, whatever its transforms. */
export function offsetTo(element: HTMLElement, ancestor: Element): { x: number; y: number } {
  const offset = { x: 0, y: 0 }
  let node: Element | null = element
  while (node instanceof HTMLElement && node !== ancestor && ancestor.contains(node)) {
    offset.x += node.offsetLeft
    offset.y += node.offsetTop
    node = node.offsetParent
  }
  return offset
}
