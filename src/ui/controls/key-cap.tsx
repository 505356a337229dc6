import { Fragment, type ReactNode } from 'react'
import { bindingParts } from '../base/keybindings.ts'
import styles from './key-cap.module.css'

export const KeyCap = ({ children }: { children: ReactNode }) => <kbd className={styles.cap}>{children}</kbd>

interface KeyCapsProps {
  /** As the caps read, such as "Ctrl" and "Enter". */
  keys: string[]
  /** On an accent-coloured button. */
  onAccent?: boolean
}

/** Beside the words of a button: the keys that press it. */
export const KeyCaps = ({ keys, onAccent = false }: KeyCapsProps) => (
  <span className={styles.caps} data-on-accent={onAccent} aria-hidden>
    {keys.map((key) => (
      <Fragment key={key}>
        <KeyCap>{key}</KeyCap>{' '}
      </Fragment>
    ))}
  </span>
)

interface KbdHintsProps extends Pick<KeyCapsProps, 'onAccent'> {
  /** Such as "Mod+Enter". */
  binding: string
}

export const KbdHints = ({ binding, onAccent }: KbdHintsProps) => (
  <KeyCaps keys={bindingParts(binding)} onAccent={onAccent} />
)
