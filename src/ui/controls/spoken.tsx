import type { ComponentProps } from 'react'
import styles from './spoken.module.css'

/** Words for a screen reader only, where the screen shows the same in another way. */
export const Spoken = (props: ComponentProps<'span'>) => <span {...props} className={styles.spoken} />

/** Names a control that shows its value. As with a native select, the value is read after the name. */
export const SpokenLabel = ({ htmlFor, children }: { htmlFor: string; children: string }) => (
  <label htmlFor={htmlFor} className={styles.spoken}>
    {children}
  </label>
)
