/*
 * Drives the palette in a real browser with 300 chats, since drawing on scroll, hovering and
 * fitting the window need real layout. Choices are collected in an array, so a test can see both
 * which chat was opened and how often.
 */
import '../../base/tokens.css'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ChatGroup, ChatSummary } from '../../../shared/chats.ts'
import { CommandPalette } from './command-palette.tsx'

const chats = Array.from({ length: 300 }, (_, i) => ({ id: `c${i}`, title: `Chat ${i}`, updatedAt: -i }) as ChatSummary)
const groups: ChatGroup[] = [{ projectId: 'a', projectName: 'Shop', chats }]

const options = page.getByRole('option')
const field = page.getByRole('combobox')

/**
 * Closing is ignored here, so the palette stays open after a choice and a second one would show up
 * in the array.
 */
async function open() {
  const chosen: string[] = []
  await render(<CommandPalette open onOpenChange={() => {}} groups={groups} onSelectChat={(id) => chosen.push(id)} />)
  await expect.element(field).toHaveFocus()
  return chosen
}

test('a long list is drawn as far as the user scrolls, and searched as a whole', async () => {
  const chosen = await open()
  expect(options.elements().length).toBeLessThan(100)
  // Each round scrolls to the last drawn row and waits for one beyond it, until all 300 are there.
  while (options.elements().length < chats.length) {
    const drawn = options.elements()
    drawn.at(-1)?.scrollIntoView()
    await expect.element(options.nth(drawn.length)).toBeInTheDocument()
  }

  await field.fill('chat')
  await expect.element(options.first()).toBeInViewport()
  await field.fill('chat 29')
  // "chat 29" fits chat 29 and 290 to 299, eleven in all. One step down from the first leads to
  // 290.
  await expect.element(options.nth(10)).toHaveTextContent('Chat 299')
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(chosen).toEqual(['c290'])
})

test('a row that appears under a still pointer is not the one that Enter opens', async () => {
  // The cover takes the pointer first. Once it is gone, the palette opens under a pointer that has
  // not moved.
  const window = document.body.appendChild(document.createElement('div'))
  window.style.cssText = 'position: fixed; inset: 0'
  await userEvent.hover(window)
  window.remove()
  const chosen = await open()
  // Makes sure a row really lies under the pointer before Enter is pressed.
  await expect.poll(() => options.elements().some((row) => row.matches(':hover'))).toBe(true)
  await userEvent.keyboard('{Enter}')
  expect(chosen).toEqual(['c0'])
})

test('an input method keeps its Enter', async () => {
  const chosen = await open()
  // Key code 229 marks a key that an input method is handling. Only the Enter after it may choose.
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, bubbles: true }))
  await userEvent.keyboard('{Enter}')
  expect(chosen).toEqual(['c0'])
})

test('it fits the window at any text size', async () => {
  document.documentElement.style.fontSize = '400%'
  await open()
  const { left, top, right, bottom } = page.getByRole('dialog').element().getBoundingClientRect()
  // Set back before the check, so that a failure does not leave the large text to later tests.
  document.documentElement.style.fontSize = ''
  expect(Math.min(left, top, innerWidth - right, innerHeight - bottom)).toBeGreaterThanOrEqual(0)
})
