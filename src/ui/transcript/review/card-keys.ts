import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isComposing } from '../../base/keybindings.ts'

/**
 * Keys for a card that waits for the user. They come also while nothing has the focus, and before a focused button of
 * the card gets them. `press` tells whether it used the key.
 */
export function useCardKeys(card: RefObject<HTMLElement | null>, press: (event: KeyboardEvent) => boolean): void {
  const hear = useEffectEvent((event: KeyboardEvent) => {
    const focused = document.activeElement ?? document.body
    const isMeant = focused === document.body || card.current?.contains(focused)
    // The card of a chat out of sight must not be answered by mistake.
    if (isMeant && card.current?.checkVisibility() && !isComposing(event) && press(event)) event.preventDefault()
  })
  useEffect(() => {
    window.addEventListener('keydown', hear, true)
    return () => window.removeEventListener('keydown', hear, true)
  }, [])
}

/** Enter that presses nothing by itself: a focused button takes it for its own. */
export const isPlainEnter = ({ key, target, shiftKey, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean =>
  key === 'Enter' && !(shiftKey || metaKey || ctrlKey || altKey || target instanceof HTMLButtonElement)
