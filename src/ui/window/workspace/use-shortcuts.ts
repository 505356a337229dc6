import { useEffect, useEffectEvent } from 'react'
import { tesselyn } from '../../base/bridges.ts'
import { digitFromKey } from '../../base/chat-order.ts'
import { globalAccelerator, isModOnly, type Keybindings, matchesWindowBinding } from '../../base/keybindings.ts'

/** In this order; the first whose binding fits acts. The other bindings belong to the chat's panel. */
const WINDOW_ACTIONS = ['newChat', 'toggleSidebar', 'commandPalette', 'findInChat', 'chatBack', 'chatForward'] as const

interface Shortcuts {
  bindings: Keybindings
  /** Asked at each key press: a set-up screen or a dialog covers the window. */
  isOff: () => boolean
  actions: Record<(typeof WINDOW_ACTIONS)[number], () => void>
  /** Opens the chat of that number. False when there is none, and the key is left to the page. */
  onDigit: (digit: number) => boolean
}

export function useShortcuts({ bindings, isOff, actions, onDigit }: Shortcuts): void {
  // This one works from everywhere on the desktop.
  const focusShortcut = globalAccelerator(bindings.focusNeedsInput)
  useEffect(() => {
    tesselyn().setFocusNeedsInputShortcut(focusShortcut)
  }, [focusShortcut])

  const press = useEffectEvent((event: KeyboardEvent) => {
    if (isOff()) return
    const action = WINDOW_ACTIONS.find((id) => matchesWindowBinding(event, bindings[id]))
    if (action) {
      event.preventDefault()
      // Held down a moment too long, the key would take back what it just did.
      if (!event.repeat) actions[action]()
      return
    }
    const digit = digitFromKey(event.key)
    if (digit && isModOnly(event) && onDigit(digit)) event.preventDefault()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [])
}
