import { readFileSync, writeFileSync } from 'node:fs'
import type { Bounds } from '../shell.ts'

/** What only an open window can tell, kept for the time before the next one opens. */
export interface KnownDesktop {
  isDark: boolean
  workAreas: [Bounds, ...Bounds[]]
}

const UNKNOWN: KnownDesktop = { isDark: false, workAreas: [{ x: 0, y: 0, width: 1920, height: 1040 }] }

export function createKnownDesktop(path: string) {
  let known = UNKNOWN
  try {
    known = { ...UNKNOWN, ...JSON.parse(readFileSync(path, 'utf8')) }
  } catch {
    // The first start, or a file cut short: the next window tells anew.
  }
  return {
    get: () => known,
    /** True when this is news. */
    learn(news: Partial<KnownDesktop>): boolean {
      const next = { ...known, ...news }
      if (JSON.stringify(next) === JSON.stringify(known)) return false
      known = next
      try {
        writeFileSync(path, JSON.stringify(known))
      } catch (cause) {
        console.warn('[window] The desktop is not remembered.', { cause })
      }
      return true
    },
  }
}
