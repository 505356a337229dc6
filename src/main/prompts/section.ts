import { oneLine } from '../../shared/text.ts'

/** A blank line or the start of a list item. */
const NEW_LINE = /\n\s*(?:\n\s*|(?=- |\d\. ))/

/** Prose that is wrapped in the code reaches the model with one line for each paragraph and list item. */
export const unwrap = (prose: string): string => prose.trim().split(NEW_LINE).map(oneLine).join('\n')

/** A part of a prompt between lines of its own, by which it can also be cut out again. */
export const section = (tag: string, body: string): string => `<${tag}>\n${unwrap(body)}\n</${tag}>`

/** All tags of our own in what the model reads. */
const OWN_TAGS = [
  // In the user's message.
  'system-reminder studio_context memory active_skills inactive_skills plan_mode continuity plan_ref',
  // In the instructions.
  'agent_skills available_skills architecture animations assets blender capability code_investigation coding_rules communication',
  'confidentiality context_delivery context_honesty exits final_answer game_integrity games identity limits making_changes',
  'memory_use offers pacing paths playtesting report safety scope ship_quality text_only tool_calling ui_conventions',
  'verification when_stuck remote_\\w+',
]
  .join(' ')
  .replaceAll(' ', '|')
const OWN_TAG = new RegExp(`^<\\s*/?\\s*(?:${OWN_TAGS})\\b`, 'i')

/** Characters that nobody sees. The model reads a tag with one in it like any other. */
const INVISIBLE = /\p{Default_Ignorable_Code_Point}|(?!\s)\p{Control}/gu

/**
 * Text that comes from a place, from memory or from the web, as it goes into the user's message. It must not open or
 * close a block of ours: the model would take what follows for our words, or the user's.
 */
export const foreignText = (text: string): string =>
  text.replace(/<[^<]*/g, (piece) => (OWN_TAG.test(piece.replace(INVISIBLE, '')) ? `‹${piece.slice(1)}` : piece))

export const SENTENCE_SPLIT = /(?<=[.!?])\s+(?=[A-Z(`"'])/
/** What a list item is about stays when its first sentence goes. */
const ITEM_LABEL = /^- [\w ()-]+: /

/** Drops the sentences that are not wanted, and with them the lines that have no others. */
export const keepSentences = (text: string, isWanted: (sentence: string) => boolean): string =>
  text
    .split('\n')
    .flatMap((line) => {
      const [label = ''] = line.match(ITEM_LABEL) ?? []
      const sentences = line.slice(label.length).split(SENTENCE_SPLIT)
      const kept = sentences.filter(isWanted)
      if (kept.length === sentences.length) return line
      return kept.length > 0 ? label + kept.join(' ') : []
    })
    .join('\n')
