/** One layer of a CSS box-shadow list, in pixels. */
export interface ShadowLayer {
  x: number
  y: number
  blur: number
  spread: number
  color: string
}

const LENGTH = /^[+-]?(\d+(\.\d*)?|\.\d+)(px)?$/

/** Splits at commas or at whitespace, but not inside parentheses. */
function splitTop(text: string, sep: ',' | ' '): string[] {
  const pieces = ['']
  let depth = 0
  for (const character of text) {
    if (character === '(') depth += 1
    if (character === ')') depth -= 1
    const isSeparator = sep === ',' ? character === ',' : /\s/.test(character)
    if (isSeparator && depth === 0) pieces.push('')
    else pieces[pieces.length - 1] += character
  }
  return pieces.map((piece) => piece.trim()).filter(Boolean)
}

export function parseShadow(text = ''): ShadowLayer[] {
  if (text.trim() === 'none') return []
  return splitTop(text, ',').map((layer) => {
    const lengths: number[] = []
    const words: string[] = []
    for (const token of splitTop(layer, ' ')) {
      if (lengths.length < 4 && LENGTH.test(token)) lengths.push(Number.parseFloat(token))
      else words.push(token)
    }
    const [x = 0, y = 0, blur = 0, spread = 0] = lengths
    return { x, y, blur, spread, color: words.join(' ') || 'rgba(0, 0, 0, 0.35)' }
  })
}

/** CSS drop-shadows have no spread, so the layers with one are left to the SVG filter. */
export function divideShadow(text?: string) {
  const layers = parseShadow(text)
  const shadows = layers.filter(({ spread }) => spread !== 0)
  const reaches = shadows.map(({ x, y, blur, spread }) => Math.max(x, -x, y, -y) + 1.5 * blur + Math.max(0, spread))
  const dropShadows = layers
    .filter(({ spread }) => spread === 0)
    .map(({ x, y, blur, color }) => `drop-shadow(${x}px ${y}px ${blur}px ${color})`)
  return { cssFilter: dropShadows.join(' ') || undefined, shadows, extent: Math.max(0, ...reaches) }
}
