/*
 * Runs the find bar in a real browser against a small chat, because highlights, visibility and
 * scrolling need real layout. The tests type into the field, read the count from the status
 * element and look up the marked places in the highlight registry. Rendering again with other
 * props plays the part of an answer that streams in or a section that opens.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useFindBar } from './find-bar.tsx'

interface ChatProps {
  lines: string[]
  hidden?: string
  isExpanded?: boolean
  cutShort?: string
}

/**
 * Holds several decoys for "door": a hidden log with three of them, a word split by bold type, and
 * a paragraph that is hidden unless expanded. None of them may be counted.
 */
function Chat({ lines, hidden, isExpanded, cutShort }: ChatProps) {
  const { find, findBar } = useFindBar('1')
  return (
    <main>
      <button type="button" onClick={find}>
        Find
      </button>
      {findBar}
      <div role="log" hidden>
        door door door
      </div>
      <div role="log" aria-label="Conversation" tabIndex={-1} style={{ height: 100, overflow: 'auto' }}>
        {lines.map((line) => (
          <p key={line} style={{ height: 60 }}>
            {line}
          </p>
        ))}
        <p>
          d<b>oor</b>
        </p>
        <p hidden={!isExpanded}>{hidden}</p>
        <div title="Prompt" style={{ width: 10, height: 40, overflow: 'hidden' }}>
          {cutShort}
        </div>
      </div>
    </main>
  )
}

/**
 * The registry holds static ranges, which have neither text nor a position on screen. Live copies
 * of them give both.
 */
function marks(name: string) {
  return [...(CSS.highlights.get(name) ?? [])].map(({ startContainer, startOffset, endContainer, endOffset }) => {
    const range = document.createRange()
    range.setStart(startContainer, startOffset)
    range.setEnd(endContainer, endOffset)
    return range
  })
}
const marked = (name: string) => marks(name).map(String)
/**
 * With no current match this is an empty rectangle at the origin.
 */
const currentPlace = () => marks('orvane-find-current')[0]?.getBoundingClientRect() ?? new DOMRect()
const count = () => expect.element(page.getByRole('status'))

test('what the chat shows is found, marked and brought into view', async () => {
  const lines = ['The Door', 'Coins', 'Another DOOR', 'Pets', 'door']
  const { rerender } = await render(<Chat lines={lines} hidden="a door behind the curtain" />)
  await page.getByRole('button', { name: 'Find' }).click()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  await userEvent.keyboard('door')
  await count().toHaveTextContent('1 of 3')
  expect(marked('orvane-find')).toEqual(['Door', 'DOOR', 'door'])

  await userEvent.keyboard('{Enter}')
  await count().toHaveTextContent('2 of 3')
  expect(marked('orvane-find-current')).toEqual(['DOOR'])
  const log = page.getByRole('log').element()
  const { top, height } = log.getBoundingClientRect()
  const middle = currentPlace()
  // The match may be off the middle of the log by less than two pixels.
  expect(Math.abs(middle.top + middle.height / 2 - (top + height / 2))).toBeLessThan(2)

  // Two steps back from the second match: to the first, then round to the third.
  await userEvent.keyboard('{Shift>}{Enter}{Enter}{/Shift}')
  await count().toHaveTextContent('3 of 3')

  // What streams in is counted, and does not pull the view.
  const before = log.scrollTop
  // The new line comes after the current match, so the index stays and only the total grows.
  await rerender(<Chat lines={[...lines, 'One more door']} />)
  await count().toHaveTextContent('3 of 4')
  expect(log.scrollTop).toBe(before)

  // The field still has the focus, so the query is now "doors".
  await userEvent.keyboard('s')
  await count().toHaveTextContent('No results')
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: 'Find' })).toHaveFocus()
  // Closing must take both highlights out of the document.
  expect(CSS.highlights.size).toBe(0)
})

test('the count follows a section that is expanded and collapsed', async () => {
  // Only the `hidden` attribute changes between the two renderings, so the rescan depends on that
  // attribute being observed.
  const chat = (isExpanded: boolean) => <Chat lines={['Door']} hidden="door" isExpanded={isExpanded} />
  const { rerender } = await render(chat(false))
  await page.getByRole('button', { name: 'Find' }).click()
  await userEvent.keyboard('door')
  await rerender(chat(true))
  await count().toHaveTextContent('1 of 2')
  await rerender(chat(false))
  await count().toHaveTextContent('1 of 1')
})

test('a place in a text that is cut short is shown there', async () => {
  // The box is so narrow that each word takes its own line. "door" is the ninth, far below the 40
  // pixels shown, so the box itself has to scroll.
  await render(<Chat lines={['Coins']} cutShort={[...'abcdefgh', 'door', ...'ijk'].join(' ')} />)
  await page.getByRole('button', { name: 'Find' }).click()
  await userEvent.keyboard('door')
  await count().toHaveTextContent('1 of 1')
  const box = page.getByTitle('Prompt').element().getBoundingClientRect()
  expect(currentPlace().top).toBeGreaterThanOrEqual(box.top)
  expect(currentPlace().bottom).toBeLessThanOrEqual(box.bottom)
})
