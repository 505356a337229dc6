import { IconLoader } from '../base/icons.tsx'
import styles from './spinner.module.css'

interface SpinnerProps {
  size?: number
  /** Announced; leave it out where words beside the spinner say what is awaited. */
  label?: string
  className?: string
}

export const Spinner = ({ size = 16, label, className = '' }: SpinnerProps) => (
  <IconLoader
    size={size}
    strokeWidth={2}
    className={`${styles.spinner} ${className}`}
    {...(label && { role: 'status', 'aria-label': label, 'aria-hidden': false })}
  />
)
