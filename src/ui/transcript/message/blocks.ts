/*
 * The few marks that a message may hold: fenced code, headings, tables, lists and paragraphs. Every other mark is text.
 */

export type MessageBlock =
  | { type: 'code'; lang: string; body: string }
  /** Lines without a blank one between them. `listEnd` is the number on which the last numbered list before them ended. */
  | { type: 'text'; body: string; listEnd: number }

const FENCE = /```([^\n`]*)\n?([\s\S]*?)```/g

export function splitMessageBlocks(text: string): MessageBlock[] {
  const blocks: MessageBlock[] = []
  let listEnd = 0
  const addText = (stretch: string) => {
    for (const body of stretch.split(/\n(?:[^\S\n]*\n)+/)) {
      if (!body.trim()) continue
      blocks.push({ type: 'text', body, listEnd })
      listEnd = lastNumber(parseTextBlock(body, listEnd)) ?? listEnd
    }
  }

  let from = 0
  for (const fence of text.matchAll(FENCE)) {
    addText(text.slice(from, fence.index))
    const [whole, lang = '', body = ''] = fence
    blocks.push({ type: 'code', lang: lang.trim(), body: body.replace(/\n$/, '') })
    from = fence.index + whole.length
  }
  addText(text.slice(from))
  return blocks
}

export type Alignment = 'left' | 'center' | 'right'

export type TextPart =
  | { type: 'heading'; level: 3 | 4 | 5; text: string }
  | { type: 'paragraph'; text: string }
  | { type: 'bullets'; items: string[] }
  | { type: 'numbers'; start: number; items: string[] }
  | { type: 'table'; alignments: Alignment[]; head: string[]; rows: string[][] }

const lastNumber = (parts: readonly TextPart[]): number | undefined => {
  const list = parts.findLast((part) => part.type === 'numbers')
  return list && list.start + list.items.length - 1
}

const HEADING = /^(#{1,3})\s+(.+)$/
const BULLET = /^[-*]\s+(.*)$/
const NUMBERED = /^(\d+)\.\s+(.*)$/
const HEADING_LEVELS = [3, 4, 5] as const

/** Reads lines that stand together. Marks count at the very start of a line only. */
export function parseTextBlock(body: string, listEnd = 0): TextPart[] {
  const lines = body.split('\n')
  const parts: TextPart[] = []
  let at = 0
  /** The texts of the list items that follow each other from here. */
  const takeItems = (item: RegExp, textGroup: number) => {
    const items: string[] = []
    for (let match = item.exec(lines[at] ?? ''); match; match = item.exec(lines[at] ?? '')) {
      items.push(match[textGroup] ?? '')
      at++
    }
    return items
  }

  while (at < lines.length) {
    const line = lines[at] ?? ''
    const heading = HEADING.exec(line)
    const number = NUMBERED.exec(line)?.[1]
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
      parts.push({ type: 'bullets', items: takeItems(BULLET, 1) })
    } else if (number) {
      // Steps parted by blank lines or code are still one count; any other list starts at 1.
      const before = lastNumber(parts) ?? listEnd
      parts.push({
        type: 'numbers',
        start: Number(number) === before + 1 ? before + 1 : 1,
        items: takeItems(NUMBERED, 2),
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
