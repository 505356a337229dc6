import { type RefObject, startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'

const DRAWN_AT_FIRST = 2
const DRAWN_AT_A_TIME = 5

/**
 * The index from which a long list is drawn. Its end, where the reader is, comes at once; the rest follows piece by
 * piece above it, without holding up anybody or moving what is on screen.
 */
export function useDrawnPart(length: number, list: RefObject<HTMLElement | null>): number {
  const [drawn, setDrawn] = useState(DRAWN_AT_FIRST)
  const from = Math.max(0, length - drawn)
  // A list that is drawn whole stays so as it grows: its first items would otherwise be unmounted for a moment.
  if (length > 0 && from === 0 && Number.isFinite(drawn)) setDrawn(Infinity)
  const before = useRef({ from, length })

  useEffect(() => {
    // Not within the effect: React takes more than fifty changes that effects make one after the other for a loop.
    if (from > 0) queueMicrotask(() => startTransition(() => setDrawn(drawn + DRAWN_AT_A_TIME)))
  }, [from, drawn])

  // The browser, too, keeps the reader's place when something comes in above. Both at once would go too far.
  useLayoutEffect(() => {
    const style = list.current?.style
    if (!style) return
    style.overflowAnchor = 'none'
    if (from > 0) return
    const leaveToBrowser = () => {
      style.overflowAnchor = ''
    }
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(leaveToBrowser)
    })
    return () => cancelAnimationFrame(frame)
  }, [from, list])

  useLayoutEffect(() => {
    const added = before.current.length === length ? before.current.from - from : 0
    before.current = { from, length }
    const [first, firstBefore] = [list.current?.children[0], list.current?.children[added]]
    if (added <= 0 || !first || !firstBefore) return
    const height = firstBefore.getBoundingClientRect().top - first.getBoundingClientRect().top
    scrollerOf(first)?.scrollBy({ top: height, behavior: 'instant' })
  }, [from, length, list])

  return from
}

function scrollerOf(element: Element): Element | undefined {
  for (let outer = element.parentElement; outer; outer = outer.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(outer).overflowY)) return outer
  }
  return undefined
}
