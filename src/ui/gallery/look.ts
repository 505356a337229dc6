import type { Appearance, PaletteId } from '../base/appearance.ts'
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
