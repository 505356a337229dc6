import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { installAutoHideScrollbars, installKeyboardNavModality } from './input-modality.ts'

beforeAll(() => {
  vi.useFakeTimers()
  installAutoHideScrollbars()
  installKeyboardNavModality()
})
afterAll(() => {
  vi.useRealTimers()
})

test.each([
  [{ key: 'Tab', shiftKey: true }, true],
  [{ key: 'ArrowDown' }, true],
  [{ key: 'Tab', ctrlKey: true }, false],
  [{ key: 'ArrowDown', altKey: true }, false],
  [{ key: 'a' }, false],
])('%j steers by keyboard: %s', (key, steers) => {
  window.dispatchEvent(new PointerEvent('pointerdown'))
  window.dispatchEvent(new KeyboardEvent('keydown', key))
  expect(document.documentElement.hasAttribute('data-keyboard-nav')).toBe(steers)
})

test('a list counts as scrolling until it has been still for a while', () => {
  const list = document.body.appendChild(document.createElement('div'))
  const scroll = () => list.dispatchEvent(new Event('scroll'))
  scroll()
  vi.advanceTimersByTime(500)
  scroll()
  vi.advanceTimersByTime(699)
  expect(list.className).toBe('is-scrolling')
  vi.advanceTimersByTime(1)
  expect(list.className).toBe('')
})
