import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { isEditable, pastes } from '../../base/keybindings.ts'
import { useStore } from '../../base/store.ts'
import { isInPopup, isModalOpen } from '../../controls/popups.ts'
import type { ChatController } from '../panel/controller.ts'

type Field = RefObject<HTMLElement | null>

export function focusField({ current }: Field): void {
  if (current && !isInPopup(document.activeElement)) current.focus({ preventScroll: true })
}

/** Where the user writes, in the chat on screen. */
let activeField: Field = { current: null }

/** Focuses the active composer, even when the find bar has the focus. */
export function focusComposer(): void {
  if (document.activeElement?.closest('search')) activeField.current?.focus()
  else focusField(activeField)
}

/**
 * For a dialog after which the user may go on writing. After `goOn`, the closing dialog gives the focus to the
 * composer.
 */
export function useFocusAfterDialog() {
  const leadsOn = useRef(false)
  return {
    goOn() {
      leadsOn.current = true
    },
    finalFocus() {
      const next = leadsOn.current && activeField.current
      leadsOn.current = false
      // The find bar was opened while the dialog faded out, and keeps the focus.
      if (document.activeElement?.closest('search')) return false
      return next || true
    },
  }
}

/** Whether no element has the focus: the last one is gone, or the user pressed on something that takes no keys. */
const isFocusFree = () =>
  document.activeElement === document.body && !document.querySelector('[role="dialog"], [role="alertdialog"]')

/** Moves the focus to the composer, unless another element has it. */
export function useComposerFocus(panel: ChatController, field: Field): void {
  const panelActive = useStore(panel, (state) => state.panelActive)
  // At once, so that no key is lost when the composer changes its place.
  useLayoutEffect(() => {
    if (!panelActive) return
    activeField = field
    focusField(field)
  }, [panelActive, field])

  // With every change of the chat something may go away that had the focus: a card, a notice, a queued message.
  useEffect(() => {
    if (!panelActive) return
    let frame = 0
    const take = () => {
      const isReading = getSelection()?.isCollapsed === false
      if (isFocusFree() && !isReading) focusField(field)
    }
    const stop = panel.subscribe(() => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(take)
    })
    return () => {
      stop()
      cancelAnimationFrame(frame)
    }
  }, [panel, panelActive, field])

  useEffect(() => {
    if (!panelActive) return
    const back = () => isFocusFree() && focusField(field)
    /**
     * What is typed or pasted goes to the composer, also from a button, unless a field or a dialog has the focus or a
     * card used the key.
     */
    const write = (event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey, defaultPrevented } = event
      const types = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
      const isMeant = (types || pastes(event)) && !defaultPrevented
      if (isMeant && !isEditable(document.activeElement) && !isModalOpen()) focusField(field)
    }
    window.addEventListener('focus', back)
    window.addEventListener('keydown', write)
    return () => {
      window.removeEventListener('focus', back)
      window.removeEventListener('keydown', write)
    }
  }, [panelActive, field])
}
