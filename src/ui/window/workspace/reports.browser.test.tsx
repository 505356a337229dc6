/*
 * Renders small components around the two reporting hooks and checks which calls reach a stubbed
 * bridge. Both reports go into one shared mock, cleared before each test, so the assertions read a
 * single ordered list of calls.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { StackBridge } from '../../../bridge/stack-bridge.ts'
import { StackErrorBoundary } from '../crash-screen.tsx'
import { useRendererMounted, useReportBusy } from './reports.ts'

const told = vi.fn()

beforeEach(() => {
  told.mockClear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  window.stackBridge = {
    reportError: async () => {},
    rendererMounted: async () => told('mounted'),
    setBusy: async (busy: boolean) => told(busy),
  } as unknown as StackBridge
})
afterEach(() => {
  window.stackBridge = undefined
  vi.restoreAllMocks()
})

function Page({ broken = false }) {
  useRendererMounted()
  return <>{broken && <Broken />}</>
}

function Broken(): never {
  throw new Error('cannot be drawn')
}

test('only a page that drew itself counts as started, and once', async () => {
  await render(
    <StackErrorBoundary>
      <Page broken />
    </StackErrorBoundary>,
  )
  expect(told).not.toHaveBeenCalled()
  // The flag that stops a second report lives in its module and stays set, so the broken page has
  // to be tried first. The effect that StrictMode repeats and the page after it then add no call.
  await render(
    <StrictMode>
      <Page />
    </StrictMode>,
  )
  await render(<Page />)
  expect(told.mock.calls).toEqual([['mounted']])
})

function Runs({ busy }: { busy: boolean }) {
  useReportBusy(busy)
  return null
}

test('each change between busy and idle is reported to the main process', async () => {
  const { rerender } = await render(<Runs busy={false} />)
  // The first rerender repeats false and the third repeats true, so five renders give three calls.
  for (const busy of [false, true, true, false]) await rerender(<Runs busy={busy} />)
  expect(told.mock.calls).toEqual([[false], [true], [false]])
})
