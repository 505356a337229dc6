import { readFileSync, writeFileSync } from 'node:fs'
import { fieldsOf } from '../../shared/outside-data.ts'
import type { Bounds } from '../shell.ts'
import { isBounds } from '../work-areas.ts'

/** What only an open window can report of the desktop, stored for the time before the next one opens. */
export interface KnownDesktop {
  isDark: boolean
  workAreas: [Bounds, ...Bounds[]]
}

const UNKNOWN: KnownDesktop = { isDark: false, workAreas: [{ x: 0, y: 0, width: 1920, height: 1040 }] }

/** Missing or damaged values get defaults, which the next window corrects. */
function readDesktop(path: string): KnownDesktop {
  try {
    const { isDark, workAreas } = fieldsOf(JSON.parse(readFileSync(path, 'utf8')))
    const [first, ...others] = Array.isArray(workAreas) ? workAreas.filter(isBounds) : []
    return { isDark: isDark === true, workAreas: first ? [first, ...others] : UNKNOWN.workAreas }
  } catch {
    return UNKNOWN
  }
}

export function createKnownDesktop(path: string) {
  let known = readDesktop(path)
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
