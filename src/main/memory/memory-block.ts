/*
 * Turns the stored topics of a place and of the user into one text block for the model. The
 * handoff and the open issues are shown with their bodies, while other topics get one index line
 * each, newest first. The joined text goes through `foreignText`, is wrapped in tags and is cut if
 * it grows too long.
 */
import type { MemoryEntry, MemoryListing } from '../../shared/memory.ts'
import { cutHead, oneLine } from '../../shared/text.ts'
import { foreignText } from '../prompts/section.ts'
import { isReservedTopic } from './memory-topics.ts'

const MEMORY_BLOCK_MAX_CHARS = 9000
/**
 * Holds for the place list and the global list separately.
 */
const MAX_INDEX_LINES = 40

const INTRODUCTION = `What you know of this project and this user from earlier work. Place memory belongs to the whole project, with every place it links; global memory follows the user everywhere. Topics are listed here without their text: memory_read one when its description fits the task.`
const WRITING =
  ' Save with memory_write, one topic at a time, replacing it or appending to it. Never write old entries out again as a whole.'
const WRITE_HANDOFF = `(none yet. With the last calls of any turn that changed the place, memory_write name "handoff" with type "handoff" and a description: goal, done, next, unverified.)`

/**
 * Sorts a copy, so the caller's collection keeps its order. Topics of unknown time, stored as 0,
 * come last.
 */
export const newestFirst = (entries: Iterable<MemoryEntry>): MemoryEntry[] =>
  [...entries].sort((one, other) => other.updatedAt - one.updatedAt)

export interface MemoryReader {
  /** Place memory needs a place. */
  placeAvailable: boolean
  /** Off in ask mode and for subagents: the block then does not say how to write. */
  canWrite: boolean
}

/** What the model is told about memory at the start of a turn. */
export function renderMemoryBlock(
  { place, global }: MemoryListing,
  { placeAvailable, canWrite }: MemoryReader,
): string {
  const lines = [INTRODUCTION + (canWrite ? WRITING : ''), '']
  if (placeAvailable) {
    const handoff = place.find(({ name }) => name === 'handoff')
    // A body that is blank after trimming counts as none, so the placeholder is shown instead.
    const issues = place.find(({ name }) => name === 'issues')
    lines.push(
      handoff ? `## Handoff (this place, updated ${stamp(handoff.updatedAt)})` : '## Handoff (this place)',
      (handoff && bodyOf(handoff)) || (canWrite ? WRITE_HANDOFF : '(none yet.)'),
      '',
      '## Open issues the user reported (this place)',
      (issues && bodyOf(issues)) || '(none recorded)',
      '',
      '## Place topics',
      ...indexLines(place),
      '',
    )
  } else lines.push('(No place connected: place memory unavailable this turn.)', '')
  lines.push('## Global topics (all places)', ...indexLines(global))
  const block = ['<memory>', foreignText(lines.join('\n')), '</memory>'].join('\n')
  // The length includes both tags. The notice and the new closing tag are added after the cut and
  // are not counted in the limit.
  if (block.length <= MEMORY_BLOCK_MAX_CHARS) return block
  return `${cutHead(block, MEMORY_BLOCK_MAX_CHARS)}\n…[memory truncated]\n</memory>`
}

/** Headings of the topic's own stand below those of the block: it must not open another section. */
const bodyOf = ({ body }: MemoryEntry): string => body.trim().replace(/^[ \t]*#/gm, '###')

function indexLines(entries: MemoryEntry[]): string[] {
  // Reserved topics are dropped before counting, so they do not appear among the "older entries"
  // either.
  const topics = newestFirst(entries.filter(({ name }) => !isReservedTopic(name)))
  if (topics.length === 0) return ['(none yet)']
  const lines = topics
    .slice(0, MAX_INDEX_LINES)
    .map(({ name, type, description }) => `- ${name} (${type}): ${oneLine(description)}`)
  // With 43 topics, 40 are listed and the last line speaks of 3 older entries.
  const left = topics.length - lines.length
  return left > 0 ? [...lines, `- … ${left} older entries not listed`] : lines
}

/**
 * Gives UTC to the minute, such as "2024-05-01 09:30". Zero means that the time is unknown and
 * must not be shown as 1970.
 */
const stamp = (time: number) => (time > 0 ? new Date(time).toISOString().slice(0, 16).replace('T', ' ') : 'unknown')
