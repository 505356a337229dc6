import { Switch as Base } from '@base-ui/react/switch'
import styles from './switch.module.css'

interface SwitchProps {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** Not needed inside a label element. */
  'aria-label'?: string
  'aria-labelledby'?: string
}

export const Switch = ({ checked, onChange, ...rest }: SwitchProps) => (
  <Base.Root className={styles.switch} checked={checked} onCheckedChange={(next) => onChange(next)} {...rest}>
    <Base.Thumb className={styles.thumb} />
  </Base.Root>
)
