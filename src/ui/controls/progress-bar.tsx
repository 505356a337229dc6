import styles from './progress-bar.module.css'

interface ProgressBarProps {
  label: string
  /** Percent, or indeterminate while nobody can tell. */
  value: number | 'indeterminate'
}

export const ProgressBar = ({ label, value }: ProgressBarProps) => (
  <div
    className={styles.bar}
    role="progressbar"
    aria-label={label}
    aria-valuemin={0}
    aria-valuemax={100}
    aria-valuenow={value === 'indeterminate' ? undefined : value}
  >
    <span style={value === 'indeterminate' ? undefined : { width: `${value}%` }} />
  </div>
)
