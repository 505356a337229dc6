import { type RefObject, useLayoutEffect, useState } from 'react'
import type { Theme } from '../base/appearance.ts'
import { useMediaQuery } from '../base/media-query.ts'

export const useSystemTheme = (): Theme => (useMediaQuery('(prefers-color-scheme: dark)') ? 'dark' : 'light')

/** The theme that the nearest element names, by `data-theme` or else by a class. */
function ancestorTheme(element: Element | null): Theme | undefined {
  const themed = element?.closest('[data-theme=dark], [data-theme=light], .dark, .light')
  if (!themed) return undefined
  const named = themed.getAttribute('data-theme')
  if (named === 'dark' || named === 'light') return named
  return themed.classList.contains('dark') ? 'dark' : 'light'
}

/** Whether the host lies on a dark page. "auto" asks the host's ancestors, and then the system. */
export function useResolvedDark(theme: Theme | 'auto', host: RefObject<Element | null>): boolean {
  const system = useSystemTheme()
  const [inherited, setInherited] = useState<Theme>()

  useLayoutEffect(() => {
    if (theme !== 'auto') return
    const resolve = () => setInherited(ancestorTheme(host.current))
    resolve()
    const observer = new MutationObserver(resolve)
    observer.observe(document, { subtree: true, attributeFilter: ['class', 'data-theme'] })
    return () => observer.disconnect()
  }, [theme, host])

  return (theme === 'auto' ? (inherited ?? system) : theme) === 'dark'
}
