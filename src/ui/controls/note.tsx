import type { ReactNode } from 'react'
import styles from './note.module.css'

interface NoteProps {
  /** An error is announced at once, a status politely, a plain note not at all. */
  kind?: 'plain' | 'status' | 'error'
  className?: string
  children: ReactNode
}

const ROLES = { plain: undefined, status: 'status', error: 'alert' }

/** A line of small text beside a control. */
export const Note = ({ kind = 'plain', className = '', children }: NoteProps) => (
  <p className={`${styles.note} ${className}`} role={ROLES[kind]}>
    {children}
  </p>
)
