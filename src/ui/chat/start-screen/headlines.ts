/*
 * Builds the sentences that may greet the user. Lines for the time of day are joined with lines
 * about the open place, or with plain ones if there is none. If a first name is known, each line
 * is first reshaped to hold a gap for it, and all gaps are filled in one last step. The caller
 * picks one of the results.
 */
import type { dayPeriod } from '../../base/names.ts'

/**
 * Taken from what dayPeriod returns, so a new period there fails to compile until PERIOD_LINES has
 * lines for it.
 */
export type DayPeriod = ReturnType<typeof dayPeriod>

const PERIOD_LINES: Record<DayPeriod, string[]> = {
  morning: ['Fresh start?', 'Morning’s a good time to build.', 'What’s first today?'],
  afternoon: ['Still in the flow?', 'Good hour to ship something.', 'What’s left for today?'],
  evening: ['Good evening', 'Evening’s good for deep work.', 'One more idea before the day ends?'],
}

/**
 * Each line must end in a single closing mark, because named() puts the name before the last
 * character.
 */
const PLACE_LINES = [
  'Where should we take {place}?',
  'What does {place} need next?',
  'What’s unfinished in {place}?',
  'What’s new in {place} today?',
  'What would players love in {place}?',
  'Which part of {place} comes first?',
]
/**
 * Used only while no name is known.
 */
const MORE_PLACE_LINES = ['Something clever for {place}?', 'Let’s find the next move in {place}.']

const PLAIN_LINES = [
  'Ready to build something?',
  'What are we making today?',
  'What’s the idea you have?',
  'Where do we begin?',
  'What should players do next?',
  'Which game is on your mind?',
]

/** Lines that do not simply take the name before their closing mark. */
const NAMED_FORMS = new Map([
  ['Good evening', 'Good evening, {name}.'],
  ['What’s the idea you have?', 'What’s the idea, {name}?'],
])

/**
 * "Fresh start?" becomes "Fresh start, {name}?". The gap stays open here and is filled later.
 */
const named = (line: string): string => NAMED_FORMS.get(line) ?? `${line.slice(0, -1)}, {name}${line.slice(-1)}`

interface Welcome {
  period: DayPeriod
  firstName?: string
  /** The short name of the open place. */
  place?: string
}

/** All sentences that may greet the user now. */
export function buildWelcomeHeadlines({ period, firstName, place }: Welcome): string[] {
  // An empty place counts as none.
  const shared = [...PERIOD_LINES[period], ...(place ? PLACE_LINES : PLAIN_LINES)]
  const lines = firstName ? shared.map(named) : place ? [...shared, ...MORE_PLACE_LINES] : shared
  // One pass fills both gaps, so a name that itself contains "{place}" is not filled again.
  return lines.map((line) =>
    line.replace(/\{place\}|\{name\}/g, (gap) => (gap === '{place}' ? place : firstName) ?? ''),
  )
}
