import { findMatchesInText } from './find-matches.ts'

const FIND = 'orvane-find'
const FIND_CURRENT = 'orvane-find-current'

/** The log of the chat on screen; none while something else lies over the chats. */
export const activeChatLog = (): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('main [role="log"]')].find((log) => log.checkVisibility())

/** Every place of the words in what the container shows. Words that are formatted in part are not found. */
export function collectRanges(container: Node, query: string): Range[] {
  const ranges: Range[] = []
  if (!query) return ranges
  const texts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT)
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const matches = findMatchesInText(text.nodeValue ?? '', query)
    // Far rows that the browser skips while drawing count as shown, collapsed ones do not.
    if (matches.length === 0 || !text.parentElement?.checkVisibility()) continue
    for (const { start, end } of matches) {
      const range = document.createRange()
      range.setStart(text, start)
      range.setEnd(text, end)
      ranges.push(range)
    }
  }
  return ranges
}

export function clearHighlights(): void {
  CSS.highlights?.delete(FIND)
  CSS.highlights?.delete(FIND_CURRENT)
}

/** Marks the places without touching the log itself. */
export function highlight(ranges: Range[], current: Range | undefined): void {
  if (!CSS.highlights) return
  CSS.highlights.set(FIND, new Highlight(...ranges))
  if (current) CSS.highlights.set(FIND_CURRENT, new Highlight(current))
  else CSS.highlights.delete(FIND_CURRENT)
}

/** Brings the place to the middle of the log, and of every box in it that shows only a part of what it holds. */
export function scrollToRange(range: Range, log: HTMLElement): void {
  let box = range.startContainer.parentElement
  box?.scrollIntoView({ block: 'nearest', behavior: 'instant' })
  for (; box && log.contains(box); box = box.parentElement) {
    const [place, view] = [range.getBoundingClientRect(), box.getBoundingClientRect()]
    if (place.height > 0) box.scrollTop += place.top - view.top - box.clientHeight / 2 + place.height / 2
  }
}
