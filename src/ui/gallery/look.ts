import { type Appearance, type AppearanceChoice, type PaletteId, resolveTheme } from '../base/appearance.ts'
import { createStore, useStore } from '../base/store.ts'

interface Look {
  appearance: Appearance
  palette: PaletteId
  textSize: string
}

const query = new URLSearchParams(typeof location === 'undefined' ? '' : location.search)

/** How the gallery looks now. Its address can say how it starts: "?theme=light&palette=blue&text=200%". */
const look = createStore<Look>({
  appearance: (query.get('theme') ?? 'dark') as Appearance,
  palette: (query.get('palette') ?? 'ink') as PaletteId,
  textSize: query.get('text') ?? '100%',
})

export const changeLook = (change: Partial<Look>) => look.set({ ...look.get(), ...change })
export const useLook = () => useStore(look, (now) => now)

/** For the views that let the user choose a look: they change the gallery's. */
export function useAppearanceChoice(): AppearanceChoice {
  const { appearance, palette } = useLook()
  return {
    appearance,
    onSelectAppearance: (next) => changeLook({ appearance: next }),
    resolvedTheme: resolveTheme(appearance),
    palette,
    onSelectPalette: (next) => changeLook({ palette: next }),
  }
}
