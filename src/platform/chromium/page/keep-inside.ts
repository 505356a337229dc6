/** Keys that edit text or zoom; every other shortcut with the main modifier would reach the browser. */
const PAGE_KEYS = new Set(['a', 'c', 'v', 'x', 'y', 'z', '+', '-', '=', '0'])
const BROWSER_KEYS = new Set(['F1', 'F3', 'F5', 'F6', 'F7', 'F10', 'BrowserBack', 'BrowserForward'])

/** On a Cyrillic or Greek layout, for example, a key's shortcut goes by the Latin letter at its position. */
const shortcutLetter = ({ key, code }: KeyboardEvent) =>
  (/[ -~]/.test(key) ? key : code.replace(/^(Key|Digit)/, '')).toLowerCase()

export function isBrowserShortcut(event: KeyboardEvent, platform: string): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event
  const opensTaskManager = key === 'Escape' && shiftKey
  if (BROWSER_KEYS.has(key) || opensTaskManager) return true
  const letter = shortcutLetter(event)
  const opensInspector = letter === 'c' && (shiftKey || altKey)
  const isCommandKey = key.length === 1 && (opensInspector || !PAGE_KEYS.has(letter))
  // On macOS, Control and Option move the caret.
  if (platform === 'darwin') return metaKey && isCommandKey
  if (altKey && (key === 'ArrowLeft' || key === 'ArrowRight' || key === 'Home')) return !ctrlKey && !metaKey
  // Control with Alt is AltGr, which types characters.
  return ctrlKey && !altKey && isCommandKey
}

/** Keeps the page in its window: what would lead elsewhere, or do something to the browser, is held back. */
export function keepInside(platform: string, tell: (kind: 'navigate' | 'open', url: string) => void) {
  navigation.addEventListener('navigate', (event) => {
    if (event.destination.sameDocument || event.downloadRequest !== null) return
    event.preventDefault()
    tell('navigate', event.destination.url)
  })

  const holdLink = (event: MouseEvent) => {
    const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement)
    if (!link?.href || link.download || event.defaultPrevented) return
    const opensWindow =
      link.target === '_blank' || event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (!opensWindow) return
    event.preventDefault()
    tell('open', link.href)
  }
  window.addEventListener('click', holdLink)
  window.addEventListener('auxclick', holdLink)

  window.addEventListener('keydown', (event) => {
    if (isBrowserShortcut(event, platform)) event.preventDefault()
  })
  // The browser's menu stays where it offers Copy and Paste. Elsewhere it has only Reload, Print and the like.
  window.addEventListener('contextmenu', (event) => {
    const isInField = event.target instanceof Element && event.target.matches(':read-write')
    if (!isInField && !getSelection()?.toString()) event.preventDefault()
  })
  // A file dropped beside a place that takes it would replace the page.
  window.addEventListener('dragover', (event) => event.preventDefault())
  window.addEventListener('drop', (event) => event.preventDefault())
}
