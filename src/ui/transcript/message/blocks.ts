/*
 * The few marks that a message may hold: fenced code, headings, tables, lists and paragraphs. Every other mark is text.
 */

export type MessageBlock =
  | { type: 'code'; lang: string; body: string }
  /** Lines without a blank one between them. */
  | { type: 'text'; body: string }

/** A fence opens on a line of its own, or at the end of a sentence when it names its language. */
const FENCE_OPENING = /^[ \t]*(`{3,})([^\n`]*)(?:\n|$)|(?<!`)(```)([a-z]+)\n/gim

/** A code block closes at the start or the end of a line, so that its code may hold three backticks. */
const fenceClosing = (length: number) => new RegExp(`^[ \\t]*\`{${length},}|(?<!\`)\`{${length},}[ \\t]*$`, 'gm')

/** A fence that is never closed is code up to the end of the text. */
export function splitMessageBlocks(message: string): MessageBlock[] {
  const text = message.replaceAll('\r\n', '\n')
  const blocks: MessageBlock[] = []
  const addText = (stretch: string) => {
    for (const body of stretch.split(/\n(?:[^\S\n]*\n)+/)) if (body.trim()) blocks.push({ type: 'text', body })
  }

  const opening = new RegExp(FENCE_OPENING)
  let from = 0
  for (let fence = opening.exec(text); fence; fence = opening.exec(text)) {
    addText(text.slice(from, fence.index))
    const closing = fenceClosing((fence[1] ?? fence[3] ?? '').length)
    closing.lastIndex = opening.lastIndex
    const end = closing.exec(text)
    const body = text.slice(opening.lastIndex, end?.index).replace(/\n$/, '')
    blocks.push({ type: 'code', lang: (fence[2] ?? fence[4] ?? '').trim(), body })
    from = end ? closing.lastIndex : text.length
    opening.lastIndex = from
  }
  addText(text.slice(from))
  return blocks
}

export type Alignment = 'left' | 'center' | 'right'

export type TextPart =
  | { type: 'heading'; level: 3 | 4 | 5; text: string }
  | { type: 'paragraph'; text: string }
  | { type: 'bullets'; items: string[] }
  | { type: 'numbers'; numbers: number[]; items: string[] }
  | { type: 'table'; alignments: Alignment[]; head: string[]; rows: string[][] }

const HEADING = /^(#{1,3})\s+(.+)$/
const BULLET = /^[-*]\s+(.*)$/
const NUMBERED = /^(\d{1,9})\.\s+(.*)$/
const HEADING_LEVELS = [3, 4, 5] as const

/** Reads lines that stand together. Marks count at the very start of a line only. */
export function parseTextBlock(body: string): TextPart[] {
  const lines = body.split('\n')
  const parts: TextPart[] = []
  let at = 0
  /** The list items that follow each other from here. */
  const takeItems = (item: RegExp) => {
    const items: RegExpExecArray[] = []
    for (let match = item.exec(lines[at] ?? ''); match; match = item.exec(lines[at] ?? '')) {
      items.push(match)
      at++
    }
    return items
  }

  while (at < lines.length) {
    const line = lines[at] ?? ''
    const heading = HEADING.exec(line)
    if (!line.trim()) {
      at++
    } else if (heading) {
      parts.push({ type: 'heading', level: HEADING_LEVELS[(heading[1]?.length ?? 1) - 1] ?? 3, text: heading[2] ?? '' })
      at++
    } else if (isTableStart(lines, at)) {
      const table = readTable(lines, at)
      parts.push(table)
      at += 2 + table.rows.length
    } else if (BULLET.test(line)) {
      parts.push({ type: 'bullets', items: takeItems(BULLET).map(([, text = '']) => text) })
    } else if (NUMBERED.test(line)) {
      const items = takeItems(NUMBERED)
      const written = items.map(([, number]) => Number(number))
      // "1." before every item is Markdown's way to ask for counting.
      const isCounted = written.every((number) => number === written[0])
      parts.push({
        type: 'numbers',
        numbers: isCounted ? written.map((number, i) => number + i) : written,
        items: items.map(([, , text = '']) => text),
      })
    } else {
      const start = at
      do at++
      while (at < lines.length && isParagraphLine(lines, at))
      parts.push({ type: 'paragraph', text: lines.slice(start, at).join('\n') })
    }
  }
  return parts
}

const isParagraphLine = (lines: readonly string[], at: number): boolean => {
  const line = lines[at] ?? ''
  return line.trim() !== '' && ![HEADING, BULLET, NUMBERED].some((mark) => mark.test(line)) && !isTableStart(lines, at)
}

const SEPARATOR_CELL = /^:?-+:?$/

/** A row's cells. A pipe after a backslash belongs to its cell. */
export function splitRow(line: string): string[] {
  const row = line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
  return row.split(/(?<!\\)\|/).map((cell) => cell.trim().replaceAll('\\|', '|'))
}

function isTableStart(lines: readonly string[], at: number): boolean {
  const separator = lines[at + 1]
  if (!lines[at]?.includes('|') || !separator) return false
  const cells = splitRow(separator)
  return cells.every((cell) => SEPARATOR_CELL.test(cell)) && cells.length === splitRow(lines[at]).length
}

function alignmentOf(cell: string): Alignment {
  if (!cell.endsWith(':')) return 'left'
  return cell.startsWith(':') ? 'center' : 'right'
}

function readTable(lines: readonly string[], at: number): Extract<TextPart, { type: 'table' }> {
  const head = splitRow(lines[at] ?? '')
  const after = lines.slice(at + 2)
  const end = after.findIndex((line) => !line.includes('|'))
  const rows = after.slice(0, end < 0 ? undefined : end).map((line) => {
    const cells = splitRow(line)
    return head.map((_, column) => cells[column] ?? '')
  })
  return { type: 'table', alignments: splitRow(lines[at + 1] ?? '').map(alignmentOf), head, rows }
}
