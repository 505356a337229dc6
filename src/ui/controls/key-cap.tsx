import { Fragment } from 'react'
import { bindingParts } from '../base/keybindings.ts'
import styles from './key-cap.module.css'

/** A modifier glyph, a named key, or the plus key at the end; then what separates it from the next key. */
const KEY = /([⌘⇧⌥]|[^\s+⌘⇧⌥]+|\+$)(\s|\+(?=.))?/g

interface KeyHintProps {
  /** Such as "Ctrl+K", "Ctrl ↵" or "⌘⇧M". */
  hint: string
  /** On an accent-coloured button. */
  onAccent?: boolean
}

/** Every shortcut in the window is drawn this way: one cap for each key. */
export const KeyHint = ({ hint, onAccent = false }: KeyHintProps) => (
  <span className={styles.caps} data-on-accent={onAccent} aria-hidden>
    {[...hint.matchAll(KEY)].map(([, key, separator]) => (
      <Fragment key={key}>
        <kbd className={styles.cap}>{key}</kbd>
        {separator}
      </Fragment>
    ))}
  </span>
)

interface KbdHintsProps extends Pick<KeyHintProps, 'onAccent'> {
  /** Such as "Mod+Enter". */
  binding: string
}

export const KbdHints = ({ binding, onAccent }: KbdHintsProps) => (
  <KeyHint hint={bindingParts(binding).join(' ')} onAccent={onAccent} />
)
