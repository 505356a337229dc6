import { type ReactNode, useId } from 'react'
import styles from './rows.module.css'
import { Switch } from './switch.tsx'

export function SettingsSection({ title, children }: { title: string; children: ReactNode }) {
  const titleId = useId()
  return (
    <section className={styles.section} aria-labelledby={titleId}>
      <h3 id={titleId} className={styles.title}>
        {title}
      </h3>
      {children}
    </section>
  )
}

interface SettingsRowProps {
  label: string
  /** Shows the setting as it is and lets nobody change it. */
  locked?: boolean
  children: ReactNode
}

/** A setting's name, and its control at the end of the row. */
export const SettingsRow = ({ label, locked = false, children }: SettingsRowProps) => (
  <div className={styles.row} data-locked={locked}>
    {label}
    {children}
  </div>
)

interface SwitchRowProps extends Omit<SettingsRowProps, 'children'> {
  checked: boolean
  onChange: (checked: boolean) => void
}

export const SwitchRow = ({ label, checked, onChange, locked = false }: SwitchRowProps) => (
  <label className={styles.row} data-locked={locked}>
    {label}
    <Switch checked={checked} onChange={onChange} disabled={locked} />
  </label>
)
