import { vi } from 'vitest'

/** What a page has around it, for code that runs without a browser in its tests. */
export function stubPage() {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    clear: () => stored.clear(),
  })
  loadPage()
}

/** Node would warn of an event target with as many listeners as a page has. */
function createTarget() {
  const listeners = new Map<string, Set<(event: Event) => void>>()
  const of = (type: string) => listeners.get(type) ?? listeners.set(type, new Set()).get(type)
  return {
    addEventListener: (type: string, tell: (event: Event) => void) => void of(type)?.add(tell),
    removeEventListener: (type: string, tell: (event: Event) => void) => void of(type)?.delete(tell),
    dispatchEvent(event: Event) {
      for (const tell of [...(of(event.type) ?? [])]) tell(event)
      return true
    },
  }
}

/** A page that is loaded anew has new listeners, and nothing that the old one had started. */
export function loadPage() {
  vi.clearAllTimers()
  vi.stubGlobal('window', createTarget())
  vi.stubGlobal('document', { ...createTarget(), visibilityState: 'visible' })
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 16))
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
}
