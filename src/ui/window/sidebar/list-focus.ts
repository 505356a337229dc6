import { type FocusEvent, type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'

/** Each row of a list has one element with this attribute, on which the arrow keys stop. */
const STOP = '[data-stop]'

const stopsIn = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>(STOP)]

function stopOf(stops: HTMLElement[], element: Element | null): number {
  const row = element?.closest(`:has(> ${STOP})`)
  return stops.findIndex((stop) => stop.parentElement === row)
}

/**
 * Up and down go from row to row, past the buttons beside them. When the row that has the focus goes, as after its
 * deletion, the one in its place gets it.
 */
export function useListFocus(list: RefObject<HTMLElement | null>) {
  const focused = useRef(-1)
  useLayoutEffect(() => {
    if (focused.current < 0 || document.activeElement !== document.body || !list.current) return
    const stops = stopsIn(list.current)
    stops[Math.min(focused.current, stops.length - 1)]?.focus()
  })
  return {
    onFocus({ currentTarget, target }: FocusEvent<HTMLElement>) {
      focused.current = stopOf(stopsIn(currentTarget), target)
    },
    onBlur() {
      focused.current = -1
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      if (!step || event.target instanceof HTMLInputElement) return
      const stops = stopsIn(event.currentTarget)
      const next = stops[stopOf(stops, document.activeElement) + step]
      if (!next) return
      event.preventDefault()
      next.focus()
    },
  }
}
