import { type ComponentProps, type ReactNode, useId } from 'react'
import { Disclosure } from './disclosure.tsx'
import { Note } from './note.tsx'
import styles from './rows.module.css'
import { Switch } from './switch.tsx'

/** A card of rows, under its title if it has one. */
export function SettingsSection({ title, children }: { title?: string; children: ReactNode }) {
  const titleId = useId()
  return (
    <section aria-labelledby={title && titleId}>
      {title && (
        <h3 id={titleId} className={styles.title}>
          {title}
        </h3>
      )}
      <div className={styles.card}>{children}</div>
    </section>
  )
}

interface SettingsRowProps {
  label: ReactNode
  hint?: string
  /** Shows the setting as it is and lets nobody change it. */
  locked?: boolean
  children?: ReactNode
}

/** A setting's name, and its control at the end of the row. */
export const SettingsRow = ({ label, hint, locked = false, children }: SettingsRowProps) => (
  <div className={styles.row} data-locked={locked}>
    <div className={styles.words}>
      {label}
      {hint && <Note>{hint}</Note>}
    </div>
    {children}
  </div>
)

interface SwitchRowProps extends Pick<SettingsRowProps, 'label' | 'locked'> {
  checked: boolean
  onChange: (checked: boolean) => void
}

export const SwitchRow = ({ label, checked, onChange, locked = false }: SwitchRowProps) => (
  <label className={styles.row} data-locked={locked}>
    <span className={styles.words}>{label}</span>
    <Switch checked={checked} onChange={onChange} disabled={locked} />
  </label>
)

export const DisclosureRow = (props: ComponentProps<typeof Disclosure>) => (
  <Disclosure {...props} className={styles.row} />
)

/** Anything in a section that is not a row: a form, a list, a note. */
export const SettingsBlock = ({ children }: { children: ReactNode }) => <div className={styles.block}>{children}</div>
