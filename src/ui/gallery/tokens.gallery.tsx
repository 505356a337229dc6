import type { CSSProperties } from 'react'
import type { GalleryArea } from './area.ts'
import styles from './tokens.gallery.module.css'

/** Token names, each on a sample that shows it in one of these ways. */
const samples = (property: '--sample' | '--radius' | '--shadow', names: string) => (
  <div className={styles.grid}>
    {names.split(' ').map((name) => (
      <span key={name} className={styles.sample} style={{ [property]: `var(--${name})` } as CSSProperties}>
        {name}
      </span>
    ))}
  </div>
)

const TYPE = [
  ['type-display', 'Good morning, Ada'],
  ['type-heading', 'Release notes'],
  ['type-title', 'Rename project'],
  ['type-reading', 'I moved the hinge to the left edge, so that the door opens away from whoever touches it.'],
  ['type-body', 'New chat'],
  ['type-small', 'Reconnecting to Studio…'],
  ['type-tiny', '3m ago'],
  ['type-code', 'door.Touched:Connect(open) -- 0O 1lI'],
]

export const area: GalleryArea = {
  title: 'Tokens',
  cards: {
    Surfaces: samples('--sample', 'bg surface bg-elevated sunken raised control-fill fill fill-hover'),
    Colours: samples(
      '--sample',
      'text text-muted text-faint accent accent-hover accent-text accent-soft border border-strong danger danger-fill danger-soft success success-soft warning warning-soft',
    ),
    Type: TYPE.map(([name, words]) => (
      <div key={name} className={styles.type}>
        <code>{name}</code>
        <span style={{ font: `var(--${name})` }}>{words}</span>
      </div>
    )),
    Radii: samples('--radius', 'radius-sm radius-md radius-lg radius-full'),
    Shadows: samples('--shadow', 'shadow-raised shadow-popup shadow-dialog'),
  },
}
