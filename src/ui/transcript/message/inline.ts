export type InlinePart =
  | { type: 'text' | 'code' | 'bold'; text: string }
  /** Only web addresses are links; any other target leaves just the label. */
  | { type: 'link'; text: string; url: string }

/** Right after a name or an index, "[" indexes a table: `handlers[name](player)`. */
const LINK_START = String.raw`(?<![\p{L}\p{N}_\]])\[`
/** Code between three backticks, three that enclose nothing, code between single ones, bold text, a link. */
const MARK = ['```([^\\s`](?:[^`\\n]*[^\\s`])?)```', '`{3,}', '`([^`]+)`', '\\*\\*([^*]+)\\*\\*', LINK_START].join('|')
const OPEN_MARK = new RegExp(`\`|\\*\\*|${LINK_START}`, 'u')
/** In round brackets and without blanks. It may hold pairs of round brackets itself. */
const TARGET = /\(([^\s()]*(?:\([^\s()]*\)[^\s()]*)*)\)/y
const WEB_ADDRESS = /^https?:\/\//i

interface Token {
  part: InlinePart
  start: number
  end: number
}

/** The complete marks of a line or paragraph, from left to right. Marks inside a mark are text. */
function inlineTokens(text: string): Token[] {
  const tokens: Token[] = []
  const mark = new RegExp(MARK, 'gu')
  // No link begins before this point. Searching again from each "[" would take very long in a text with many of them.
  let noLinkUntil = 0
  const targetAt = (open: number): string | undefined => {
    TARGET.lastIndex = open
    return TARGET.exec(text)?.[1]
  }
  for (let match = mark.exec(text); match; match = mark.exec(text)) {
    const { index: start } = match
    const [whole, fenced, code = fenced, bold] = match
    if (code !== undefined || bold !== undefined) {
      const part: InlinePart = code !== undefined ? { type: 'code', text: code } : { type: 'bold', text: bold ?? '' }
      tokens.push({ part, start, end: mark.lastIndex })
    } else if (whole === '[' && start >= noLinkUntil) {
      const close = text.indexOf(']', start)
      const target = close > start + 1 && targetAt(close + 1)
      if (target) {
        const label = text.slice(start + 1, close)
        const part: InlinePart = WEB_ADDRESS.test(target)
          ? { type: 'link', text: label, url: target }
          : { type: 'text', text: label }
        mark.lastIndex = close + target.length + 3
        tokens.push({ part, start, end: mark.lastIndex })
      } else {
        noLinkUntil = close < 0 ? text.length : close
      }
    }
  }
  return tokens
}

export function parseInline(text: string): InlinePart[] {
  const parts: InlinePart[] = []
  let from = 0
  for (const { part, start, end } of inlineTokens(text)) {
    if (start > from) parts.push({ type: 'text', text: text.slice(from, start) })
    parts.push(part)
    from = end
  }
  if (from < text.length) parts.push({ type: 'text', text: text.slice(from) })
  return parts
}

/** Holds back a mark that is only half there, while a text appears letter by letter. */
export function trimTrailingPartialToken(text: string): string {
  const whole = inlineTokens(text).at(-1)?.end ?? 0
  const open = text.slice(whole).search(OPEN_MARK)
  return open < 0 ? text : text.slice(0, whole + open)
}
