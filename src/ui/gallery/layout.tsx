import type { ReactNode } from 'react'
import styles from './gallery.module.css'

export const Row = ({ children }: { children: ReactNode }) => <div className={styles.row}>{children}</div>
export const Column = ({ children }: { children: ReactNode }) => <div className={styles.column}>{children}</div>
