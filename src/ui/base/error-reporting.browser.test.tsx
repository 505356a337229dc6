import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { StackBridge } from '../../bridge/stack-bridge.ts'
import type { RendererErrorPayload } from '../../shared/stack.ts'
import { StackErrorBoundary } from '../window/crash-screen.tsx'
import { createErrorReports } from './error-reporting.ts'

let reports: RendererErrorPayload[]

beforeEach(() => {
  reports = []
  window.stackBridge = {
    reportError: async (report: RendererErrorPayload) => {
      reports.push(report)
    },
  } as StackBridge
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  window.stackBridge = undefined
  vi.restoreAllMocks()
})

test.each([
  [new TypeError('no door'), { message: 'no door', name: 'TypeError', stack: expect.any(String) }],
  [new Error(''), { message: 'Error', name: 'Error' }],
  [' lost ', { message: ' lost ', name: 'unhandledrejection' }],
  [404, { message: '404', name: 'unhandledrejection' }],
  ['  ', undefined],
  [undefined, undefined],
  [{ code: 1 }, undefined],
  [Object.create(null), undefined],
])('the failure %s is reported as %j', (value, report) => {
  createErrorReports()(value, 'unhandledrejection')
  expect(reports).toEqual(report ? [expect.objectContaining(report)] : [])
})

test('a page that fails without end reports it 50 times', () => {
  const reportError = createErrorReports()
  for (let failure = 0; failure < 60; failure += 1) {
    reportError(undefined, 'window.onerror')
    reportError(`failure ${failure}`, 'window.onerror')
  }
  expect(reports).toHaveLength(50)
})

function Broken({ failure }: { failure: unknown }): never {
  throw failure
}

test.each([
  ['an error', new Error('no door'), 'no door'],
  ['a thrown text', 'no door', undefined],
])('what can no longer be drawn gives way to the crash screen: %s', async (_, failure, message) => {
  await render(
    <StackErrorBoundary>
      <Broken failure={failure} />
    </StackErrorBoundary>,
  )
  const screen = page.getByRole('alert')
  await expect.element(screen).toHaveTextContent('Orvane hit an error and stopped drawing this window.')
  await expect.element(screen.getByRole('button', { name: 'Reload' })).toBeVisible()
  expect(screen.getByText('no door').elements()).toHaveLength(message ? 1 : 0)
  expect(reports).toHaveLength(1)
})
