import { resolveTheme } from '../base/appearance.ts'
import { SettingsSection, SwitchRow } from '../controls/rows.tsx'
import type { GalleryArea } from '../gallery/area.ts'
import { Column } from '../gallery/layout.tsx'
import { changeLook, useLook } from '../gallery/look.ts'
import { AppearanceTab } from './appearance-tab.tsx'

function Appearances() {
  const { appearance, palette } = useLook()
  return (
    <AppearanceTab
      appearance={appearance}
      onSelectAppearance={(next) => changeLook({ appearance: next })}
      resolvedTheme={resolveTheme(appearance)}
      palette={palette}
      onSelectPalette={(next) => changeLook({ palette: next })}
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
