import { join } from 'node:path'
import { entriesOf, isRecord } from '../../shared/outside-data.ts'
import type { UsageDay, UsageRange, UsageSummary } from '../../shared/usage.ts'
import { createJsonStore } from './json-store.ts'
import { COUNTERS, dayKey, EMPTY_DAY, summarize } from './usage-summary.ts'

interface UsageStoreOptions {
  dataFolder: string
  now?: () => number
}

/** What happened, added to the counters of its day. */
export type UsageNews = Partial<Pick<UsageDay, (typeof COUNTERS)[number]>> & {
  /** A tool that the agent called, without its server's prefix. */
  tool?: string
  /** The model of a run that completed. */
  model?: string
}

/** Counts what the user and the agent do, day by day, on this machine only. */
export function createUsageStore({ dataFolder, now = Date.now }: UsageStoreOptions) {
  const store = createJsonStore<ReadonlyMap<string, UsageDay>>({
    path: join(dataFolder, 'usage-stats.json'),
    empty: new Map(),
    read: ({ days }) => new Map(entriesOf(days).flatMap(([key, day]) => (isRecord(day) ? [[key, readDay(day)]] : []))),
    write: (days) => JSON.stringify({ version: 1, days: Object.fromEntries(days) }),
    joinMs: 1500,
  })

  return {
    flush: store.flush,

    /** Never fails and never keeps its caller waiting. */
    record({ tool, model, ...counts }: UsageNews): void {
      const key = dayKey(now())
      void store.change((days, save) => {
        const day = days.get(key) ?? EMPTY_DAY
        const next = { ...day, tools: plusOne(day.tools, tool), models: plusOne(day.models, model) }
        for (const counter of COUNTERS) next[counter] += counts[counter] ?? 0
        save(new Map(days).set(key, next))
      })
    },

    /** With all that was recorded so far. */
    summary: (range: UsageRange): Promise<UsageSummary> => store.change((days) => summarize(days, range, now())),
  }
}

export type UsageStatsStore = ReturnType<typeof createUsageStore>

/** A counter that is missing or no number reads as 0. */
function readDay(stored: Record<string, unknown>): UsageDay {
  const day = { ...EMPTY_DAY, tools: readCounts(stored.tools), models: readCounts(stored.models) }
  for (const counter of COUNTERS) day[counter] = Number(stored[counter]) || 0
  return day
}

const readCounts = (stored: unknown): Record<string, number> =>
  Object.fromEntries(entriesOf(stored).map(([name, count]) => [name, Number(count) || 0]))

function plusOne(counts: Record<string, number>, name: string | undefined): Record<string, number> {
  if (!name) return counts
  const count = Object.hasOwn(counts, name) ? counts[name] : 0
  return { ...counts, [name]: (count ?? 0) + 1 }
}
