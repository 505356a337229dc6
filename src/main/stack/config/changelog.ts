/*
 * Fetches the release notes, keeps the usable ones in memory and in a cache file, and hands out
 * snapshots of them. The first call reads the cache; later calls work on the same held record,
 * which a refresh changes in place. Calls that come during a refresh wait for it instead of
 * starting another.
 */
import { fieldsOf, isFiniteNumber, listOf, textOf } from '../../../shared/outside-data.ts'
import { createSingleFlight } from '../../../shared/single-flight.ts'
import type { ChangelogEntry, ChangelogSnapshot } from '../../../shared/stack.ts'
import { cutHead } from '../../../shared/text.ts'
import { readRecordSync, replaceFileSync } from '../../stores/small-files.ts'
import type { BackendClient } from '../backend.ts'

const MIN_REFETCH_MS = 900_000
const MAX_ENTRIES = 50
const MAX_TITLE = 200
const MAX_BODY = 6000

/**
 * Returns a list of one note or none, so that flatMap drops the unusable ones.
 */
function readEntry(item: unknown): ChangelogEntry[] {
  const { id, target, version, title, body, published_at_ms } = fieldsOf(item)
  if (typeof id !== 'string' || typeof version !== 'string' || typeof title !== 'string') return []
  if (typeof body !== 'string' || !isFiniteNumber(published_at_ms)) return []
  if (target !== 'app' && target !== 'server' && target !== 'both') return []
  const texts = { title: cutHead(title, MAX_TITLE), body: cutHead(body, MAX_BODY) }
  return [{ id: cutHead(id, 64), target, version: cutHead(version, 32), ...texts, published_at_ms }]
}

/** The usable entries, newest first. */
const sanitizeEntries = (raw: unknown): ChangelogEntry[] =>
  listOf(raw)
    .flatMap(readEntry)
    .sort((a, b) => b.published_at_ms - a.published_at_ms)
    .slice(0, MAX_ENTRIES)

function readCache(path: string) {
  const file = readRecordSync(path)
  // A file of another version is read as an empty record, which gives no notes, no time and no
  // etag.
  const { entries, fetchedAtMs, etag } = file.version === 1 ? file : fieldsOf(undefined)
  return {
    entries: sanitizeEntries(entries),
    fetchedAtMs: isFiniteNumber(fetchedAtMs) ? fetchedAtMs : null,
    etag: textOf(etag) || undefined,
  }
}

/** The published release notes. Without the backend it returns the cached ones, marked as stale. */
export function createChangelogFeed({ backend, cachePath }: { backend: BackendClient; cachePath: string }) {
  const flight = createSingleFlight<void>()
  let held: ReturnType<typeof readCache> | undefined
  // Makes the first call due whatever the clock says.
  let attemptedAtMs = Number.NEGATIVE_INFINITY
  let stale = false

  async function refresh(notes: NonNullable<typeof held>) {
    // Set before the request, so a failed attempt also starts the fifteen minutes of waiting.
    attemptedAtMs = Date.now()
    const answer = await backend.get('/changelog?target=app', { auth: false, retries: 1, etag: notes.etag })
    // A not-modified answer is no failure: it skips the new entries below and only renews the time
    // of the fetch.
    stale = answer.ok === false
    if (stale) return
    if (answer.ok === true) {
      notes.entries = sanitizeEntries(fieldsOf(answer.data).entries)
      notes.etag = answer.etag
    }
    notes.fetchedAtMs = Date.now()
    try {
      replaceFileSync(cachePath, JSON.stringify({ version: 1, ...notes }))
    } catch {
      // Without a cached copy, the next launch fetches the notes again.
    }
  }

  return {
    async get({ force = false } = {}): Promise<ChangelogSnapshot> {
      held ??= readCache(cachePath)
      const notes = held
      // When there are no notes, the page asks the user to open them again, so each opening has to fetch them.
      const hasNothing = stale && notes.entries.length === 0
      const isDue = force || hasNothing || Date.now() - attemptedAtMs >= MIN_REFETCH_MS
      // While a refresh runs, attemptedAtMs is already new and a second call is not due. Without
      // the isRunning check it would return the old notes at once.
      if (isDue || flight.isRunning()) await flight.run(() => refresh(notes))
      // The list is copied, so a caller that sorts or cuts it leaves the held one alone.
      return { entries: [...notes.entries], fetchedAtMs: notes.fetchedAtMs, stale }
    },
  }
}
