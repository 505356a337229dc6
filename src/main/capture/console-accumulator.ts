/** Studio's mark on a read whose oldest text it left out. */
const UPSTREAM_TRUNCATION = /^\s*\[TRUNCATED DUE TO LENGTH LIMIT\]\s*/i

/** Fewer lines in common may stand in any two reads. */
const ANCHOR_LINES = 4

const DROPPED_NOTE = '(some console output was dropped by Studio between polls)'

export interface ConsoleNewLines {
  text: string
  count: number
  /** The Output window changed so much since the last read that lines may be missing. */
  gap: boolean
}

/**
 * Studio gives the whole text of its Output window at every read. This joins the reads into one history, in which a
 * reader can ask for what is new.
 */
export class ConsoleAccumulator {
  static readonly MAX_LINES = 4000

  #lines: string[] = []
  /** The lines of the previous read. */
  #last: string[] | undefined
  #sawTruncation = false
  /** Reads that did not continue the one before. */
  #gaps = 0
  #gapsAtRead = 0
  /** The first line that nobody has read yet. */
  #readCursor = 0

  push(text: string): void {
    const whole = text.replace(UPSTREAM_TRUNCATION, '')
    if (whole !== text) this.#sawTruncation = true
    const read = whole.split('\n')
    const start = this.#last ? this.#continue(this.#last, read) : 0
    this.#last = read
    for (const line of read.slice(start)) this.#lines.push(line)

    const surplus = Math.max(this.#lines.length - ConsoleAccumulator.MAX_LINES, 0)
    this.#lines.splice(0, surplus)
    this.#readCursor = Math.max(this.#readCursor - surplus, 0)
  }

  readNew(): ConsoleNewLines {
    const fresh = this.#lines.slice(this.#readCursor)
    const gap = this.#gaps > this.#gapsAtRead
    this.markRead()
    return { text: fresh.join('\n'), count: fresh.length, gap }
  }

  markRead(): void {
    this.#readCursor = this.#lines.length
    this.#gapsAtRead = this.#gaps
  }

  /** Drops the history. The next read still goes on where the last one ended. */
  forget(): void {
    this.#lines = []
    this.#readCursor = 0
    this.#sawTruncation = false
  }

  text(): string {
    const lines = this.#sawTruncation && this.#gaps > 0 ? [DROPPED_NOTE, ...this.#lines] : this.#lines
    return lines.join('\n')
  }

  /** The line of the new read with which it goes on where the previous one ended. */
  #continue(previous: string[], read: string[]): number {
    // Behind a final line end stands no line yet: what comes next is written there.
    const isOpen = previous.length > 1 && previous.at(-1) === ''
    const known = isOpen ? previous.slice(0, -1) : previous
    const start = continuation(known, read)
    if (start === undefined) {
      if (previous.join('\n') === read.join('\n')) return read.length
      this.#gaps += 1
      return 0
    }
    if (!isOpen) return start
    if (read[start] === '') return start + 1
    this.#lines.pop()
    this.#readCursor = Math.min(this.#readCursor, this.#lines.length)
    return start
  }
}

/**
 * Where `read` goes on behind the end of `known`. A game may print the same lines over and over, so of all places that
 * look like that end, the one counts that agrees with it furthest back; of equals the last.
 */
function continuation(known: string[], read: string[]): number | undefined {
  const anchor = known.slice(-ANCHOR_LINES)
  if (anchor.every((line) => line.trim() === '')) return undefined
  const agreeing = agreementWithStart([...known.toReversed(), undefined, ...read.toReversed()]).slice(known.length + 1)
  let best: number | undefined
  for (const [fromEnd, lines] of agreeing.entries()) {
    if (lines >= anchor.length && (best === undefined || lines > (agreeing[best] ?? 0))) best = fromEnd
  }
  return best === undefined ? undefined : read.length - best
}

/** For every position, how many lines from there on repeat the start of the list; in one pass, however alike they are. */
function agreementWithStart(lines: (string | undefined)[]): number[] {
  const agreement = [lines.length]
  // The stretch found so far that reaches furthest; within it the start of the list has the answers already.
  let from = 0
  let end = 0
  for (let position = 1; position < lines.length; position += 1) {
    let length = position < end ? Math.min(end - position, agreement[position - from] ?? 0) : 0
    while (position + length < lines.length && lines[length] === lines[position + length]) length += 1
    agreement.push(length)
    if (position + length > end) {
      from = position
      end = position + length
    }
  }
  return agreement
}
