const HIDE_DELAY_MS = 700
const STEERING_KEYS = new Set(['Tab', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End'])

/** Marks what scrolls for as long as it moves; the style sheet shows scrollbars only there. */
export function installAutoHideScrollbars(): void {
  const timers = new WeakMap<Element, number>()
  window.addEventListener(
    'scroll',
    ({ target }) => {
      if (!(target instanceof Element)) return
      target.classList.add('is-scrolling')
      window.clearTimeout(timers.get(target))
      const hide = () => target.classList.remove('is-scrolling')
      timers.set(target, window.setTimeout(hide, HIDE_DELAY_MS))
    },
    { capture: true, passive: true },
  )
}

/** Marks the page while it is steered by keyboard; the style sheet shows focus rings only then. */
export function installKeyboardNavModality(): void {
  const root = document.documentElement
  delete root.dataset.keyboardNav
  window.addEventListener(
    'keydown',
    ({ key, metaKey, ctrlKey, altKey }) => {
      if (STEERING_KEYS.has(key) && !metaKey && !ctrlKey && !altKey) root.dataset.keyboardNav = ''
    },
    { capture: true },
  )
  window.addEventListener('pointerdown', () => delete root.dataset.keyboardNav, { capture: true })
}
