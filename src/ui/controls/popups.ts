/** What opens over the page has the keys for itself until it closes, and so has the bar that searches a chat. */
const REVIEW_HOTKEY_BLOCKERS = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"], search'

export const isInPopup = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(REVIEW_HOTKEY_BLOCKERS) !== null
