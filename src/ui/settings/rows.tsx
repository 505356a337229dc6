import { type ReactNode, useId } from 'react'
import { Switch } from '../shell/controls/switch.tsx'
import styles from './rows.module.css'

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

/** A setting's name, and its control at the end of the row. */
export const SettingsRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className={styles.row}>
    {label}
    {children}
  </div>
)

interface SwitchRowProps {
  label: string
  checked: boolean
  onChange: (checked: boolean) => void
  /** Shows the setting as it is and lets nobody change it. */
  locked?: boolean
}

export const SwitchRow = ({ label, checked, onChange, locked = false }: SwitchRowProps) => (
  <label className={styles.row} data-locked={locked}>
    {label}
    <Switch checked={checked} onChange={onChange} disabled={locked} />
  </label>
)
