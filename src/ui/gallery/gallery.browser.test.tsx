import '../base/fonts.ts'
import '../base/tokens.css'
import '../demo/mock-bridge.ts'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { accessibilityFindings } from '../testing/accessibility-fixture.ts'
import { area as controls } from './controls.gallery.tsx'
import { Gallery } from './gallery.tsx'
import { changeLook } from './look.ts'

test.each(['dark', 'light'] as const)('nothing in the gallery shuts anybody out, %s', async (appearance) => {
  changeLook({ appearance })
  await render(<Gallery />)
  await expect.element(page.getByRole('group', { name: 'Diagram' })).toBeInTheDocument()
  // Some cards show a chat, which first has to come into its state.
  const emptyCards = () =>
    [...document.querySelectorAll('main section[id]')].filter(({ children }) => children.length < 2)
  await expect.poll(emptyCards).toEqual([])
  expect(await accessibilityFindings()).toEqual([])
})

test.each(['dark', 'light'] as const)('nothing that opens over the page shuts anybody out, %s', async (appearance) => {
  changeLook({ appearance })
  await render(<Gallery areas={[controls]} />)
  for (const [opener, role] of [
    ['Menu', 'menu'],
    ['Model', 'menu'],
    ['Popover', 'dialog'],
    ['Dialog', 'dialog'],
    ['Alert dialog', 'alertdialog'],
  ] as const) {
    await page.getByRole('button', { name: opener, exact: true }).click()
    await expect.element(page.getByRole(role)).toBeVisible()
    expect(await accessibilityFindings(`[role=${role}]`), opener).toEqual([])
    await userEvent.keyboard('{Escape}')
    await expect.element(page.getByRole(role)).not.toBeInTheDocument()
  }
})
