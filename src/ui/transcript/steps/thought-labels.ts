/*
 * Words the time a thought has taken, for the live line with its orb and for the finished row.
 */
import { formatWorkedDuration } from '../../base/durations.ts'
import type { OrbState } from '../../effects/orb/states.ts'

/** Shorter thoughts are not worth counting. */
const WORTH_TELLING_MS = 2000

interface LiveThoughtLabel {
  lead: string
  detail?: string
  orb: OrbState
}

/**
 * Must stay sorted from longest to shortest, because the first match wins: 20,000 ms fails 45,000
 * and takes “Thinking longer”.
 */
const LEADS: { fromMs: number; lead: string; orb: OrbState }[] = [
  { fromMs: 45_000, lead: 'Always thinking', orb: 'breathing' },
  { fromMs: 20_000, lead: 'Thinking longer', orb: 'weaving' },
  { fromMs: 8000, lead: 'Still thinking', orb: 'composing' },
]

/** The words for a thought that has taken this long. */
export function liveThoughtLabel(ms: number): LiveThoughtLabel {
  const { lead, orb } = LEADS.find(({ fromMs }) => ms >= fromMs) ?? { lead: 'Thinking', orb: 'composing' as const }
  // Below the threshold the spread of false adds no detail key at all.
  return { lead, orb, ...(ms >= WORTH_TELLING_MS && { detail: `for ${formatWorkedDuration(ms)}` }) }
}

export const thoughtDurationLabel = (ms = 0): string =>
  ms < WORTH_TELLING_MS ? 'briefly' : `for ${formatWorkedDuration(ms)}`
