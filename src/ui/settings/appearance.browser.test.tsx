import { beforeEach, expect, test } from 'vitest'
import { cssColorToHex, readAppearancePref, readPalettePref, systemTheme } from '../base/appearance.ts'
import page from '../index.html?raw'

const root = document.documentElement
beforeEach(() => {
  localStorage.clear()
  delete root.dataset.theme
  delete root.dataset.palette
})

const store = (values: Record<string, unknown>) => {
  for (const [key, value] of Object.entries(values)) localStorage.setItem(`tesselyn.${key}`, JSON.stringify(value))
}
const stored = (key: string) => JSON.parse(localStorage.getItem(`tesselyn.${key}`) ?? 'null')

/** Runs what the page runs before it draws anything. */
function startPage() {
  const script = new DOMParser().parseFromString(page, 'text/html').querySelector('script:not([src])')
  new Function(script?.textContent ?? '')()
}

const settled = { themeDefaultIsSystem: true, paletteDefaultIsInk: true }

test.each([
  ['the first start', {}, systemTheme(), undefined, { theme: 'system', palette: 'ink' }],
  ['an old default palette', { palette: 'ocean' }, systemTheme(), undefined, { palette: 'ink' }],
  ['a chosen palette of an older version', { palette: 'pink' }, systemTheme(), 'pink', { palette: 'pink' }],
  ['chosen colours', { ...settled, theme: 'dark', palette: 'ocean' }, 'dark', 'ocean', { palette: 'ocean' }],
  ['the other theme', { ...settled, theme: 'light', palette: 'ink' }, 'light', undefined, {}],
])('the page has its colours before it is drawn: %s', (_, values, theme, palette, left) => {
  store(values)
  startPage()
  expect([root.dataset.theme, root.dataset.palette]).toEqual([theme, palette])
  for (const [key, value] of Object.entries(left)) expect(stored(key)).toBe(value)
})

test('a damaged preference gives the system colours', () => {
  localStorage.setItem('tesselyn.themeDefaultIsSystem', 'true')
  localStorage.setItem('tesselyn.theme', '{broken')
  root.dataset.palette = 'pink'
  startPage()
  expect([root.dataset.theme, root.dataset.palette]).toEqual([systemTheme(), undefined])
})

test.each([
  ['a new profile', {}, 'system'],
  ['an older profile', { theme: 'dark' }, 'dark'],
  ['a profile that was moved over', { appearanceMigrated: true, appearance: 'light', theme: 'dark' }, 'light'],
])('the appearance of %s', (_, values, appearance) => {
  store(values)
  expect(readAppearancePref()).toBe(appearance)
  expect(readAppearancePref()).toBe(appearance)
})

test.each([
  [{}, 'ink'],
  [{ palette: 'blue' }, 'ink'],
  [{ palette: 'slate' }, 'graphite'],
  [{ palette: 'blue', paletteDefaultIsInk: true }, 'blue'],
  [{ palette: 'ocean', paletteDefaultIsInk: true }, 'blue'],
  [{ palette: 'teal', paletteDefaultIsInk: true }, 'ink'],
])('%j reads as the palette %s', (values, palette) => {
  store(values)
  expect(readPalettePref()).toBe(palette)
})

test.each([
  [' #ABCDEF ', '#abcdef'],
  ['#AbC', '#aabbcc'],
  ['rgb(300, 12.6, 0)', '#ff0d00'],
  ['rgba(0 0 0 / 50%)', '#000000'],
  ['rgb(1.2.3, 0, 0)', null],
  ['hsl(0, 0%, 0%)', null],
  ['color-mix(in srgb, red, blue)', null],
])('%s in hex is %s', (text, hex) => {
  expect(cssColorToHex(text)).toBe(hex)
})
