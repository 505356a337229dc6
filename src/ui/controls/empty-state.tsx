import type { ReactNode } from 'react'
import { Button } from './button.tsx'
import styles from './empty-state.module.css'

interface EmptyStateProps {
  title: string
  detail?: string
  icon?: ReactNode
  actionLabel?: string
  onAction?: () => void
}

export const EmptyState = ({ title, detail, icon, actionLabel, onAction }: EmptyStateProps) => (
  <div className={styles.empty}>
    {icon}
    <p className={styles.title}>{title}</p>
    {detail && <p className={styles.detail}>{detail}</p>}
    {actionLabel && onAction && (
      <Button kind="ghost" className={styles.action} onClick={onAction}>
        {actionLabel}
      </Button>
    )}
  </div>
)
