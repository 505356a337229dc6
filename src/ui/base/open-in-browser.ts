import { stackBridge, stackFn } from './bridges.ts'

/** Opens a web page outside the window. */
export function openInBrowser(url: string): void {
  const openExternalUrl = stackFn(stackBridge(), 'openExternalUrl')
  if (openExternalUrl) openExternalUrl(url).catch((cause) => console.warn('[app] page not opened', cause))
  else window.open(url, '_blank', 'noopener,noreferrer')
}
