/*
 * Draws a small label in a span, whose tone the stylesheet reads from data-tone.
 */
import type { ReactNode } from 'react'
import styles from './badge.module.css'

interface BadgeProps {
  tone?: 'neutral' | 'accent' | 'danger' | 'success' | 'warning'
  children: ReactNode
}

export const Badge = ({ tone = 'neutral', children }: BadgeProps) => (
  <span className={styles.badge} data-tone={tone}>
    {children}
  </span>
)
