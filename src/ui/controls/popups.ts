/** What opens over the page has the keys for itself until it closes, and so has the bar that searches a chat. */
const REVIEW_HOTKEY_BLOCKERS = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"], search'

export const isInPopup = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(REVIEW_HOTKEY_BLOCKERS) !== null

/** A popover has the role of a dialog too, but stands at a side of its button and does not block the page. */
export const isModalOpen = (): boolean =>
  document.querySelector(':is([role="dialog"], [role="alertdialog"])[data-open]:not([data-side])') !== null
