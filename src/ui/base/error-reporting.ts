import type { RendererErrorPayload } from '../../shared/stack.ts'
import { stackBridge } from './bridges.ts'

const MAX_REPORTS = 50

function toErrorPayload(value: unknown): RendererErrorPayload | undefined {
  if (value instanceof Error) {
    return { message: value.message || String(value), stack: value.stack, name: value.name }
  }
  if (typeof value === 'string') return value.trim() ? { message: value } : undefined
  if (value === undefined || value === null) return undefined
  try {
    const message = String(value).trim()
    return message && message !== '[object Object]' ? { message } : undefined
  } catch {
    return undefined
  }
}

/** The function to call with a failure and a name for failures that have none of their own. It never throws. */
export function createErrorReports() {
  let reports = 0
  let reporting = false

  return (value: unknown, source: string): void => {
    // A failure of the reporting itself must not start the next report.
    if (reporting || reports >= MAX_REPORTS) return
    reporting = true
    try {
      const bridge = stackBridge()
      const payload = bridge && toErrorPayload(value)
      if (!payload) return
      reports += 1
      bridge.reportError({ ...payload, name: payload.name ?? source }).catch(() => {})
    } catch {
      // The reporting itself failed, so this failure cannot be reported.
    } finally {
      reporting = false
    }
  }
}

export const reportRendererError = createErrorReports()

let installed = false

export function installRendererErrorReporting(): void {
  if (installed || typeof window === 'undefined') return
  installed = true
  window.addEventListener('error', ({ error, message }) => reportRendererError(error ?? message, 'window.onerror'))
  window.addEventListener('unhandledrejection', ({ reason }) => reportRendererError(reason, 'unhandledrejection'))
}
