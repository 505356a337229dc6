// The two glows of the window.
import type { ReactElement } from 'react'
import type { Theme } from '../../base/appearance.ts'
import styles from './beams.module.css'
import { BorderBeam } from './border-beam.tsx'

interface BeamProps {
  theme: Theme
  children: ReactElement
}

const VIVID = { brightness: 2.2, saturation: 1.5 }

interface ComposerBeamProps extends BeamProps {
  /** Glows in the warning colour. */
  warns?: boolean
  /** Something else on screen needs the user's attention. */
  isDimmed?: boolean
}

/** Breathes in the accent colour, in the dark theme only. In the light theme it asks for no frame. */
export const ComposerBorderBeam = ({ theme, warns = false, isDimmed = false, children }: ComposerBeamProps) => (
  <BorderBeam
    className={warns ? `${styles.composerBeam} ${styles.warns}` : styles.composerBeam}
    strength={isDimmed ? 0.15 : 1}
    size="pulse-outside"
    colorVariant="accent"
    staticColors
    borderRadius={14}
    active={theme === 'dark'}
    {...VIVID}
  >
    {children}
  </BorderBeam>
)

export const StopButtonBeam = ({ theme, active, children }: BeamProps & { active: boolean }) => (
  <BorderBeam
    className={styles.stopBeam}
    size="sm"
    theme={theme}
    glowSize={1.6}
    borderRadius={15}
    active={active}
    {...VIVID}
  >
    {children}
  </BorderBeam>
)
