import { type AppearanceChoice, paletteOptions } from '../base/appearance.ts'
import { Segments, Swatches } from '../controls/choice-group.tsx'
import styles from './customize-screen.module.css'
import { APPEARANCES } from './setup-choices.ts'

export const LookPicker = ({
  palette,
  onSelectPalette,
  appearance,
  onSelectAppearance,
  resolvedTheme,
}: AppearanceChoice) => (
  <div className={styles.look}>
    <Swatches
      asRadios
      label="Color theme"
      value={palette}
      options={paletteOptions(resolvedTheme)}
      onChange={onSelectPalette}
    />
    <Segments asRadios label="Appearance" value={appearance} options={APPEARANCES} onChange={onSelectAppearance} />
  </div>
)
