interface BoundedCacheOptions {
  maxEntries: number
  /** Which entry makes room: the one that was stored first, or the one that was not asked for the longest. */
  evicts: 'first-stored' | 'least-used'
  ttlMs?: number
  now?: () => number
}

/** A small cache in memory. An entry that is too old is no longer served. */
export function createBoundedCache<Key, Value>({
  maxEntries,
  evicts,
  ttlMs = Number.POSITIVE_INFINITY,
  now = Date.now,
}: BoundedCacheOptions) {
  const entries = new Map<Key, { at: number; ttlMs: number; value: Value }>()

  return {
    get(key: Key): Value | undefined {
      const entry = entries.get(key)
      if (!entry || now() - entry.at >= entry.ttlMs) return undefined
      if (evicts === 'least-used') {
        entries.delete(key)
        entries.set(key, entry)
      }
      return entry.value
    },

    /** An entry may be kept for another time than the rest. */
    set(key: Key, value: Value, keepMs = ttlMs) {
      entries.set(key, { at: now(), ttlMs: keepMs, value })
      for (const oldest of entries.keys()) {
        if (entries.size <= maxEntries) break
        entries.delete(oldest)
      }
    },
  }
}
