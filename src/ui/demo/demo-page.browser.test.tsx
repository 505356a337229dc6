import '../base/tokens.css'
import { afterAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { accessibilityFindings } from '../testing/accessibility-fixture.ts'
import { App } from '../window/app.tsx'

afterAll(() => {
  vi.useRealTimers()
  window.tesselyn = window.lspBridge = undefined
  localStorage.clear()
})

test('somebody who tries the page finds chats to read and an agent that answers', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true })
  await import('./mock-bridge.ts')
  await render(<App />)

  const log = page.getByRole('log')
  await page.getByRole('button', { name: 'Check sprint in Play', exact: true }).click()
  await expect.element(log).toHaveTextContent('sprinting does nothing yet')
  await page.getByRole('button', { name: 'Map this place', exact: true }).click()
  await page.getByRole('button', { name: /^Worked/ }).click()
  await expect.element(page.getByRole('img', { name: 'What the agent saw' })).toBeVisible()
  expect(await accessibilityFindings()).toEqual([])

  await page.getByRole('textbox', { name: 'Message' }).fill('What can you tell me about the waves?')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('img', { name: 'Running' })).toBeVisible()
  await vi.advanceTimersByTimeAsync(20_000)
  await expect.element(log).toHaveTextContent('Shall I trace the reset?')
  await expect.element(page.getByRole('img', { name: 'Running' })).not.toBeInTheDocument()
})
