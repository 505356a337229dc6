import type { UsageDay, UsageRange, UsageSummary } from '../../shared/usage.ts'

export const COUNTERS = [
  'linesAdded',
  'linesRemoved',
  'linesRead',
  'scriptEdits',
  'runs',
  'chats',
  'messages',
  'playtests',
  'activeMs',
] as const satisfies (keyof UsageDay)[]

export const EMPTY_DAY: UsageDay = {
  linesAdded: 0,
  linesRemoved: 0,
  linesRead: 0,
  scriptEdits: 0,
  runs: 0,
  chats: 0,
  messages: 0,
  playtests: 0,
  activeMs: 0,
  tools: {},
  models: {},
}

const RANGE_DAYS: Record<UsageRange, number> = { today: 1, '7d': 7, '30d': 30, all: Number.POSITIVE_INFINITY }
const CHART_DAYS = 30

/** The local calendar day, some days back. Such keys sort by date. */
export function dayKey(time: number, daysBack = 0): string {
  const date = new Date(time)
  date.setDate(date.getDate() - daysBack)
  const twoDigits = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

export function summarize(days: ReadonlyMap<string, UsageDay>, range: UsageRange, now: number): UsageSummary {
  const length = RANGE_DAYS[range]
  const start = Number.isFinite(length) ? dayKey(now, length - 1) : ''
  const keys = [...days.keys()].sort()
  const counted = keys.filter((key) => key >= start).map((key) => days.get(key) ?? EMPTY_DAY)

  const totals = Object.fromEntries(
    COUNTERS.map((counter) => [counter, counted.reduce((sum, day) => sum + day[counter], 0)]),
  ) as Pick<UsageSummary, (typeof COUNTERS)[number]>
  const chartLength = Math.min(length, CHART_DAYS)
  return {
    ...totals,
    tools: ranking(counted.map(({ tools }) => tools)).map(([name, count]) => ({ name, count })),
    models: ranking(counted.map(({ models }) => models)).map(([id, count]) => ({ id, count })),
    daily: Array.from({ length: chartLength }, (_, at) => {
      const day = dayKey(now, chartLength - 1 - at)
      const { runs, linesAdded, models } = days.get(day) ?? EMPTY_DAY
      return { day, runs, linesAdded, models: { ...models } }
    }),
    since: keys[0] ?? null,
  }
}

/** The sums by name, highest first; equal ones stay in the order in which they were first met. */
function ranking(days: Record<string, number>[]): [string, number][] {
  const sums = new Map<string, number>()
  for (const [name, count] of days.flatMap(Object.entries<number>)) sums.set(name, (sums.get(name) ?? 0) + count)
  return [...sums].sort(([, one], [, other]) => other - one)
}
