import { type Appearance, type PaletteId, paletteOptions, type Theme } from '../base/appearance.ts'
import { IconMonitor, IconMoon, IconSun } from '../base/icons.tsx'
import { readHideWelcomeName, usePref, writeHideWelcomeName } from '../base/prefs.ts'
import { Segments, Swatches } from '../controls/choice-group.tsx'
import { SettingsRow, SettingsSection, SwitchRow } from '../controls/rows.tsx'

export const APPEARANCE_OPTIONS: readonly { value: Appearance; label: string; icon: React.ReactNode }[] = [
  { value: 'system', label: 'System', icon: <IconMonitor /> },
  { value: 'light', label: 'Light', icon: <IconSun /> },
  { value: 'dark', label: 'Dark', icon: <IconMoon /> },
]

export interface AppearanceTabProps {
  appearance: Appearance
  onSelectAppearance: (appearance: Appearance) => void
  resolvedTheme: Theme
  palette: PaletteId
  onSelectPalette: (palette: PaletteId) => void
}

export const AppearanceTab = ({
  appearance,
  onSelectAppearance,
  resolvedTheme,
  palette,
  onSelectPalette,
}: AppearanceTabProps) => (
  <SettingsSection title="Appearance">
    <SettingsRow label="Theme">
      <Segments label="Appearance mode" value={appearance} options={APPEARANCE_OPTIONS} onChange={onSelectAppearance} />
    </SettingsRow>
    <SettingsRow label="Color">
      <Swatches
        label="Color theme"
        value={palette}
        options={paletteOptions(resolvedTheme)}
        onChange={onSelectPalette}
      />
    </SettingsRow>
    <SwitchRow
      label="Hide name in welcome"
      checked={usePref('hideWelcomeName', readHideWelcomeName)}
      onChange={writeHideWelcomeName}
    />
  </SettingsSection>
)
