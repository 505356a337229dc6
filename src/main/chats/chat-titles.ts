import { IMAGE_ONLY, NEW_CHAT_TITLE } from '../../shared/chats.ts'
import { PLAN_REF_RE, unescapeMention } from '../../shared/plan-mentions.ts'
import { cutHead, oneLine } from '../../shared/text.ts'

const PROVISIONAL_TITLE_MAX = 56
const MODEL_TITLE_MAX = 48
/** A cut at a blank before this position would leave too little of a title. */
const MODEL_TITLE_MIN_CUT = 16

/** A message on one line, with the titles of the plans it mentions in their place. */
export const textForChatTitle = (text: string): string =>
  oneLine(text.replace(PLAN_REF_RE, (_, _id, title: string) => ` ${unescapeMention(title)} `))

export function provisionalChatTitle(text: string): string {
  const line = textForChatTitle(text)
  if (!shouldNameWithModel(line)) return 'Image'
  return line.length > PROVISIONAL_TITLE_MAX ? `${cutHead(line, PROVISIONAL_TITLE_MAX)}…` : line
}

/** A message of only pictures has no text to make a title from. */
export const shouldNameWithModel = (line: string): boolean => line !== '' && line !== IMAGE_ONLY

/** A model's reply without quotes, full stops and surplus words; undefined when the rest is no title. */
export function sanitizeModelTitle(answer: string): string | undefined {
  const title = oneLine(answer)
    .replace(/^["'`“”]+|["'`“”]+$/g, '')
    .trim()
    .replace(/[.!?]+$/, '')
    .trim()
  if (title.toLowerCase() === NEW_CHAT_TITLE.toLowerCase()) return undefined
  const short = title.length > MODEL_TITLE_MAX ? cutAtBlank(cutHead(title, MODEL_TITLE_MAX)) : title
  return short.length >= 2 ? short : undefined
}

function cutAtBlank(text: string): string {
  const blank = text.lastIndexOf(' ')
  return text.slice(0, blank > MODEL_TITLE_MIN_CUT ? blank : undefined).trim()
}
