/*
 * Draws a keyboard shortcut as a row of key caps, one for each part of the binding.
 */
import type { ReactNode } from 'react'
import { bindingParts } from '../keybindings.ts'
import styles from './key-cap.module.css'

export const KeyCap = ({ children }: { children: ReactNode }) => <kbd className={styles.cap}>{children}</kbd>

interface KbdHintsProps {
  /** Such as "Mod+Enter". */
  binding: string
  /** On an accent-coloured button. */
  onAccent?: boolean
}

/**
 * Hidden from assistive technology, so the shortcut is visual only. Parts serve as React keys and
 * must not repeat.
 */
export const KbdHints = ({ binding, onAccent = false }: KbdHintsProps) => (
  <span className={styles.caps} data-on-accent={onAccent} aria-hidden>
    {bindingParts(binding).map((part) => (
      <KeyCap key={part}>{part}</KeyCap>
    ))}
  </span>
)
