/*
 * Runs useDrawnPart in a real browser, on a list whose items are drawn from the index that it
 * returns.
 */
import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useDrawnPart } from './use-drawn-part.ts'

const LINES = Array.from({ length: 300 }, (_, i) => i)

function List({ length = LINES.length }) {
  const list = useRef<HTMLUListElement>(null)
  const from = useDrawnPart(length, list)
  return (
    <ul ref={list}>
      {LINES.slice(from, length).map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  )
}

test('a list of any length is drawn to its start, and React does not take that for an endless loop', async () => {
  const error = vi.spyOn(console, 'error')
  const screen = await render(<List />)
  // Two items come first and then five at a time, so 300 take 60 more rounds, which is why this
  // polls.
  await expect.poll(() => screen.container.querySelectorAll('li').length).toBe(LINES.length)
  expect(error).not.toHaveBeenCalled()
})

// Two items are drawn whole at once. Were the drawn count to stay at two, a third would unmount
// the first.
test('a list that grows keeps its first items mounted', async () => {
  const screen = await render(<List length={2} />)
  const first = screen.container.querySelector('li')
  await screen.rerender(<List length={3} />)
  expect(first?.isConnected).toBe(true)
})
