import type { ReactNode } from 'react'
import styles from './gallery.module.css'

export const Row = ({ children }: { children: ReactNode }) => <div className={styles.row}>{children}</div>
export const Column = ({ children }: { children: ReactNode }) => <div className={styles.column}>{children}</div>
export const Page = ({ children }: { children: ReactNode }) => <div className={styles.settingsPage}>{children}</div>
/** Stands for the window around a view that covers all of it. */
export const Frame = ({ children }: { children: ReactNode }) => <div className={styles.frame}>{children}</div>
