import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import {
  type Appearance,
  readAppearancePref,
  readPalettePref,
  readResolvedBgHex,
  resolveTheme,
  showColors,
  systemTheme,
  type Theme,
} from '../base/appearance.ts'
import { tesselyn } from '../base/bridges.ts'
import { writePref } from '../base/prefs.ts'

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

  // At the start, too: the page puts the stored colours on before this runs, and knows no names of earlier versions.
  useEffect(() => {
    writePref('appearance', appearance)
    writePref('theme', appearance)
  }, [appearance])
  useEffect(() => writePref('palette', palette), [palette])

  useLayoutEffect(() => {
    showColors(theme, palette)

    if (tesselyn().platform === 'darwin') return
    const frame = requestAnimationFrame(() => tesselyn().setTitleBarTheme(theme, readResolvedBgHex() ?? undefined))
    return () => cancelAnimationFrame(frame)
  }, [theme, palette])

  return useMemo(
    () => ({
      appearance,
      onSelectAppearance: setAppearance,
      palette,
      onSelectPalette: setPalette,
      resolvedTheme: theme,
    }),
    [appearance, palette, theme],
  )
}
