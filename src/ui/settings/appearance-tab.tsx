import { type Appearance, type AppearanceChoice, paletteOptions } from '../base/appearance.ts'
import { IconMonitor, IconMoon, IconSun } from '../base/icons.tsx'
import { readHideWelcomeName, usePref, writeHideWelcomeName } from '../base/prefs.ts'
import { Segments, Swatches } from '../controls/choice-group.tsx'
import { SettingsRow, SettingsSection, SwitchRow } from '../controls/rows.tsx'

export const APPEARANCE_OPTIONS: readonly { value: Appearance; label: string; icon: React.ReactNode }[] = [
  { value: 'system', label: 'System', icon: <IconMonitor /> },
  { value: 'light', label: 'Light', icon: <IconSun /> },
  { value: 'dark', label: 'Dark', icon: <IconMoon /> },
]

export const AppearanceTab = ({
  appearance,
  onSelectAppearance,
  resolvedTheme,
  palette,
  onSelectPalette,
}: AppearanceChoice) => (
  <SettingsSection>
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
