import { type FocusEvent, type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'

/** Each row of a list has one element with this attribute, on which the arrow keys stop. */
const STOP = '[data-stop]'

const allIn = (parent: Element | null | undefined, selector: string) => [
  ...(parent?.querySelectorAll<HTMLElement>(selector) ?? []),
]
const rowOf = (element: Element | null) => element?.closest(`:has(> ${STOP})`)
const indexOfRow = (stops: HTMLElement[], element: Element | null) =>
  stops.findIndex((stop) => stop.parentElement === rowOf(element))

/** Tab enters the list at the current row and leaves it with the next press. */
function keepOneTabStop(list: HTMLElement, focused: Element | null) {
  const buttons = allIn(list, 'button')
  const entry = buttons.find((button) => button === focused) ?? list.querySelector('[aria-current]') ?? buttons[0]
  for (const button of buttons) {
    const tabIndex = button === entry ? 0 : -1
    if (button.tabIndex !== tabIndex) button.tabIndex = tabIndex
  }
}

function targetOfKey(key: string, list: HTMLElement, from: HTMLElement): HTMLElement | undefined {
  const stops = allIn(list, STOP)
  const row = indexOfRow(stops, from)
  const buttons = allIn(rowOf(from), 'button')
  const column = buttons.indexOf(from)
  return {
    ArrowDown: stops[row + 1],
    ArrowUp: stops[row - 1],
    Home: stops[0],
    End: stops.at(-1),
    ArrowRight: buttons[column + 1],
    ArrowLeft: buttons[column - 1],
  }[key]
}

/**
 * The list is one tab stop. Up and down go from row to row, left and right to the buttons of a row. When the row that
 * has the focus is removed, the one in its place gets it.
 */
export function useListFocus(list: RefObject<HTMLElement | null>) {
  const focusedRow = useRef(-1)
  useLayoutEffect(() => {
    if (focusedRow.current < 0 || document.activeElement !== document.body) return
    const stops = allIn(list.current, STOP)
    stops[Math.min(focusedRow.current, stops.length - 1)]?.focus()
  })

  // Sections add and remove rows without a render of the list.
  useLayoutEffect(() => {
    const element = list.current
    if (!element) return
    const update = () => keepOneTabStop(element, document.activeElement)
    const observer = new MutationObserver(update)
    observer.observe(element, { subtree: true, childList: true, attributeFilter: ['aria-current'] })
    update()
    return () => observer.disconnect()
  }, [list])

  return {
    onFocus({ currentTarget, target }: FocusEvent<HTMLElement>) {
      focusedRow.current = indexOfRow(allIn(currentTarget, STOP), target)
      keepOneTabStop(currentTarget, target)
    },
    onBlur() {
      focusedRow.current = -1
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const next =
        event.target instanceof HTMLButtonElement && targetOfKey(event.key, event.currentTarget, event.target)
      if (!next) return
      event.preventDefault()
      next.focus()
    },
  }
}
