import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createRunLogs } from './run-logs.ts'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

test('the time in which cards waited is no work of the agent, but the backend is told all of it', () => {
  const used: unknown[] = []
  const reported: unknown[] = []
  const telemetry = new Proxy({}, { get: () => () => {} })
  const runs = { finish: async (_: string, report: object) => void reported.push(report) }
  const logs = createRunLogs({
    usage: { record: (news) => void used.push(news) },
    stack: () => ({ telemetry, runs }) as never,
  })
  logs.open({ runId: 'run', model: 'm', mode: 'agent', billingRunId: 'billed' }, false)
  for (const toolUseID of ['first', 'second']) {
    vi.advanceTimersByTime(1000)
    logs.note('run', { type: 'review-requested', toolUseID, review: { kind: 'edit' } as never })
    vi.advanceTimersByTime(20_000)
    logs.note('run', { type: 'review-resolved', toolUseID, outcome: 'approved' })
  }
  logs.finishRun('run', { outcome: 'completed', meter: null, turns: 1, durationMs: 42_000 })
  expect(used).toEqual([{ runs: 1, activeMs: 2000, model: 'm' }])
  expect(reported).toMatchObject([{ durationMs: 42_000 }])
})
