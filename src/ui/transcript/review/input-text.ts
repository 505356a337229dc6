const hasParts = (value: unknown): value is object => typeof value === 'object' && value !== null

/** A longer record or list of plain values stays one value a line. */
const MOST_ON_ONE_LINE = 88

/** JSON in which a record or a list of plain values, such as a size, takes one line. */
function jsonText(value: unknown, indentation = ''): string {
  if (!hasParts(value)) return JSON.stringify(value)
  const isList = Array.isArray(value)
  const [open, close, inside] = isList ? ['[', ']', ''] : ['{', '}', ' ']
  const within = `${indentation}  `
  const parts = Object.entries(value).map(
    ([key, part]) => `${isList ? '' : `${JSON.stringify(key)}: `}${jsonText(part, within)}`,
  )
  if (parts.length === 0) return `${open}${close}`
  const oneLine = `${open}${inside}${parts.join(', ')}${inside}${close}`
  const isPlain = !Object.values(value).some(hasParts)
  if (indentation && isPlain && oneLine.length <= MOST_ON_ONE_LINE) return oneLine
  return `${open}\n${parts.map((part) => within + part).join(',\n')}\n${indentation}${close}`
}

/** What a card tells of a call: its input, and a note after an empty line. Other text is no JSON, and stays as it is. */
export function splitDetail(detail: string): { json?: string; text: string } {
  const [input = '', ...notes] = detail.split('\n\n')
  try {
    const value: unknown = JSON.parse(input)
    if (hasParts(value)) return { json: jsonText(value), text: notes.join('\n\n') }
  } catch {}
  return { text: detail }
}
