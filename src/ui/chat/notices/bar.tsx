import type { ReactNode } from 'react'
import { IconClose } from '../../base/icons.tsx'
import { IconButton } from '../../controls/button.tsx'
import styles from './bar.module.css'

interface BarProps {
  /** Names the notice for style rules. */
  name?: string
  tone: 'neutral' | 'accent' | 'warning' | 'danger'
  /** A screen reader interrupts itself to read the notice. */
  isAlert?: boolean
  mark?: ReactNode
  title: string
  detail?: string
  actions?: ReactNode
  onClose?: () => void
  /** Under the words, over the whole width. */
  children?: ReactNode
}

/** One notice above the composer. */
export const Bar = ({ name, tone, isAlert = false, mark, title, detail, actions, onClose, children }: BarProps) => (
  <div className={styles.bar} data-notice={name} data-tone={tone} role={isAlert ? 'alert' : 'status'}>
    <div className={styles.line}>
      {mark && <span className={styles.mark}>{mark}</span>}
      <div className={styles.body}>
        <p className={styles.words}>
          <strong>{title}</strong> {detail && <span>{detail}</span>}
        </p>
        {actions && <div className={styles.actions}>{actions}</div>}
      </div>
      {onClose && (
        <IconButton label="Dismiss" size="small" tooltipSide="top" onClick={onClose}>
          <IconClose size={14} />
        </IconButton>
      )}
    </div>
    {children}
  </div>
)
