import { type KeyboardEvent, type ReactNode, type Ref, useRef } from 'react'
import { flushSync } from 'react-dom'
import { isComposing } from '../../base/keybindings.ts'
import styles from './sidebar.module.css'

interface RenamableProps {
  name: string
  isRenaming: boolean
  /** Gets a new name; never a blank one. */
  onRename: (name: string) => void
  onEnd: () => void
  /** What is there while nothing is renamed. */
  children: (button: Ref<HTMLButtonElement>) => ReactNode
}

/**
 * Swaps a button that shows a name for a field to change it; the menu in which that was chosen puts the focus there.
 * Enter and leaving the field take the name over.
 */
export function Renamable({ name, isRenaming, onRename, onEnd, children }: RenamableProps) {
  const button = useRef<HTMLButtonElement>(null)
  if (!isRenaming) return children(button)

  const end = (text: string) => {
    const next = text.trim()
    if (next) onRename(next)
    onEnd()
  }
  const endByKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if ((event.key !== 'Enter' && event.key !== 'Escape') || isComposing(event.nativeEvent)) return
    const field = event.currentTarget
    event.stopPropagation()
    // The key must not press the button that takes the field's place.
    event.preventDefault()
    flushSync(() => end(event.key === 'Enter' ? field.value : ''))
    button.current?.focus()
  }
  return (
    <input
      className={styles.rename}
      aria-label="Name"
      autoComplete="off"
      spellCheck={false}
      defaultValue={name}
      onFocus={(event) => event.currentTarget.select()}
      onKeyDown={endByKey}
      onBlur={(event) => end(event.currentTarget.value)}
    />
  )
}
