import type { MemoryEntry, MemoryScope, MemoryType } from '../../shared/memory.ts'

export const MEMORY_TYPES = [
  'project',
  'preference',
  'gotcha',
  'skill',
  'handoff',
  'issues',
] as const satisfies MemoryType[]
const NAME_RE = /^[a-z0-9][a-z0-9-]{0,47}$/

export const MAX_ENTRIES_PER_SCOPE = 60
export const MAX_BODY_CHARS = 6000
export const MAX_DESCRIPTION_CHARS = 160

/** Topics that only a place has, each with a type and a length of its own: where the work stands, and what the user reported. */
const RESERVED_TOPICS = new Map([
  ['handoff', 2500],
  ['issues', 3000],
])

export const isReservedTopic = (name: string): boolean => RESERVED_TOPICS.has(name)
export const isValidMemoryName = (name: string): boolean => NAME_RE.test(name)
export const isMemoryType = (value: unknown): value is MemoryType => MEMORY_TYPES.some((type) => type === value)

/** What is wrong with a topic, in words that help the model to write it again. */
export function validateMemoryWrite(
  scope: MemoryScope,
  { name, type, description, body }: Omit<MemoryEntry, 'updatedAt'>,
): string | undefined {
  if (!isValidMemoryName(name)) {
    return `Invalid name "${name}": use lowercase letters, digits and hyphens, up to 48 characters (e.g. "flashlight-system").`
  }
  if (!isMemoryType(type)) return `Invalid type "${type}": use one of ${MEMORY_TYPES.join(', ')}.`
  if (isReservedTopic(name)) {
    if (scope !== 'place') return `"${name}" only exists in place memory.`
    if (type !== name) return `"${name}" must have type "${name}".`
  } else if (isReservedTopic(type)) return `Type "${type}" is only for the "${type}" entry.`
  if (!description.trim()) return 'description is required: one line saying what this holds and when to read it.'
  if (description.length > MAX_DESCRIPTION_CHARS) {
    return `description is ${description.length} characters; keep it to one line under ${MAX_DESCRIPTION_CHARS}.`
  }
  const cap = RESERVED_TOPICS.get(name) ?? MAX_BODY_CHARS
  if (body.length > cap) {
    return `body is ${body.length} characters; the limit for "${name}" is ${cap}. Condense it, or split it into more than one entry.`
  }
  return undefined
}
