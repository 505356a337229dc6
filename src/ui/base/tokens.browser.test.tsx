import './tokens.css'
import { afterEach, expect, test } from 'vitest'
import { PALETTES } from './appearance.ts'

const root = document.documentElement

afterEach(() => {
  delete root.dataset.theme
  delete root.dataset.palette
})

const brush = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })

/** What the eye sees where these colours lie on each other, the first at the bottom. */
function seen(...layers: string[]): number[] {
  if (!brush) throw new Error('No canvas to mix colours on.')
  for (const layer of layers) {
    root.style.color = layer.startsWith('--') ? `var(${layer})` : layer
    brush.fillStyle = getComputedStyle(root).color
    brush.fillRect(0, 0, 1, 1)
  }
  root.style.color = ''
  return [...brush.getImageData(0, 0, 1, 1).data.slice(0, 3)]
}

function luminance(color: number[]): number {
  const [red = 0, green = 0, blue = 0] = color.map((channel) => {
    const part = channel / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function contrast(text: string, ground: string[]): number {
  const [light = 0, dark = 0] = [luminance(seen(...ground, text)), luminance(seen(...ground))].sort((a, b) => b - a)
  return (light + 0.05) / (dark + 0.05)
}

const SURFACES = ['--bg', '--surface', '--bg-elevated', '--sunken']
const WORDS = ['--text', '--text-muted', '--text-faint', '--danger', '--success', '--warning', '--accent-text']

const PAIRS: [text: string, ground: string[]][] = [
  ...WORDS.flatMap((text) =>
    SURFACES.flatMap((surface): [string, string[]][] => [
      [text, [surface]],
      [text, [surface, '--fill-hover']],
    ]),
  ),
  ...['accent', 'danger', 'success', 'warning'].flatMap((tone) =>
    SURFACES.map((surface): [string, string[]] => [
      tone === 'accent' ? '--accent-text' : `--${tone}`,
      [surface, `--${tone}-soft`],
    ]),
  ),
  ['--text-on-accent', ['--accent']],
  ['--text-on-accent', ['--accent-hover']],
  ['--text', ['--raised']],
  ['--text', ['--control-fill']],
  ['#ffffff', ['--danger-fill']],
  ...['--found', '--found-current'].map((mark): [string, string[]] => ['--text', ['--surface', mark]]),
]

const MARKS = ['--danger-mark', '--success-mark', '--warning-mark', '--unread-mark', '--focus']

const tooFaint = (pairs: typeof PAIRS, least: number) =>
  pairs
    .map(([text, ground]) => ({ name: `${text} on ${ground.join(' + ')}`, contrast: contrast(text, ground) }))
    .filter((pair) => pair.contrast < least)

test.each(PALETTES.flatMap(({ id }) => [[id, 'dark'] as const, [id, 'light'] as const]))(
  'words can be read and marks be seen in %s, %s',
  (palette, theme) => {
    root.dataset.theme = theme
    if (palette !== 'ink') root.dataset.palette = palette
    expect(tooFaint(PAIRS, 4.5)).toEqual([])
    expect(
      tooFaint(
        MARKS.flatMap((mark) => SURFACES.map((surface): [string, string[]] => [mark, [surface]])),
        3,
      ),
    ).toEqual([])
  },
)

test('the accent is the colour that the palette was chosen by', () => {
  for (const { id, swatch, swatchLight } of PALETTES) {
    if (id !== 'ink') root.dataset.palette = id
    for (const [theme, color] of [
      ['dark', swatch],
      ['light', swatchLight],
    ] as const) {
      root.dataset.theme = theme
      expect(seen('--accent'), `${id}, ${theme}`).toEqual(seen(color))
    }
  }
})
