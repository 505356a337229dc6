/** Made when first needed: a page's first formatter takes 30 ms. */
let date: Intl.DateTimeFormat | undefined

/** How long ago something was, as in "3m ago"; after a week its date. */
export function formatRelativeTime(timestamp: number, now = Date.now()): string {
  const minutes = Math.floor(Math.max(0, now - timestamp) / 60_000)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (minutes < 1) return 'just now'
  if (hours < 1) return `${minutes}m ago`
  if (days < 1) return `${hours}h ago`
  if (days === 1) return 'yesterday'
  if (days < 7) return `${days}d ago`
  date ??= new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' })
  return date.format(timestamp)
}

/** The same at its shortest, for lists: to the nearest hour or day, and never a date. */
export function relativeTime(ms: number): string {
  const minutes = Math.round((Date.now() - ms) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`
}
