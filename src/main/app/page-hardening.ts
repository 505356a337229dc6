import type { WebPage } from '../../platform/shell.ts'
import { httpsUrlOf } from '../stack/open-external.ts'

const MAX_EXTERNAL_URL_LENGTH = 4096
const ALLOWED_PERMISSIONS = ['clipboard-sanitized-write']

export interface PageRules {
  /** Where the window page is served while it is developed. */
  devRendererUrl?: string
  openExternal(url: string): Promise<void>
  /** Loads the page's entry anew, in place of a reload by the page itself. */
  reloadEntry(page: WebPage): void
}

/** A page stays on its entry, opens no window and reaches the web only through the user's browser. */
export function hardenWebContents(page: WebPage, { devRendererUrl, openExternal, reloadEntry }: PageRules): void {
  page.guard({
    onWindowOpen(url) {
      const address = externalUrlForWindowOpen(url)
      if (address) openExternal(address).catch((error) => console.error('[security] openExternal failed:', error))
    },
    mayNavigate(url) {
      if (isAllowedNavigation(url, devRendererUrl)) return true
      // A crashed page reloads itself. The load must count as a start, and may need another entry than the last one.
      // That load begins when this navigation is over, since a page cannot navigate twice at a time.
      if (withoutHash(url) === withoutHash(page.url())) setImmediate(() => reloadEntry(page))
      return false
    },
  })
}

/** The address as the browser gets it, or nothing when it may not be opened. */
export function externalUrlForWindowOpen(address: unknown): string | undefined {
  const url = httpsUrlOf(address, MAX_EXTERNAL_URL_LENGTH)
  return url && !url.username && !url.password ? url.href : undefined
}

const isAllowedNavigation = (url: string, devRendererUrl?: string): boolean =>
  devRendererUrl !== undefined && URL.canParse(url) && new URL(url).origin === new URL(devRendererUrl).origin

export const isAllowedPermission = (permission: string): boolean => ALLOWED_PERMISSIONS.includes(permission)

const withoutHash = (url: string) => url.split('#', 1)[0]
