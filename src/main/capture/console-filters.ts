export type ConsoleLevel = 'all' | 'warn' | 'error'

const ERROR_WORDS =
  /\b(?:errors?|exception|failed|failure|attempt to|not a valid member|stack overflow|cannot|can't|unable to)\b/i
const WARNING_WORDS = /\b(?:warn|warning|infinite yield|deprecated)\b/i

const STACK_BEGIN = 'Stack Begin'
const STACK_END = 'Stack End'
const CALLSTACK = 'Callstack:'
/** Links the stack of a module to that of the script which required it. */
const CHAIN_LINE = 'Requested module experienced an error while loading'

const CALLSTACK_FRAME = /^\S.*,\s*\bline \d/i
/** Scripts of installed plugins are named after their asset. */
const PLUGIN_FRAME = /^(?:Script\s+')?cloud_\d+\./
const PLUGIN_CHATTER =
  /^(?:\[[^\]]*\]\s*)?(?:unable to load plugin icon\b|plugin (?:loaded|initialized|updated)\b|animation failed to load, assetid:|failed to load animation with sanitized id\b|meshcontentprovider failed to process\b)/i

/** A message with its stack traces. */
interface Message {
  lines: string[]
  frames: string[]
  /** The stack trace has ended. Another one may follow. */
  isClosed: boolean
}

function messagesIn(lines: string[]): Message[] {
  let message: Message = { lines: [], frames: [], isClosed: false }
  const messages = [message]
  let inside: 'stack' | 'callstack' | undefined

  for (const line of lines) {
    const text = line.trim()
    if (inside === 'callstack' && !CALLSTACK_FRAME.test(line)) inside = undefined

    if (inside === 'stack' && text === STACK_END) {
      inside = undefined
      message.isClosed = true
    } else if (inside) {
      if (text) message.frames.push(text)
    } else if (text === STACK_BEGIN && (message.isClosed || message.frames.length === 0)) {
      inside = 'stack'
    } else if (text === CALLSTACK && message.frames.length === 0) {
      inside = 'callstack'
    } else if (text !== CHAIN_LINE || !message.isClosed) {
      message = { lines: [], frames: [], isClosed: false }
      messages.push(message)
    }
    message.lines.push(line)
  }
  return messages
}

const isNoise = ({ lines: [first = ''], frames }: Message) =>
  frames.length > 0 ? frames.every((frame) => PLUGIN_FRAME.test(frame)) : PLUGIN_CHATTER.test(first.trim())

/** Hides what other Studio plugins print and which assets did not load: it says nothing about the game. */
export function filterPluginConsoleNoise(text: string): { text: string; hiddenLines: number } {
  const lines = text.split('\n')
  const kept = messagesIn(lines)
    .filter((message) => !isNoise(message))
    .flatMap((message) => message.lines)
  const hiddenLines = lines.length - kept.length
  if (hiddenLines === 0) return { text, hiddenLines }
  const note = `(${hiddenLines} lines of Studio plugin and asset-load noise hidden)`
  return { text: [...kept, note].join('\n'), hiddenLines }
}

/** Judged by the words of the line: Studio does not tell which output was an error. */
export function matchesConsoleLevel(line: string, level: ConsoleLevel): boolean {
  if (level === 'all' || ERROR_WORDS.test(line)) return true
  return level === 'warn' && WARNING_WORDS.test(line)
}

export interface ConsoleSelection {
  contains?: string
  lastLines?: number
  level?: ConsoleLevel
}

/** Picks lines, each with the stack trace below it. */
export function selectConsoleLines(
  text: string,
  { contains = '', lastLines, level = 'all' }: ConsoleSelection,
): string {
  const wanted = contains.trim()
  let lines = text.split('\n')
  if (wanted || level !== 'all') {
    lines = linesWithTraces(
      lines,
      (line) => line.toLowerCase().includes(wanted.toLowerCase()) && matchesConsoleLevel(line, level),
    )
    if (lines.length === 0) {
      const conditions = [
        wanted && `contain "${wanted}"`,
        level !== 'all' && (level === 'error' ? 'are errors' : 'are warnings or errors'),
      ]
      return `(no output lines ${conditions.filter(Boolean).join(' and ')})`
    }
  }
  return (lastLines === undefined ? lines : lines.slice(-lastLines)).join('\n')
}

function linesWithTraces(lines: string[], isHit: (line: string) => boolean): string[] {
  let insideStack = false
  let isAttached = false
  return lines.filter((line) => {
    const text = line.trim()
    if (text === STACK_BEGIN) insideStack = true
    const belongsToLineAbove = insideStack || /^\s+\S/.test(line) || text === CALLSTACK
    isAttached = isHit(line) || (isAttached && belongsToLineAbove)
    if (text === STACK_END) insideStack = false
    return isAttached
  })
}
