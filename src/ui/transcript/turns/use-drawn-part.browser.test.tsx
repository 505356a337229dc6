import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useDrawnPart } from './use-drawn-part.ts'

function List({ length }: { length: number }) {
  const list = useRef<HTMLUListElement>(null)
  const from = useDrawnPart(length, list)
  return (
    <ul ref={list}>
      {Array.from({ length: length - from }, (_, i) => (
        <li key={from + i}>{from + i}</li>
      ))}
    </ul>
  )
}

test('a list of any length is drawn to its start, and React does not take that for an endless loop', async () => {
  const error = vi.spyOn(console, 'error')
  const screen = await render(<List length={300} />)
  await expect.poll(() => screen.container.querySelectorAll('li').length).toBe(300)
  expect(error).not.toHaveBeenCalled()
})
