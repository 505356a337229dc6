import type { ChangelogEntry, ChangelogSnapshot } from '../../shared/stack.ts'
import { stackBridge, stackFn } from '../base/bridges.ts'
import { readPref, usePref, writePref } from '../base/prefs.ts'
import { useAnswer } from '../base/use-answer.ts'

const WHATS_NEW_SEEN_PREF = 'whatsNewSeenAt'

/** When the newest entry that the user has seen was published; null before the first entries have arrived. */
function readSeen(): number | null {
  const stored = readPref<unknown>(WHATS_NEW_SEEN_PREF, null)
  return Number.isFinite(stored) ? (stored as number) : null
}

const newestPublishedAt = (entries: readonly ChangelogEntry[]): number | null =>
  entries.length > 0 ? Math.max(...entries.map((entry) => entry.published_at_ms)) : null

export const isUnread = (entry: ChangelogEntry, seenAt: number | null): boolean =>
  seenAt !== null && entry.published_at_ms > seenAt

export function markSeen(entries: readonly ChangelogEntry[]): void {
  const newest = newestPublishedAt(entries)
  if (newest !== null && newest !== readSeen()) writePref(WHATS_NEW_SEEN_PREF, newest)
}

async function loadChangelog(): Promise<ChangelogSnapshot | undefined> {
  const bridge = stackBridge()
  const changelog = await stackFn(bridge, 'getChangelog')?.()
  if (!changelog) return undefined
  const info = await bridge?.getInfo().catch(() => undefined)
  // A fresh installation has nothing unread. In development everything is, so that the marks can be seen.
  if (readSeen() === null && changelog.entries.length > 0) {
    writePref(WHATS_NEW_SEEN_PREF, info?.isPackaged === false ? 0 : newestPublishedAt(changelog.entries))
  }
  // Without a backend there are no release notes, and the user's connection is not to blame.
  return info?.mode === 'local' ? { ...changelog, stale: false } : changelog
}

/** The release notes, loaded when the view mounts, and how many of them are unread. */
export function useWhatsNew() {
  const [changelog] = useAnswer(loadChangelog)
  const seenAt = usePref(WHATS_NEW_SEEN_PREF, readSeen)
  return { changelog, seenAt, unread: changelog?.entries.filter((entry) => isUnread(entry, seenAt)).length ?? 0 }
}

export type ChangelogBlock = { kind: 'p'; text: string } | { kind: 'ul'; items: string[] }

/** Paragraphs and bullet lists; no other markup is read. */
export function parseBody(body: string): ChangelogBlock[] {
  const blocks: ChangelogBlock[] = []
  let items: string[] | undefined
  for (const line of body.split('\n').map((raw) => raw.trim())) {
    const item = /^[-*]\s+(.+)/.exec(line)?.[1]
    if (item === undefined) {
      items = undefined
      if (line) blocks.push({ kind: 'p', text: line })
    } else if (items) items.push(item)
    else {
      items = [item]
      blocks.push({ kind: 'ul', items })
    }
  }
  return blocks
}

export function formatEntryDate(ms: number, now = Date.now()): string {
  const date = new Date(ms)
  const year = date.getFullYear() === new Date(now).getFullYear() ? undefined : 'numeric'
  return date.toLocaleDateString(undefined, { month: 'short', day: 'numeric', year })
}
