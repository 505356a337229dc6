import { oneLine } from '../../shared/text.ts'

/** A blank line or the start of a list item. */
const NEW_LINE = /\n\s*(?:\n\s*|(?=- |\d\. ))/

/** Prose that is wrapped in the code reaches the model with one line for each paragraph and list item. */
export const unwrap = (prose: string): string => prose.trim().split(NEW_LINE).map(oneLine).join('\n')

/** A part of a prompt between lines of its own, by which it can also be cut out again. */
export const section = (tag: string, body: string): string => `<${tag}>\n${unwrap(body)}\n</${tag}>`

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
