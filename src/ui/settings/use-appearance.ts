import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { tesselyn } from '../shell/bridges.ts'
import { writePref } from '../shell/prefs.ts'
import {
  type Appearance,
  type PaletteId,
  readAppearancePref,
  readPalettePref,
  readResolvedBgHex,
  resolveTheme,
  systemTheme,
  type Theme,
} from './appearance.ts'

/** The theme now, also when the system changes its own. */
function useResolvedTheme(appearance: Appearance): Theme {
  const [system, setSystem] = useState(systemTheme)
  useEffect(() => {
    if (appearance !== 'system') return
    const media = matchMedia('(prefers-color-scheme: dark)')
    const look = () => setSystem(systemTheme())
    look()
    media.addEventListener('change', look)
    const stop = tesselyn().onSystemThemeChange(setSystem)
    return () => {
      media.removeEventListener('change', look)
      stop()
    }
  }, [appearance])
  return appearance === 'system' ? system : resolveTheme(appearance)
}

/** Theme and accent, kept in the preferences and put on the page and on the window's title bar. */
export function useAppearance() {
  const [appearance, setAppearance] = useState(readAppearancePref)
  const [palette, setPalette] = useState(readPalettePref)
  const theme = useResolvedTheme(appearance)

  useLayoutEffect(() => {
    const { dataset } = document.documentElement
    dataset.theme = theme
    if (palette === 'ink') delete dataset.palette
    else dataset.palette = palette

    if (tesselyn().platform === 'darwin') return
    const frame = requestAnimationFrame(() => tesselyn().setTitleBarTheme(theme, readResolvedBgHex() ?? undefined))
    return () => cancelAnimationFrame(frame)
  }, [theme, palette])

  return useMemo(
    () => ({
      appearance,
      onSelectAppearance(next: Appearance) {
        writePref('appearance', next)
        // The page reads it under its earlier name before anything is drawn.
        writePref('theme', next)
        setAppearance(next)
      },
      palette,
      onSelectPalette(next: PaletteId) {
        writePref('palette', next)
        setPalette(next)
      },
      resolvedTheme: theme,
    }),
    [appearance, palette, theme],
  )
}
