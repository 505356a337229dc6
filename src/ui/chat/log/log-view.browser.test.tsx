import '../../base/tokens.css'
import { useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { TooltipProvider } from '../../controls/tooltip.tsx'
import { LogView } from './log-view.tsx'
import { createScrollFollow } from './scroll-follow.ts'

const ROW_PX = 100
const names = Array.from({ length: 50 }, (_, i) => `Row ${i}`)
const frame = () => new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))

/** Unfolds to five times its height. */
function Row({ name }: { name: string }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div style={{ height: isOpen ? 5 * ROW_PX : ROW_PX }}>
      <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {name}
      </button>
    </div>
  )
}

async function openLog(rows: number) {
  const follow = createScrollFollow()
  const view = (count: number, isShown = true) => (
    <TooltipProvider>
      <search>
        <input aria-label="Find" />
      </search>
      <textarea aria-label="Message" />
      <div style={{ display: isShown ? 'flex' : 'none', height: 500 }}>
        <LogView follow={follow}>
          {names.slice(0, count).map((name) => (
            <Row key={name} name={name} />
          ))}
        </LogView>
      </div>
    </TooltipProvider>
  )
  const screen = await render(view(rows))
  const log = page.getByRole('log').element()
  await frame()
  return {
    log,
    follow,
    /** How far the log is from its end. */
    left: () => Math.round(log.scrollHeight - log.scrollTop - log.clientHeight),
    async show(count: number, isShown?: boolean) {
      await screen.rerender(view(count, isShown))
      await frame()
    },
    turn: (deltaY: number) => userEvent.wheel(page.getByRole('log'), { delta: { y: deltaY } }),
  }
}

const jump = page.getByRole('button', { name: 'Scroll to latest' })

test('a log follows what comes in, until its reader looks back', async () => {
  const { show, left, turn, log } = await openLog(20)
  expect(left()).toBe(0)
  await show(30)
  expect(left()).toBe(0)

  await turn(-300)
  await expect.poll(left).toBe(300)
  const place = log.scrollTop
  await show(40)
  expect(log.scrollTop).toBe(place)

  await jump.click()
  await expect.poll(left).toBe(0)
  await expect.element(jump).not.toBeInTheDocument()
  await show(50)
  // The log may still be gliding.
  await expect.poll(left).toBe(0)
})

test('with reduced motion the jump goes to the end at once', async () => {
  const { left, turn } = await openLog(20)
  const reduced = vi.spyOn(MediaQueryList.prototype, 'matches', 'get').mockReturnValue(true)
  onTestFinished(() => reduced.mockRestore())
  await turn(-300)
  await expect.poll(left).toBe(300)
  await jump.click()
  expect(left()).toBe(0)
})

test('a log that is turned back to its end follows again', async () => {
  const { show, left, turn } = await openLog(20)
  await turn(-150)
  await expect.poll(left).toBe(150)
  await turn(150)
  await expect.poll(left).toBe(0)
  await turn(1)
  await expect.element(jump).not.toBeInTheDocument()
  await show(30)
  expect(left()).toBe(0)
})

test('what the reader unfolds stays under the pointer', async () => {
  const { log, left } = await openLog(20)
  const row = page.getByText('Row 18')
  const before = row.element().getBoundingClientRect().top
  await row.click()
  await expect.element(jump).toBeVisible()
  expect(row.element().getBoundingClientRect().top).toBe(before)
  expect(left()).toBe(4 * ROW_PX)
  expect(log.scrollTop).toBeGreaterThan(0)
})

test('a new size takes no log from its end, but whatever brings a row into view does', async () => {
  const { log, left } = await openLog(20)
  log.style.padding = '10px'
  log.scrollTop = 0
  await expect.poll(left).toBe(0)

  page.getByText('Row 3').element().scrollIntoView()
  await expect.element(jump).toBeVisible()
  await frame()
  expect(log.scrollTop).toBeLessThan(4 * ROW_PX)
})

test('a log that shows all of itself has no end to go back to', async () => {
  const { show, turn } = await openLog(3)
  await turn(-100)
  await frame()
  expect(jump.query()).toBeNull()
  await show(50)
  await turn(-1000)
  await expect.element(jump).toBeVisible()
  await show(3)
  expect(jump.query()).toBeNull()
})

test('a hidden log comes back as it was left', async () => {
  const { show, left, turn, log } = await openLog(20)
  await show(20, false)
  await show(30, false)
  await show(30)
  expect(left()).toBe(0)

  await turn(-400)
  await expect.poll(left).toBe(400)
  const place = log.scrollTop
  await show(30, false)
  await show(40)
  expect(log.scrollTop).toBe(place)
})
