import { useState } from 'react'
import type { GalleryArea } from '../shell/gallery/area.ts'
import { Column } from '../shell/gallery/layout.tsx'
import { type Appearance, type PaletteId, resolveTheme } from './appearance.ts'
import { AppearanceTab } from './appearance-tab.tsx'
import { SettingsSection, SwitchRow } from './rows.tsx'

function Appearances() {
  const [appearance, setAppearance] = useState<Appearance>('system')
  const [palette, setPalette] = useState<PaletteId>('ink')
  return (
    <AppearanceTab
      appearance={appearance}
      onSelectAppearance={setAppearance}
      resolvedTheme={resolveTheme(appearance)}
      palette={palette}
      onSelectPalette={setPalette}
    />
  )
}

export const area: GalleryArea = {
  title: 'Settings',
  cards: {
    'Appearance tab': (
      <Column>
        <Appearances />
      </Column>
    ),
    'Switch rows': (
      <Column>
        <SettingsSection title="Behaviour">
          <SwitchRow label="On" checked onChange={() => {}} />
          <SwitchRow label="Off" checked={false} onChange={() => {}} />
          <SwitchRow label="Locked" checked locked onChange={() => {}} />
        </SettingsSection>
      </Column>
    ),
  },
}
