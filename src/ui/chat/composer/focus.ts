import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { isInPopup } from '../../shell/controls/popups.ts'
import { useFields } from '../../shell/store.ts'
import type { ChatPanel } from '../panel/controller.ts'

type Field = RefObject<HTMLElement | null>

export function focusField({ current }: Field): void {
  if (!isInPopup(document.activeElement)) current?.focus({ preventScroll: true })
}

/** Nobody has the focus: what had it is gone, or the user pressed on something that takes no keys. */
const isFocusFree = () => document.activeElement === document.body

/** Keeps the caret where the user writes next, but takes it from no other work. */
export function useComposerFocus(panel: ChatPanel, field: Field): void {
  const { panelActive, historyReady, connStatus, review, busy } = useFields(
    panel,
    'panelActive',
    'historyReady',
    'connStatus',
    'review',
    'busy',
  )
  // At once, so that no key is lost when the composer changes its place.
  useLayoutEffect(() => {
    if (panelActive) focusField(field)
  }, [panelActive, field])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may take away what had the focus
  useEffect(() => {
    const isReading = getSelection()?.isCollapsed === false
    if (isFocusFree() && !isReading) focusField(field)
  }, [historyReady, connStatus, review, busy])

  useEffect(() => {
    const back = () => isFocusFree() && focusField(field)
    /** Who begins to write after reading means the composer, unless a card has used the key. */
    const write = ({ key, ctrlKey, metaKey, altKey, defaultPrevented }: KeyboardEvent) => {
      const writes = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey && !defaultPrevented
      if (writes && (isFocusFree() || document.activeElement?.role === 'log')) focusField(field)
    }
    window.addEventListener('focus', back)
    window.addEventListener('keydown', write)
    return () => {
      window.removeEventListener('focus', back)
      window.removeEventListener('keydown', write)
    }
  }, [field])
}
