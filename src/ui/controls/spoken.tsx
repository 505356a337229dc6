import type { ComponentProps } from 'react'
import styles from './spoken.module.css'

/** Words for a screen reader only, where the eye has its answer already. */
export const Spoken = (props: ComponentProps<'span'>) => <span {...props} className={styles.spoken} />
