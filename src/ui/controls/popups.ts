import type { Menu } from '@base-ui/react/menu'

/** Keys pressed in a popup or in the find bar belong to it, and never answer the card of the chat behind it. */
const REVIEW_HOTKEY_BLOCKERS = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"], search'

export const isInPopup = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(REVIEW_HOTKEY_BLOCKERS) !== null

/** A popover has the role of a dialog too, but stands at a side of its button and does not block the page. */
const OPEN_MODAL = ':is([role="dialog"], [role="alertdialog"])[data-open]:not([data-side])'

export const isModalOpen = (): boolean => document.querySelector(OPEN_MODAL) !== null

/** Where focus goes when a popup closes. */
export type FinalFocus = Menu.Popup.Props['finalFocus']

/** The same for a popup that fades away slowly: a dialog that a choice has opened meanwhile keeps the focus. */
export const unlessInDialog = (next: FinalFocus): FinalFocus =>
  next &&
  ((how) => {
    if (document.activeElement?.closest(OPEN_MODAL)) return false
    if (typeof next === 'function') return next(how)
    return next === true || next.current
  })
