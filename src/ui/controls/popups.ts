/** Keys pressed in a popup or in the find bar belong to it, and never answer the card of the chat behind it. */
const REVIEW_HOTKEY_BLOCKERS = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"], search'

export const isInPopup = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(REVIEW_HOTKEY_BLOCKERS) !== null

/** A popover has the role of a dialog too, but stands at a side of its button and does not block the page. */
export const isModalOpen = (): boolean =>
  document.querySelector(':is([role="dialog"], [role="alertdialog"])[data-open]:not([data-side])') !== null
