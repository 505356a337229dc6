import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { Readiness } from '../../shared/studio.ts'
import { button, createWindow } from '../testing/window-fixture.tsx'
import type { StudioFacts } from './connect-checklist.ts'
import { OnboardingCanvas } from './onboarding-canvas.tsx'
import { McpHowToList } from './studio-connect-guide.tsx'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const ABSENT: StudioFacts = { connStatus: 'waiting' }
const CONNECTED: StudioFacts = { connStatus: 'connected' }
const MUST_PICK: Readiness = {
  status: 'needs-setup',
  steps: [{ id: 'pick-studio', status: 'action-needed', title: '', detail: '' }],
}

async function showChecklist(first: StudioFacts, replay = false) {
  const app = createWindow()
  app.answer({ 'agent:isStudioRunning': () => false })
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const onDone = vi.fn()
  let studio = first
  const view = () => <OnboardingCanvas studio={studio} replay={replay} onDone={onDone} />
  const { rerender } = await render(view())
  return {
    onDone,
    ticks: () => page.getByRole('img', { name: 'Done' }).elements().length,
    grown: () => app.asked('shell:completeOnboarding').length,
    reports: () => app.asked('stack:reportOnboarding').map(({ action, step }) => step ?? action),
    async become(next: StudioFacts, isFocused = true) {
      studio = next
      hasFocus.mockReturnValue(isFocused)
      await rerender(view())
    },
    /** Each wait is followed by a render, which starts the timer of the next phase. */
    async pass(...waitsMs: number[]) {
      for (const ms of waitsMs) {
        await vi.advanceTimersByTimeAsync(ms)
        await rerender(view())
      }
    },
  }
}

test('the ticks wait for the user to come back, and only an unbroken connection ends the checklist', async () => {
  const { become, pass, ticks, grown, reports, onDone } = await showChecklist(ABSENT)
  await become({ ...CONNECTED, readiness: MUST_PICK })
  expect(page.getByText('Manage MCP Servers').element()).toBeInTheDocument()
  await become(CONNECTED, false)
  await pass(5000)
  expect([ticks(), grown()]).toEqual([1, 0])

  await become(CONNECTED)
  await pass(779)
  await become(ABSENT)
  await become(CONNECTED)
  await pass(779)
  expect([ticks(), grown()]).toEqual([2, 0])
  await pass(1, 320, 280)
  expect([grown(), onDone.mock.calls.length, reports()]).toEqual([1, 1, ['started', 'launch', 'connect']])
})

test.each([
  ['Skip', ABSENT, ['started', 'skipped']],
  ['Done', CONNECTED, ['started', 'launch', 'connect']],
])('a replay waits for "%s"', async (label, studio, expected) => {
  const { pass, grown, reports, ticks } = await showChecklist(studio, true)
  await pass(5000)
  expect(grown()).toBe(0)
  await button(label).click()
  await pass(780)
  expect([ticks(), grown(), reports()]).toEqual([2, 1, expected])
})

test('a recording that cannot play gives way to the steps in words', async () => {
  vi.useRealTimers()
  await render(<McpHowToList lead="In Studio:" videoBase="data:,broken" />)
  await expect.element(page.getByText('Manage MCP Servers')).toBeVisible()
})
