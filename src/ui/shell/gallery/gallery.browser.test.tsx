/*
 * Draws the gallery in a real browser and expects no accessibility findings in either appearance,
 * first at rest and then with each overlay open.
 */
import '../fonts.ts'
import '../tokens.css'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { accessibilityFindings } from '../../testing/accessibility.ts'
import { Gallery } from './gallery.tsx'
import { changeLook } from './look.ts'

test.each(['dark', 'light'] as const)('nothing in the gallery shuts anybody out, %s', async (appearance) => {
  changeLook({ appearance })
  await render(<Gallery />)
  expect(await accessibilityFindings()).toEqual([])

  for (const opener of ['Menu', 'Model', 'Popover', 'Dialog', 'Alert dialog']) {
    await page.getByRole('button', { name: opener, exact: true }).click()
    expect(await accessibilityFindings(), opener).toEqual([])
    // Closes this overlay first, since an open one can keep the next button from being clicked.
    await userEvent.keyboard('{Escape}')
  }
})
