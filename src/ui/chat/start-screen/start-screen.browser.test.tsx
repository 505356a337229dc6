/*
 * Tests the start screen in a real browser: first which status follows from the connection and the
 * open steps, then what is drawn for it. The steps are made by small helpers, and the second test
 * changes a stored preference while the screen is shown.
 */
import '../../base/tokens.css'
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { Readiness, ReadinessStep } from '../../../shared/studio.ts'
import { writeHideWelcomeName } from '../../base/prefs.ts'
import { TooltipProvider } from '../../controls/tooltip.tsx'
import { StartScreen, startStatusOf } from './start-screen.tsx'

// A name hidden by one test must not stay hidden in the next.
beforeEach(() => localStorage.clear())

const step = (id: ReadinessStep['id'], status: ReadinessStep['status']): ReadinessStep => ({
  id,
  status,
  title: id,
  detail: `What to do for ${id}`,
})

const needsSetup = (...steps: ReadinessStep[]): Readiness => ({ status: 'needs-setup', steps })

/**
 * A locator searches anew at each use, so it also finds the heading that replaces an earlier one.
 */
const headline = page.getByRole('heading', { level: 1 })

test('the remaining steps in Studio are listed, but not those that the window shows elsewhere', async () => {
  // None of these three counts as left: one is done, and the other two are left out by their id.
  const told = [step('enable-mcp', 'ok'), step('provider-auth', 'action-needed'), step('pick-studio', 'action-needed')]
  expect(startStatusOf('connected', needsSetup(...told))).toBe('ready')
  // The unverified step is left, but it does not hold the user up while another step, even one
  // shown elsewhere, needs an action.
  expect(startStatusOf('connected', needsSetup(...told, step('enable-tools', 'unverified')))).toBe('ready')
  // Now no step needs an action, so the unverified one is taken to be in the way.
  expect(startStatusOf('connected', needsSetup(step('enable-tools', 'unverified')))).toBe('setup')
  // Without a connection the steps are not looked at.
  expect(startStatusOf('reconnecting', needsSetup(step('enable-tools', 'action-needed')))).toBe('waiting')

  // Five steps go in, and two are left to be listed.
  const readiness = needsSetup(...told, step('enable-tools', 'action-needed'), step('foreign-plugin', 'unverified'))
  const status = startStatusOf('connected', readiness)
  const { rerender } = await render(<StartScreen projectName="No place" status={status} readiness={readiness} />)
  await expect.element(headline).toHaveTextContent('Almost ready')
  await expect.element(page.getByText('2 steps left in Studio.')).toBeVisible()
  expect(page.getByRole('listitem').elements()).toHaveLength(2)
  await expect.element(page.getByText('What to do for enable-tools')).toBeVisible()

  const fewer = needsSetup(step('enable-tools', 'action-needed'))
  // With a usable place, the greeting takes the title instead of "Almost ready".
  await rerender(<StartScreen projectName="Shop" status="setup" readiness={fewer} />)
  await expect.element(page.getByText('One step left in Studio.')).toBeVisible()
  await expect.element(headline).not.toHaveTextContent('Almost ready')
})

test('the user is greeted by name and place, and without the name as soon as it is to be hidden', async () => {
  await render(
    <TooltipProvider>
      <StartScreen projectName="Shop › Lobby" status="ready" displayName="Ada Lovelace" avatarUrl="data:,broken" />
    </TooltipProvider>,
  )
  // The line is picked at random, but with a first name each candidate contains it.
  await expect.element(headline).toHaveTextContent(/Ada/)
  // The address of the picture holds no image, so the initials have to stand in for it.
  await expect.element(page.getByText('AL', { exact: true })).toBeVisible()
  // The tooltip gives the full name of the place, which the title shortens.
  await headline.hover()
  await expect.element(page.getByText('Shop › Lobby')).toBeVisible()

  writeHideWelcomeName(true)
  // The title keeps its line in state. It changes here because its key contains the name, which
  // mounts it anew.
  await expect.element(headline).not.toHaveTextContent(/Ada/)
})
