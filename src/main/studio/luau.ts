import { type Outcome, refuse } from '../../shared/outcome.ts'
import { cutHead } from '../../shared/text.ts'

/** A string literal for any text. Every builder of Luau writes its strings with this one. */
export function luauString(text: string): string {
  const escaped = text
    .replace(/[\\"]/g, '\\$&')
    .replaceAll('\n', '\\n')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: a raw one would end the literal or the chunk
    .replace(/[\x00-\x1f\x7f]/g, (character) => `\\${String(character.charCodeAt(0)).padStart(3, '0')}`)
  return `"${escaped}"`
}

/** The literal of a name: one line, so a carriage return from a Windows text is dropped. */
export const luaQuote = (name: string): string => luauString(name.replaceAll('\r', ''))

/** The literal of a long text, which stays readable and needs no escapes. */
export function longBracket(text: string): string {
  // Inside long brackets Luau reads a Windows line end as a plain one and stops at a zero.
  if (/[\r\0]/.test(text)) return luauString(text)
  let level = '='
  while (`${text}]`.includes(`]${level}]`)) level += '='
  // Luau drops the first line end behind the opening bracket.
  const opening = text.startsWith('\n') ? `[${level}[\n` : `[${level}[`
  return `${opening}${text}]${level}]`
}

/** A number with at most five decimals: more only makes the chunk longer. */
export const num = (value: number): string => String(Math.round(value * 100_000) / 100_000)

/** The string that a chunk returned: Studio hands some of them back as a quoted literal. */
export function returnedString(reply: string): string {
  const trimmed = reply.trim()
  if (trimmed.length < 2 || !trimmed.startsWith('"') || !trimmed.endsWith('"')) return reply
  try {
    return String(JSON.parse(trimmed))
  } catch {
    return trimmed.slice(1, -1)
  }
}

/** The answer behind a marker such as "@@ORVANE_CLIP ", wherever Studio put it in the reply. */
export function markerBody(reply: string, marker: string): string | undefined {
  const line = returnedString(reply)
    .split('\n')
    .find((candidate) => candidate.includes(marker))
  return line?.slice(line.indexOf(marker) + marker.length).trim()
}

/** The table that a chunk returned through JSONEncode, whatever Studio put around it. */
export function parseLuauJson(reply: string): Outcome<{ value: unknown }> {
  const text = returnedString(reply).trim()
  const start = text.indexOf('{')
  const end = text.lastIndexOf('}')
  if (start < 0 || end < start) return refuse(`Studio returned no result: ${cutHead(reply, 300)}`)
  try {
    return { ok: true, value: JSON.parse(text.slice(start, end + 1)) }
  } catch {
    return refuse(`Studio returned unreadable output: ${cutHead(reply, 300)}`)
  }
}

const COMMENT = /--\[(?<comment>=*)\[.*?(?:\]\k<comment>\]|$)|--[^\r\n]*/s
const LONG_STRING = /\[(?<long>=*)\[.*?(?:\]\k<long>\]|$)/s
const QUOTED_STRING = /(?<quote>["'`])(?:\\z\s*|\\.|(?!\k<quote>)[^\\\n])*\k<quote>?/s
const COMMENT_OR_STRING = new RegExp([COMMENT, LONG_STRING, QUOTED_STRING].map((part) => part.source).join('|'), 'gs')

/** Every position in the code stays where it was. */
const blanks = (text: string) => text.replace(/[^\n]/g, ' ')

export const blankComments = (code: string): string =>
  code.replace(COMMENT_OR_STRING, (match) => (match.startsWith('--') ? blanks(match) : match))

/** The quotes of a string stay. */
export const blankCommentsAndStrings = (code: string): string =>
  code.replace(COMMENT_OR_STRING, (match) => {
    if (match.startsWith('--') || match.startsWith('[')) return blanks(match)
    const quote = match.charAt(0)
    const isClosed = match.length > 1 && match.endsWith(quote)
    return isClosed ? quote + blanks(match.slice(1, -1)) + quote : quote + blanks(match.slice(1))
  })
