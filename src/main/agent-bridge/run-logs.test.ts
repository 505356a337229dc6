import { expect, test } from 'vitest'
import { createRunLogs } from './run-logs.ts'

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
  logs.finishRun('run', { outcome: 'completed', meter: null, turns: 1, durationMs: 42_000, pausedMs: 40_000 })
  expect(used).toEqual([{ runs: 1, activeMs: 2000, model: 'm' }])
  expect(reported).toMatchObject([{ durationMs: 42_000 }])
})
