/** Draws the game's screens as SVG. */

import type { Rgb, Scene, SceneElement } from './scene.ts'

const color = (rgb: Rgb) => `rgb(${rgb.join(',')})`

const escaped = (text: string) =>
  text.replace(/[<>&"]/g, (char) => `&#${char.charCodeAt(0)};`).replace(/[^\t\n\r\u0020-\ufffd]/gu, '')

const SIDES: Record<string, { anchor: string; share: number }> = {
  Left: { anchor: 'start', share: 0 },
  Center: { anchor: 'middle', share: 0.5 },
  Right: { anchor: 'end', share: 1 },
}
const HEIGHTS: Record<string, number> = { Top: 0, Center: 0.5, Bottom: 1 }

function drawText({ text }: SceneElement): string {
  if (!text) return ''
  const [x, y, width, height] = text.box
  const { anchor, share } = SIDES[text.x] ?? { anchor: 'middle', share: 0.5 }
  const top = y + (height - text.lines.length * text.size) * (HEIGHTS[text.y] ?? 0.5)
  const lines = text.lines.map(
    (line, index) => `<tspan x="${x + width * share}" y="${top + text.size * (index + 0.8)}">${escaped(line)}</tspan>`,
  )
  const weight = text.bold ? ' font-weight="bold"' : ''
  const outline = text.stroke
    ? ` stroke="${color(text.stroke.color)}" stroke-width="${text.stroke.width * 2}" stroke-opacity="${text.stroke.alpha}" paint-order="stroke" stroke-linejoin="round"`
    : ''
  return `<text font-family="Helvetica, Arial, DejaVu Sans, sans-serif" font-size="${text.size * 0.86}"${weight}
    text-anchor="${anchor}" fill="${color(text.color)}" fill-opacity="${text.alpha}"${outline}>${lines.join('')}</text>`
}

/** A picture whose contents are not here: a frame with hills and a sun, in its tint. */
function drawImage({ box: [x, y, width, height], image }: SceneElement): string {
  if (!image) return ''
  const at = (shareX: number, shareY: number) => `${x + width * shareX},${y + height * shareY}`
  return `<g fill="${color(image.tint)}" fill-opacity="${image.alpha * 0.75}" stroke="rgb(60,70,90)" stroke-opacity="${image.alpha * 0.6}">
    <rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${Math.min(width, height) * 0.12}"/>
    <circle cx="${x + width * 0.7}" cy="${y + height * 0.3}" r="${Math.min(width, height) * 0.1}"/>
    <polygon points="${at(0.08, 0.88)} ${at(0.38, 0.4)} ${at(0.56, 0.68)} ${at(0.68, 0.55)} ${at(0.92, 0.88)}"/></g>`
}

function drawElement(element: SceneElement, index: number): string {
  const { box, alpha, radius = 0, border, stroke, gradient, rotation, clip } = element
  const [x, y, width, height] = box
  if (width <= 0 || height <= 0) return ''
  const defs: string[] = []
  let fill = color(element.color)
  if (gradient) {
    const stops = gradient.stops.map(({ at, color: tint }) => {
      const shown = tint.map((channel, channelIndex) => (channel * (element.color[channelIndex] ?? 0)) / 255) as Rgb
      return `<stop offset="${at}" stop-color="${color(shown)}"/>`
    })
    defs.push(
      `<linearGradient id="g${index}" gradientTransform="rotate(${gradient.angle}, 0.5, 0.5)">${stops.join('')}</linearGradient>`,
    )
    fill = `url(#g${index})`
  }
  if (clip) {
    const [left, top, wide, high] = clip
    defs.push(`<clipPath id="c${index}"><rect x="${left}" y="${top}" width="${wide}" height="${high}"/></clipPath>`)
  }
  const edge = stroke ?? (border && { color: border, width: 1, alpha })
  const line = edge ? ` stroke="${color(edge.color)}" stroke-width="${edge.width}" stroke-opacity="${edge.alpha}"` : ''
  const round = Math.min(radius, width / 2, height / 2)
  const shape = `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" fill="${fill}" fill-opacity="${alpha}"${line}/>`
  const turn = rotation ? ` transform="rotate(${rotation}, ${x + width / 2}, ${y + height / 2})"` : ''
  return `${defs.length ? `<defs>${defs.join('')}</defs>` : ''}<g${clip ? ` clip-path="url(#c${index})"` : ''}><g${turn}>${shape}${drawImage(element)}${drawText(element)}</g></g>`
}

export const drawScreen = ({ width, height, elements }: Scene): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${elements.map(drawElement).join('')}</svg>`
