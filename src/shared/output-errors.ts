/** Studio's Output comes as plain text that does not say which lines were errors. This is the one rule for it. */

const ERROR_WORDS =
  /\b(?:errors?|exception|failed|failure|attempt to|not a valid member|stack overflow|cannot|can't|unable to)\b/i
const WARNING_WORDS = /\b(?:warn|warning|infinite yield|deprecated)\b/i

/** An error in a script begins with its place, as in "Workspace.Coin Shop.Main:12: ". Names may hold blanks. */
const SCRIPT_POSITION = /^[a-z_]\w*(?:\.\S[^:]*)?:\d+: /i

/** Stands below a line in place of its repetitions. */
const FOLD_NOTE = /^ {2}\[x\d+ similar lines/
const STACK_BEGIN = /^\s*Stack Begin\s*$/
/** Belongs to the error above it. Scripts and functions may be named after errors. */
const STACK_LINE = /^\s*(?:Stack (?:Begin|End)\b|Script '.*', Line \d|stack traceback)/

/** The code of a playtest may well report that there was no error. Only "ERROR" says that it has thrown one. */
const TEST_REPORT = /\[ORVANE_TEST:[^\]]*\] (?!ERROR\b)/

/** The words of such a line are not those of an error of its own. */
const isRemark = (line: string) => STACK_LINE.test(line) || FOLD_NOTE.test(line) || TEST_REPORT.test(line)

export const isWarningLine = (line: string): boolean => WARNING_WORDS.test(line)

/** Studio prints a stack trace below errors, and below some warnings. */
function hasStackTrace(index: number, lines: readonly string[]): boolean {
  const [below = '', next = ''] = lines.slice(index + 1, index + 3)
  return STACK_BEGIN.test(FOLD_NOTE.test(below) ? next : below)
}

/** Whether the game has thrown an error here, or speaks of one by that word. For `filter`: the line below tells, too. */
export function isThrownError(line: string, index: number, lines: readonly string[]): boolean {
  if (isRemark(line)) return false
  return SCRIPT_POSITION.test(line) || /\berror\b/i.test(line) || (hasStackTrace(index, lines) && !isWarningLine(line))
}

/** Whoever looks for errors also gets lines that only may be one, such as "Failed to load sound". */
export const isErrorLine = (line: string, index: number, lines: readonly string[]): boolean =>
  isThrownError(line, index, lines) || (ERROR_WORDS.test(line) && !isRemark(line))
