import { findMatchesInText } from './find-matches.ts'

const FIND = 'orvane-find'
const FIND_CURRENT = 'orvane-find-current'

/** The log of the chat on screen; none while something else lies over the chats. */
export const activeChatLog = (): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('main [role="log"]')].find((log) => log.checkVisibility())

// Only attributes tell here what is hidden. Asking the browser whether each text is visible would take seconds, because
// it would have to lay out the rows that are far off screen.
function passCollapsed(node: Node): number {
  if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT
  return node.matches('[hidden], style, script') ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
}

/**
 * Every place of the words in what the container shows. Words that are formatted in part are not found. The places stay
 * as they are when the log changes: the browser would have to move thousands of live ones with every word that streams.
 */
export function collectRanges(container: Node, query: string): StaticRange[] {
  const ranges: StaticRange[] = []
  if (!query) return ranges
  const texts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, passCollapsed)
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    for (const { start, end } of findMatchesInText(text.nodeValue ?? '', query)) {
      ranges.push(new StaticRange({ startContainer: text, startOffset: start, endContainer: text, endOffset: end }))
    }
  }
  return ranges
}

export function clearHighlights(): void {
  CSS.highlights?.delete(FIND)
  CSS.highlights?.delete(FIND_CURRENT)
}

/** Marks the places without touching the log itself. */
export function highlight(ranges: StaticRange[]): void {
  const marks = new Highlight()
  for (const range of ranges) marks.add(range)
  CSS.highlights?.set(FIND, marks)
}

export function highlightCurrent(range: StaticRange | undefined): void {
  if (range) CSS.highlights?.set(FIND_CURRENT, new Highlight(range))
  else CSS.highlights?.delete(FIND_CURRENT)
}

/** Brings the place to the middle of the log, and of every box in it that shows only a part of what it holds. */
export function scrollToRange({ startContainer: text, startOffset, endOffset }: StaticRange, log: HTMLElement): void {
  const range = document.createRange()
  const length = text.nodeValue?.length ?? 0 // The text may have become shorter.
  range.setStart(text, Math.min(startOffset, length))
  range.setEnd(text, Math.min(endOffset, length))
  let box = text.parentElement
  box?.scrollIntoView({ block: 'nearest', behavior: 'instant' })
  for (; box && log.contains(box); box = box.parentElement) {
    const [place, view] = [range.getBoundingClientRect(), box.getBoundingClientRect()]
    if (place.height > 0) box.scrollTop += place.top - view.top - box.clientHeight / 2 + place.height / 2
  }
}
